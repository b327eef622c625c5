/**
 * Builds the ring's markup from one mark used four times. BrakkaOrbitTool tells a roll by the
 * class `ring` and a sideways turn by `layout-ver`, the mark's parent.
 */
const mark = '<div class="edgemark-area"><div class="edgemark"></div></div>'
const across = `<div class="layout-hor">${mark}</div>`
const upright = `<div class="layout-ver">${mark}</div>`
const crosshair =
  '<div class="crosshair-area"><div class="crosshair-v"></div><div class="crosshair-h"></div></div>'

/** The ring over the view. */
export const html = `<div class="orbit-gizmo noselect">
  <div class="outside"></div>
  <div class="ring"></div>
  ${across}
  <div class="layout-mid">${upright}<div class="circle">${crosshair}</div>${upright}</div>
  ${across}
</div>`
