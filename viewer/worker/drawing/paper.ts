/*
 * Builds the sheet that lies beneath a drawing as plain numbers, with its lower left corner at the
 * origin: the filled areas as one set of triangles, the edges as separate lines.
 */
import type { Polytriangle } from './MeshWriter'

const SHADOW_COLOR = 0xff555555
/** Of the paper's width. */
const SHADOW = 0.0075

/** The sheet with a shadow below it and to its right. */
export function paperShapes(width: number, height: number, color: number): Polytriangle {
  // A width of 1000 gives a shadow 7.5 deep.
  const depth = SHADOW * width
  const rectangles = [
    { left: 0, bottom: 0, right: width, top: height, color },
    { left: depth, bottom: -depth, right: width + depth, top: 0, color: SHADOW_COLOR },
    { left: width, bottom: 0, right: width + depth, top: height - depth, color: SHADOW_COLOR },
  ]
  // Colours go by point, so rectangles share none; the second one's triangles are 4, 5, 6 and 4,
  // 6, 7.
  return {
    points: rectangles.flatMap(({ left, bottom, right, top }) => [
      left,
      bottom,
      right,
      bottom,
      right,
      top,
      left,
      top,
    ]),
    indices: rectangles.flatMap((_, i) => [0, 1, 2, 0, 2, 3].map((corner) => i * 4 + corner)),
    colors: rectangles.flatMap(({ color }) => Array(4).fill(color)),
  }
}

/** Four lines: x1, y1, x2, y2. */
export function paperOutline(width: number, height: number): [number, number, number, number][] {
  return [
    [0, 0, width, 0],
    [width, 0, width, height],
    [width, height, 0, height],
    [0, height, 0, 0],
  ]
}
