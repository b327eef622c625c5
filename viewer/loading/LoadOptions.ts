import type { FileLoadOptions, LoadErrorCallback } from '../foundation/FileLoader'
import type { Matrix4 } from '../foundation/three'
import type { BvhIteratorOptions } from '../scene/ModelIteratorBVH'
import type { RenderModel } from '../scene/RenderModel'
import type { BvhBuildOptions } from '../shared/bvh'
import type { Q2DLoadOptions } from '../shared/drawing'
import type { Vector3Record } from '../shared/vectors'

/** What a drawing may be told stands in `Q2DLoadOptions`. */
export interface LoadOptions extends FileLoadOptions, Q2DLoadOptions {
  /**
   * Whose server may get token and cookies, beside the page's own and the viewing service. Without it, that of the file:
   * the host page has named it itself. Whoever found the file's address somewhere says where.
   */
  trustedUrl?: string
  /** Subtracted from all coordinates; several models share one. */
  globalOffset?: Vector3Record
  /** Put before the transform of every fragment. Without one, a drawing beside a building is as large as what it shows. */
  placementTransform?: Matrix4
  bvhOptions?: BvhBuildOptions & BvhIteratorOptions
  /** Hears how much of a building's file has come, from 0 to 1, before anything of it can be shown. */
  onArrival?: (part: number) => void
}

/** One load, from its address to the last callback. */
export interface LoadOrder {
  path: string
  basePath: string
  trustedUrl: string
  /** Name of the model at the viewing service, or its path. */
  urn: string
  options: LoadOptions
  /** The caller's own record of them, where he finds the offset that his models share. */
  given: LoadOptions
  loader: { dtor(): void }
  onSuccess?: LoadSuccess
  onError?: LoadErrorCallback
}

export type LoadSuccess = (model: RenderModel) => void
