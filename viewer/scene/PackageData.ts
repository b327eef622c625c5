import type { ModelCamera, ModelData } from '../foundation/ModelData'
import type { FragList } from '../shared/fragments'
import type { Package } from '../shared/modelPackage'
import type { InstanceTree } from './InstanceTree'

/** Where a model comes from. */
export interface ModelSource {
  /** Its name at the viewing service, or its path. */
  urn: string
  /** The folder of the model file, with its last "/"; empty for a file beside the page. */
  basePath: string
  /** Whose server may learn who asks for what belongs to the model. */
  trustedUrl: string
}

/** The record of a loaded 3D model: the worker's package, and what loading adds to it. */
export interface PackageData
  extends ModelData,
    ModelSource,
    Omit<Package, keyof ModelData | 'fragments' | 'bbox'> {
  fragments: LoadedFragments
  cameras: (ModelCamera | undefined)[]
  instanceTree?: InstanceTree
  /** Objects of a database that has no tree. */
  hasObjectProperties?: number
  fragToNodeDone?: boolean
  loadDone: boolean

  geomPolyCount: number
  instancePolyCount: number
  /** Bytes. */
  geomMemory: number
  meshCount: number
  gpuNumMeshes: number
  gpuMeshMemory: number

  /** Polygons at which the picture is next renewed during the load, and how often that has happened. */
  nextRepaintPolys: number
  numRepaints: number
}

/** Columns that serve the load alone are dropped when it is over. */
export type LoadedFragments = Omit<FragList, 'packIds' | 'entityIndexes' | 'mesh2frag' | 'fragId2dbId'> & {
  /** One object for each part of a building; for each mesh of a drawing the objects in it, in rising order. */
  fragId2dbId: Int32Array | Int32Array[]
  /** Of a drawing: the meshes that an object appears in. */
  dbId2fragId?: Map<number, number[]>
  packIds: Int32Array | null
  entityIndexes: Int32Array | null
  mesh2frag: FragList['mesh2frag'] | null
}
