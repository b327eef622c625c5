import type { Matrix4 } from '../foundation/three'
import type { RenderModel } from '../scene/RenderModel'
import type { BvhBuildOptions } from '../shared/bvh'
import type { ErrorCode } from '../shared/errorCodes'
import type { Vector3Record } from '../shared/vectors'

export interface LoadOptions {
  /** Subtracted from all coordinates; several models share one. */
  globalOffset?: Vector3Record
  /** Put before the transform of every fragment. */
  placementTransform?: Matrix4
  /** The objects to load; all when absent. */
  ids?: number[]
  sharedPropertyDbPath?: string
  bvhOptions?: BvhBuildOptions
}

export type LoadSuccess = (model: RenderModel) => void
export type LoadFailureCallback = (
  code: ErrorCode,
  message: string,
  httpStatus?: number,
  httpStatusText?: string,
) => void
