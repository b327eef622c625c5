import { Color } from '../../foundation/three'

/** What a material needs to be seen in a colour: over the model, the picture shows the square root of each channel. */
export function overlayColor(shown: number): Color {
  const color = new Color(shown)
  return color.multiply(color)
}
