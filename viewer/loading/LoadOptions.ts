import type { FileLoadOptions } from '../foundation/FileLoader'
import type { Matrix4 } from '../foundation/three'
import type { RenderModel } from '../scene/RenderModel'
import type { BvhBuildOptions } from '../shared/bvh'
import type { Vector3Record } from '../shared/vectors'

export interface LoadOptions extends FileLoadOptions {
  /** Subtracted from all coordinates; several models share one. */
  globalOffset?: Vector3Record
  /** Put before the transform of every fragment. */
  placementTransform?: Matrix4
  bvhOptions?: BvhBuildOptions
}

export type LoadSuccess = (model: RenderModel) => void
