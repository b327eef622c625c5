import { Color } from '../../foundation/three'

/** What a material needs to be seen in a colour: over the model, the picture shows the square root of each channel. */
export function overlayColor(shown: number): Color {
  const color = new Color(shown)
  return color.multiply(color)
}

/** Settings of a material that is seen through the whole model. */
export const OVER_ALL = { depthTest: false, depthWrite: false, transparent: true }

/** How the axes of the world are shown. */
export const AXIS_COLORS = { x: 0xf12c2c, y: 0x0bb80b, z: 0x2c2cf1 }
