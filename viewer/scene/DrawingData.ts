import type { Matrix4 } from '../foundation/three'
import type { Q2D, Q2DCumulativeProps } from '../shared/drawing'
import type { LoadedFragments, PackageData } from './PackageData'
import type { RenderModel } from './RenderModel'

type Drawing = Omit<Q2D, 'bbox' | 'metadata' | 'propertydb'> & Q2DCumulativeProps

/**
 * The record of a loaded drawing: what its reader found, and what loading adds to it. It has what a package's record
 * has, so that whoever asks for packs, cameras or lights finds none. Each of its fragments is a mesh of many objects.
 */
export interface DrawingData extends Omit<PackageData, keyof Drawing | 'fragments'>, Drawing {
  fragments: DrawingFragments
  /** From the drawing's coordinates to the world. */
  placement: Matrix4
  /** World units in one unit of the drawing. */
  modelScale: number
  /** The host page has said where it lies, and how large it is. */
  isPlaced: boolean
}

export type DrawingFragments = LoadedFragments & {
  fragId2dbId: Int32Array[]
  dbId2fragId: Map<number, number[]>
}

/** For whoever knows that the model is a drawing. */
export function drawingOf(model: RenderModel): DrawingData {
  return model.getData() as DrawingData
}
