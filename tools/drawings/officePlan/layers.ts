/*
 * Ties the file's layer numbers to the names that inks carry, and lists what each layer state
 * shows.
 */
import type { DrawingMetadata } from '../../modelFiles/drawing'

/** By the numbers that the file gives them. */
export const LAYERS = {
  2: '建筑|墙体',
  3: '建筑|门窗',
  5: '家具',
  8: '标注|尺寸',
  9: '标注|文字',
  12: '填充',
  13: '轴线',
  20: '图片',
}

/**
 * A layer added above joins "Initial" by itself; the other states list theirs by name.
 */
const ALL = Object.values(LAYERS)

export const LAYER_STATES: DrawingMetadata['layer_states'] = [
  { name: 'Initial', description: '不含家具', visible_layers: ALL.filter((layer) => layer !== '家具') },
  {
    name: '家具布置',
    description: '家具和房间',
    visible_layers: ['建筑|墙体', '建筑|门窗', '家具', '标注|文字', '填充'],
  },
  { name: '仅结构', description: '墙、柱和轴线', visible_layers: ['建筑|墙体', '轴线'] },
]
