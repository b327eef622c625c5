import { GPU_MEMORY_LIMIT, GPU_OBJECT_LIMIT } from '../foundation/runtime'
import { stderr } from '../foundation/stderr'
import type { Box3 } from '../foundation/three'
import { readBox, writeBox } from '../shared/flatBoxes'
import type { JovBufferGeometry } from './JovBufferGeometry'
import type { PackageData } from './PackageData'

const MEGABYTE = 1024 * 1024
/** Bytes times uses from which a geometry is worth its place on the GPU when that gets full. */
const WORTH_KEEPING = 100_000
/** Files hold indices of four bytes, most meshes are drawn with two. */
const SAVED_PER_TRIANGLE = 6

/** Frees what the renderer keeps of a geometry. */
export interface GeometryReleaser {
  deallocateGeometry(geometry: JovBufferGeometry): void
}

interface GpuLoad {
  /** Bytes on the GPU. */
  memory: number
  /** Places in the list of geometries. */
  geometries: number
  is2d: boolean
}

/** Whether a geometry stays in system memory, to be sent at every draw. */
export function isStreamed(byteSize: number, uses: number, { memory, geometries, is2d }: GpuLoad): boolean {
  if (memory < GPU_MEMORY_LIMIT && geometries < GPU_OBJECT_LIMIT) return false
  if (memory >= GPU_MEMORY_LIMIT * (is2d ? 4 : 2)) return true
  return !is2d && byteSize * uses < WORTH_KEEPING
}

/** Whether all of a package fits on the GPU. */
export function fitsOnGpu(packFileTotalSize: number, primitiveCount: number, meshCount: number): boolean {
  if (!packFileTotalSize || meshCount >= GPU_OBJECT_LIMIT) return false
  // Primitives count once for every use of a mesh, so the estimate must not run away.
  const saved = Math.min(primitiveCount * SAVED_PER_TRIANGLE, packFileTotalSize / 2)
  return packFileTotalSize - saved <= GPU_MEMORY_LIMIT
}

/** The meshes of one model by id; id 0 is never one. */
export class GeometryList {
  readonly geoms: (JovBufferGeometry | null)[] = [null]
  numGeomsInMemory = 0
  /** Bytes. */
  geomMemory = 0
  gpuMeshMemory = 0
  gpuNumMeshes = 0
  geomPolyCount = 0
  instancePolyCount = 0
  /** Six numbers per id, in the mesh's own space. */
  geomBoxes = new Float32Array(6)
  private readonly disableStreaming: boolean

  constructor(
    private readonly data: PackageData,
    readonly is2d = false,
  ) {
    const meshCount = data.fragments.mesh2frag?.packs.length ?? 0
    this.disableStreaming = fitsOnGpu(data.packFileTotalSize, data.primitiveCount, meshCount)
  }

  getGeometry(id: number): JovBufferGeometry | null {
    return this.geoms[id] ?? null
  }

  /** Enters a geometry that so many fragments draw, and answers its id. */
  addGeometry(geometry: JovBufferGeometry, numInstances = 1, wantedId = 0): number {
    const uses = numInstances || 1
    const load = { memory: this.gpuMeshMemory, geometries: this.geoms.length, is2d: this.is2d }
    const streamed = !this.disableStreaming && isStreamed(geometry.byteSize, uses, load)
    geometry.streamingDraw = geometry.streamingIndex = streamed
    if (!streamed) {
      this.gpuMeshMemory += geometry.byteSize
      this.gpuNumMeshes++
    }
    const id = wantedId > 0 ? wantedId : this.geoms.length
    while (this.geoms.length <= id) this.geoms.push(null)
    this.geoms[id] = geometry
    geometry.vktid = id
    this.keepBox(id, geometry)

    const polygons = geometry.ib.length / 3
    this.numGeomsInMemory++
    this.geomMemory += geometry.byteSize
    this.geomPolyCount += polygons
    this.instancePolyCount += polygons * uses
    this.data.geomPolyCount = this.geomPolyCount
    this.data.instancePolyCount = this.instancePolyCount
    return id
  }

  /** Empty when there is no such geometry. */
  getModelBox(id: number, box: Box3): Box3 {
    return this.geoms[id] ? readBox(this.geomBoxes, id * 6, box) : box.makeEmpty()
  }

  dispose(renderer: GeometryReleaser): void {
    for (const geometry of this.geoms) if (geometry) renderer.deallocateGeometry(geometry)
  }

  printStats(): void {
    stderr(`Total geometry size: ${this.geomMemory / MEGABYTE} MB`)
    stderr(`Number of meshes: ${this.geoms.length}`)
    stderr(`Num Meshes on GPU: ${this.gpuNumMeshes}`)
    stderr(`Net GPU geom memory used: ${this.gpuMeshMemory}`)
  }

  /** One flat array instead of two objects per mesh. Drawings ask their geometries directly. */
  private keepBox(id: number, geometry: JovBufferGeometry): void {
    if (this.geomBoxes.length < this.geoms.length * 6) {
      const larger = new Float32Array(this.geoms.length * 9)
      larger.set(this.geomBoxes)
      this.geomBoxes = larger
    }
    const { boundingBox } = geometry
    if (boundingBox) writeBox(this.geomBoxes, id * 6, boundingBox)
    if (!this.is2d) geometry.boundingBox = geometry.boundingSphere = null
  }
}
