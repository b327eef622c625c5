import { type BufferGeometry, Mesh } from '../foundation/three'
import type { DrawRange, JovBufferGeometry } from './JovBufferGeometry'
import type { RenderModel } from './RenderModel'

/** A mesh as the renderer and the ray casts get it. */
export interface FragmentMesh extends Mesh {
  geometry: JovBufferGeometry & BufferGeometry
  dbId: number
  fragId: number
  /** Of a mesh that stands for an object of a model. */
  model?: RenderModel
  /** What of its geometry belongs to it; all when absent. */
  range?: DrawRange
  isLine: boolean
  /** Switched off. */
  hide: boolean
}

/** Whoever fills it says where it is. */
export function makeFragmentMesh(): FragmentMesh {
  const mesh = new Mesh() as unknown as FragmentMesh
  mesh.matrixAutoUpdate = mesh.matrixWorldAutoUpdate = false
  mesh.frustumCulled = false
  return mesh
}
