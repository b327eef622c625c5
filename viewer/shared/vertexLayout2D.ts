import type { AttributeLayout } from './meshData'

/**
 * How a drawing lies in its vertex buffers. A line or an arc is no outline of triangles but its own few numbers, in
 * four equal vertices; the line shader makes a stroke of them. A vertex has twelve words of four bytes:
 *
 * | word  | segment          | arc                  | image       | triangle | vertex of a mesh |
 * | ----- | ---------------- | -------------------- | ----------- | -------- | ---------------- |
 * | 0, 1  | start            | centre               | centre      | corner 1 | place            |
 * | 2, 3  | direction, length| start and end angle  | turn, width | corner 2 |                  |
 * | 4     | half line width  | half line width      | height      | corner 3 |                  |
 * | 5     | length before it | radius, or the major | -           |          |                  |
 * | 10, 11| area width       | minor radius, tilt   | -           | -        | area width       |
 *
 * Angles are radians. The round ends of an arc are segments without a length, but with its direction there. Below 0 a half
 * width means device pixels. Areas with a border know how wide they are on the average, as the strokes of a letter, and so
 * does the border: above 0 the area lies on its left.
 */
export const VERTEX_WORDS = 12

/** 0xAABBGGRR, so that red comes first in memory. */
export const VBB_COLOR_OFFSET = 6
/** Signed; -1 for the paper. */
export const VBB_DBID_OFFSET = 7
/** From the lowest byte: corner, kind of shape, line pattern. */
export const VBB_FLAGS_OFFSET = 8
/** Layer number in the low half, viewport in the high one. */
export const VBB_LAYER_VP_OFFSET = 9

export const VBB_GT_TRIANGLE_INDEXED = 0
export const VBB_GT_LINE_SEGMENT = 1
export const VBB_GT_ARC_CIRCULAR = 2
export const VBB_GT_ARC_ELLIPTICAL = 3
export const VBB_GT_TEX_QUAD = 4
export const VBB_GT_ONE_TRIANGLE = 5

export const VBB_SEG_START_RIGHT = 0
export const VBB_SEG_START_LEFT = 1
export const VBB_SEG_END_RIGHT = 2
export const VBB_SEG_END_LEFT = 3

/** Widths of the lines that smooth the borders of areas and letters, in device pixels. */
export const AREA_BORDER = -1
export const LETTER_BORDER = -0.5

/** Two triangles over the four corners of a shape. */
export const QUAD_TRIANGLE_INDICES = [
  VBB_SEG_START_RIGHT,
  VBB_SEG_START_LEFT,
  VBB_SEG_END_LEFT,
  VBB_SEG_START_RIGHT,
  VBB_SEG_END_LEFT,
  VBB_SEG_END_RIGHT,
] as const

export const VERTEX_LAYOUT_2D: Record<string, AttributeLayout> = {
  fields1: { offset: 0, itemSize: 3 },
  fields2: { offset: 3, itemSize: 3 },
  color4b: { offset: VBB_COLOR_OFFSET, itemSize: 4, bytesPerItem: 1, normalize: true },
  dbId4b: { offset: VBB_DBID_OFFSET, itemSize: 4, bytesPerItem: 1 },
  flags4b: { offset: VBB_FLAGS_OFFSET, itemSize: 4, bytesPerItem: 1 },
  layerVp4b: { offset: VBB_LAYER_VP_OFFSET, itemSize: 4, bytesPerItem: 1 },
  extraParams: { offset: 10, itemSize: 2 },
}
