import type { Ink } from '../Sheet'

/** Of the frame, and what stands in it whichever layers are shown. */
export const FRAME: Ink = { color: 0x1f2937, weight: 0.35 }
export const TEXT: Ink = { layer: '标注|文字', color: 0x1f2937, weight: 0.18 }
export const SIZES: Ink = { layer: '标注|尺寸', color: 0x2f5d50, weight: 0.13 }
export const AXES: Ink = { layer: '轴线', color: 0xc0392b, weight: 0 }
