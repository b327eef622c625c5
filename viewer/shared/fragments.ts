/**
 * The parts of a model as columns: entry k of every array describes fragment k. A fragment is one placement
 * of a mesh with a material.
 */
export interface FragList {
  length: number
  /** Fragments whose mesh has arrived; counted by the page. */
  numLoaded: number
  /** Six per fragment, min then max, in the world less the global offset. */
  boxes: Float32Array
  /** Twelve per fragment: the columns of the 3x3 matrix, then the translation less the global offset. */
  transforms: Float32Array
  /** Keys of the package's materials. */
  materials: Int32Array
  packIds: Int32Array
  /** Entry of the mesh in its pack. */
  entityIndexes: Int32Array
  fragId2dbId: Int32Array
  /** Triangles or segments of the mesh. */
  polygonCounts?: Int32Array
  /** -1 for none. */
  topoIndexes?: Int32Array
  mesh2frag: MeshFragments
}

/** Which fragments use which mesh: one row per mesh, sorted by pack and then by entry. */
export interface MeshFragments {
  packs: Int32Array
  entries: Int32Array
  /** Where the mesh's fragments begin in `fragments`; one more than there are meshes. */
  starts: Int32Array
  fragments: Int32Array
}

/** The fragments that use a mesh, in rising order; a view, not a copy. */
export function fragmentsOf(meshes: MeshFragments, packId: number, entry: number): Int32Array {
  const { packs, entries, starts, fragments } = meshes
  let low = 0
  let high = packs.length - 1
  while (low <= high) {
    const middle = (low + high) >> 1
    const order = packs[middle] - packId || entries[middle] - entry
    if (order === 0) return fragments.subarray(starts[middle], starts[middle + 1])
    if (order < 0) low = middle + 1
    else high = middle - 1
  }
  return fragments.subarray(0, 0)
}

/** The number by which fragments know a geometry pack: the digits that its id begins with. */
export function packNumber(id: string): number {
  return Number(/^\d*/.exec(id)?.[0])
}
