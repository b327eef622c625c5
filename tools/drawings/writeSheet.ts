/*
 * Translates a sheet into the page dimensions and the list of drawing operations that a file
 * holds. The shapes are walked once, in their own order, and each gives the changes of state it
 * needs, followed by its figure. Lengths of figures and clips are rounded to whole hundredths of a
 * millimetre, the unit in which the page also states its plot size.
 */
import type { Flat } from '../buildings/Solid'
import type { DrawingMetadata } from '../modelFiles/drawing'
import type { DrawingOp, Place } from '../modelFiles/drawingOps'
import type { Shape, Sheet, Viewport } from './Sheet'

/** Units of the file in a millimetre. */
const FINE = 100
/** Viewports count from here, in millimetres on paper. */
const LOGICAL_ORIGIN: Flat = [25, 10]

export function pageOf({ width, height }: Sheet): DrawingMetadata['page_dimensions'] {
  return {
    page_width: width,
    page_height: height,
    page_units: 'mm',
    plot_width: width * FINE,
    plot_height: height * FINE,
    logical_width: width,
    logical_height: height,
    logical_offset_x: -LOGICAL_ORIGIN[0],
    logical_offset_y: -LOGICAL_ORIGIN[1],
    model_units: 'm',
  }
}

/** Says colour, weight, layer and object only where they change. */
export function opsOf(sheet: Sheet): DrawingOp[] {
  const numbers = new Map(Object.entries(sheet.layers).map(([number, name]) => [name, Number(number)]))
  const ops: DrawingOp[] = []
  // No colour or weight is -1, so the first shape states both. Layer, object and viewport start at
  // 0, and a shape that has 0 there adds no operation for it.
  const last = { color: -1, weight: -1, layer: 0, object: 0, viewport: 0 }
  for (const shape of sheet.shapes) {
    const { color, weight, object, viewport } = shape
    // Viewport n of a shape is entry n - 1 of the sheet's list. Skipped ones are written too,
    // which keeps the numbering: a first shape in viewport 2 brings out both. Shapes must come in
    // rising order of viewport, as there is no way back to an earlier one.
    while (last.viewport < viewport) ops.push(...viewportOps(sheet.viewports[last.viewport++]))
    const layer = shape.layer === undefined ? 0 : numbers.get(shape.layer)
    if (layer === undefined) throw new Error(`There is no layer "${shape.layer}"`)
    if (color !== last.color) ops.push({ color: opaque(color) })
    if (weight !== last.weight) ops.push({ lineWeight: fine(weight) })
    if (layer !== last.layer) ops.push({ layer })
    if (object !== last.object) ops.push({ objectId: object })
    Object.assign(last, { color, weight, layer, object })
    ops.push(...figureOps(shape))
  }
  return ops
}

function viewportOps({ scale, origin, clip: [[x0, y0], [x1, y1]] }: Viewport): DrawingOp[] {
  const [x, y] = origin.map((value, axis) => value - LOGICAL_ORIGIN[axis])
  // What is measured on the sheet comes out in the unit of the page.
  const s = scale / 1000
  // The shift stays in millimetres, while the clip is in hundredths: corners (10, 10) and (50, 40)
  // become one contour of four places, from 1000, 1000 round to 1000, 4000.
  return [
    { viewport: { units: 'mm', transform: [s, 0, 0, 0, 0, s, 0, 0, 0, 0, s, 0, x, y, 0, 1] } },
    { clip: { contourCounts: [4], places: [x0, y0, x1, y0, x1, y1, x0, y1].map(fine) } },
  ]
}

function figureOps(shape: Shape): DrawingOp[] {
  switch (shape.kind) {
    case 'line':
      return [{ polyline: shape.places.flat().map(fine) }]
    case 'area':
      return [{ polytriangle: { places: shape.places.flat().map(fine), indices: shape.triangles } }]
    case 'circle':
      return [{ circle: [...place(shape.at), fine(shape.radius)] }]
    case 'disc':
      // A disc is a circle drawn while filling is on. Filling is switched off again at once, or
      // the circles after it would be filled too.
      return [
        { fill: opaque(shape.color) },
        { circle: [...place(shape.at), fine(shape.radius)] },
        { fill: false },
      ]
    case 'arc':
      return [{ circularArc: [...place(shape.at), fine(shape.radius), shape.start, shape.end] }]
    case 'ellipse': {
      const { at, radii, tilt } = shape
      return [{ ellipticalArc: { at: place(at), radii: place(radii), tilt, start: 0, end: 2 * Math.PI } }]
    }
    case 'dot':
      return [{ dot: place(shape.at) }]
    case 'text': {
      const glyphs = shape.glyphs.map(
        ({ places, triangles }): DrawingOp => ({
          polytriangle: { places: places.flat().map(fine), indices: triangles },
        }),
      )
      return [{ text: { string: shape.text, at: place(shape.at), height: fine(shape.size), glyphs } }]
    }
    case 'image': {
      const { at, width, height, image } = shape
      return [{ raster: { at: place(at), width: fine(width), height: fine(height), image } }]
    }
  }
}

function fine(millimetres: number): number {
  // Also handed straight to `map`, which passes the index as a second argument, so a second
  // parameter here would receive it.
  return Math.round(millimetres * FINE)
}

function place([x, y]: Flat): Place {
  return [fine(x), fine(y)]
}

/** 0xRRGGBB as 0xAABBGGRR. */
function opaque(color: number): number {
  // 0x336699 becomes 0xff996633. The bit operators give signed numbers, and the top byte would
  // make the result negative without the final shift.
  return (0xff000000 | ((color & 0xff) << 16) | (color & 0xff00) | (color >> 16)) >>> 0
}
