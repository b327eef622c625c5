import { Box3, Matrix4, type Plane, type Quaternion, type Vector3 } from '../foundation/three'
import { addBox, boxesAcross, clearBox, readBox, writeBox } from '../shared/flatBoxes'
import { ChangeCounts } from './ChangeCounts'
import { type FragmentMesh, makeFragmentMesh } from './FragmentMesh'
import {
  MESH_HIDE,
  MESH_HIGHLIGHTED,
  MESH_ISLINE,
  MESH_LINE_HIDDEN,
  MESH_LOADED,
  MESH_MOVED,
  MESH_OFF,
  MESH_VISIBLE,
} from './flags'
import { AnimationTable, readTransform, TRANSFORM_SIZE, writeTransform } from './fragmentTransforms'
import type { GeometryList, GeometryReleaser } from './GeometryList'
import type { JovBufferGeometry } from './JovBufferGeometry'
import type { LoadedFragments } from './PackageData'
import { idInPicture } from './PictureIds'
import type { SceneMaterial } from './SceneMaterial'

/** Frees what the renderer keeps of a model. */
export interface FragmentReleaser extends GeometryReleaser {
  deallocateFragments(frags: FragmentList): void
}

/** What gives a fragment its shape. */
export interface MeshInfo {
  /** Already in the model's list. */
  geometry: JovBufferGeometry
  material: SceneMaterial
  matrix?: Matrix4
  isLine?: boolean
  is2d?: boolean
}

/** Flags that a fragment keeps when its geometry arrives: the user may have set them before. */
const KEPT = MESH_VISIBLE | MESH_HIGHLIGHTED | MESH_HIDE | MESH_MOVED

const matrix = new Matrix4()
const worldMatrix = new Matrix4()
const placedBox = new Box3()
let sharedMesh: FragmentMesh | undefined

/** The parts of one model, a column for each thing that is known of them. No part has an object of its own. */
export class FragmentList {
  boxes: Float32Array
  transforms: Float32Array
  vizflags: Uint8Array
  /** Ids in the geometry list; -1 until the geometry has come. */
  geomids: Int32Array
  /** Ids of the materials' objects. */
  materialids: Int32Array
  /** Of all that decides in which pass a fragment is drawn, and with which mesh and material. */
  readonly lookChanges = new ChangeCounts()
  readonly placeChanges = new ChangeCounts()
  /** Rises when other batches draw the fragments from now on. */
  division = 0
  /** See-through for a while: drawn after all others, by the batch that holds them for it. */
  readonly faded = new Set<number>()
  /** From the ids of its objects to those in the picture. */
  idShift = 0
  private readonly materialmap = new Map<number, SceneMaterial>()
  private animation: AnimationTable | undefined
  private allVisible = true
  private allVisibleDirty = false
  private linesHidden = false
  private isFixedSize = true
  private nextAvailableFragID: number

  constructor(
    readonly fragments: LoadedFragments,
    readonly geoms: GeometryList,
  ) {
    const { length } = fragments
    this.boxes = fragments.boxes
    this.transforms = fragments.transforms
    this.vizflags = new Uint8Array(length).fill(MESH_VISIBLE)
    this.geomids = new Int32Array(length).fill(-1)
    this.materialids = new Int32Array(length)
    this.nextAvailableFragID = length
  }

  getNextAvailableFragmentId(): number {
    return this.nextAvailableFragID++
  }

  /** Beyond those of the package. */
  fragmentsHaveBeenAdded(): boolean {
    return this.getCount() > this.fragments.length
  }

  getCount(): number {
    return this.vizflags.length
  }

  /** Gives a fragment its geometry and material, and with `updateFragmentData` a new place. */
  setMesh(fragId: number, meshInfo: MeshInfo, updateFragmentData = false): void {
    if (fragId >= this.getCount()) this.grow(fragId)
    const { geometry, material, isLine } = meshInfo
    this.geomids[fragId] = geometry.vktid
    this.setMaterial(fragId, material)
    const kept = fragId < this.fragments.length ? this.vizflags[fragId] & KEPT : MESH_VISIBLE
    const line = isLine ? MESH_ISLINE | (this.linesHidden ? MESH_LINE_HIDDEN : 0) : 0
    this.vizflags[fragId] = kept | MESH_LOADED | line
    this.lookChanges.add(fragId)
    if (updateFragmentData && meshInfo.matrix) this.place(fragId, geometry, meshInfo.matrix)
  }

  // --- Flags ------------------------------------------------------------------------------------------------

  isFlagSet(fragId: number, flag: number): boolean {
    return (this.vizflags[fragId] & flag) !== 0
  }

  /** Answers whether that was a change. */
  setFlagFragment(fragId: number, flag: number, value: boolean): boolean {
    if (!(fragId < this.getCount()) || this.isFlagSet(fragId, flag) === value) return false
    this.vizflags[fragId] ^= flag
    this.lookChanges.add(fragId)
    return true
  }

  setFlagGlobal(flag: number, value: boolean): void {
    const { vizflags } = this
    for (let i = 0; i < vizflags.length; i++) vizflags[i] = value ? vizflags[i] | flag : vizflags[i] & ~flag
    this.lookChanges.addForAll()
  }

  /** Also those that are still to come. Answers whether that is a change. */
  hideLines(hide: boolean): boolean {
    const { vizflags } = this
    const before = this.lookChanges.total
    this.linesHidden = hide
    for (let i = 0; i < vizflags.length; i++) {
      if ((vizflags[i] & MESH_ISLINE) !== 0) this.setFlagFragment(i, MESH_LINE_HIDDEN, hide)
    }
    return this.lookChanges.total !== before
  }

  setFaded(fragId: number, value: boolean): void {
    if (this.faded.has(fragId) === value) return
    if (value) this.faded.add(fragId)
    else this.faded.delete(fragId)
    this.lookChanges.add(fragId)
  }

  setVisibility(fragId: number, value: boolean): void {
    this.setFlagFragment(fragId, MESH_VISIBLE, value)
    // Hiding needs no look at the others.
    this.allVisibleDirty = value || !this.isUsed(fragId)
    this.allVisible &&= value
  }

  setFragOff(fragId: number, value: boolean): void {
    this.setFlagFragment(fragId, MESH_HIDE, value)
  }

  setAllVisibility(value: boolean): void {
    this.setFlagGlobal(MESH_VISIBLE, value)
    this.allVisible = value
    this.allVisibleDirty = false
  }

  /** A highlighted fragment is drawn elsewhere and does not count as visible. */
  isFragVisible(fragId: number): boolean {
    return (this.vizflags[fragId] & (MESH_VISIBLE | MESH_HIGHLIGHTED)) === MESH_VISIBLE
  }

  /** Switched off, or a line while lines are hidden. */
  isFragOff(fragId: number): boolean {
    return this.isFlagSet(fragId, MESH_OFF)
  }

  isLine(fragId: number): boolean {
    return this.isFlagSet(fragId, MESH_ISLINE)
  }

  areAllVisible(): boolean {
    if (this.allVisibleDirty) {
      this.allVisible = this.vizflags.every(
        (flags, fragId) => (flags & MESH_VISIBLE) !== 0 || !this.isUsed(fragId),
      )
      this.allVisibleDirty = false
    }
    return this.allVisible
  }

  // --- Shape and material -----------------------------------------------------------------------------------

  /** One mesh for all: the next call refills it, also a call for another model. Null without geometry. */
  getVizmesh(fragId: number): FragmentMesh | null {
    const geometry = this.getGeometry(fragId)
    if (!geometry) return null
    sharedMesh ??= makeFragmentMesh()
    sharedMesh.geometry = geometry as FragmentMesh['geometry']
    sharedMesh.material = this.getMaterial(fragId) as SceneMaterial
    sharedMesh.dbId = this.getDbId(fragId)
    sharedMesh.fragId = fragId
    sharedMesh.visible = true
    sharedMesh.isLine = this.isLine(fragId)
    sharedMesh.hide = this.isFragOff(fragId)
    this.getWorldMatrix(fragId, sharedMesh.matrixWorld)
    return sharedMesh
  }

  getGeometry(fragId: number): JovBufferGeometry | null {
    return this.geoms.getGeometry(this.geomids[fragId])
  }

  getTriangleCount(fragId: number): number {
    return (this.getGeometry(fragId)?.ib.length ?? 0) / 3
  }

  getGeometryId(fragId: number): number {
    return this.geomids[fragId]
  }

  getMaterial(fragId: number): SceneMaterial | null {
    return this.materialmap.get(this.materialids[fragId]) ?? null
  }

  getMaterialId(fragId: number): number {
    return this.materialids[fragId]
  }

  /** Key in the package. */
  getVktMaterialId(fragId: number): string | undefined {
    return this.getMaterial(fragId)?.vktMatId
  }

  setMaterial(fragId: number, material: SceneMaterial): void {
    this.materialids[fragId] = material.id
    this.materialmap.set(material.id, material)
    this.lookChanges.add(fragId)
  }

  /** The object that the fragment belongs to; of a drawing, all objects in the mesh. */
  getDbIds(fragId: number): number | Int32Array | undefined {
    return this.fragments.fragId2dbId[fragId]
  }

  /** The only object of the fragment, else 0. */
  getDbId(fragId: number): number {
    const dbIds = this.getDbIds(fragId) ?? 0
    if (typeof dbIds === 'number') return dbIds
    return dbIds.length === 1 ? dbIds[0] : 0
  }

  shiftIds(shift: number): void {
    if (shift === this.idShift) return
    this.idShift = shift
    this.placeChanges.addForAll()
  }

  idInPicture(dbId: number): number {
    return idInPicture(dbId, this.idShift)
  }

  dispose(renderer: FragmentReleaser): void {
    this.geoms.dispose(renderer)
    renderer.deallocateFragments(this)
    // It may still show one of the parts.
    sharedMesh = undefined
  }

  // --- Place ------------------------------------------------------------------------------------------------

  /** Moves a fragment; with nothing given it goes back to its place. */
  updateAnimTransform(
    fragId: number,
    scale?: Vector3 | null,
    rotation?: Quaternion | null,
    translation?: Vector3 | null,
  ): void {
    const moved = Boolean(scale || rotation || translation)
    if (!(fragId < this.getCount()) || (!moved && !this.animation)) return
    this.animation ??= new AnimationTable(this.getCount())
    if (moved) this.animation.write(fragId, scale, rotation, translation)
    else this.animation.reset(fragId)
    this.setFlagFragment(fragId, MESH_MOVED, moved)
    this.placeChanges.add(fragId)
  }

  /** Fills what is given; answers false for a fragment in its place. */
  getAnimTransform(
    fragId: number,
    scale?: Vector3 | null,
    rotation?: Quaternion | null,
    translation?: Vector3 | null,
  ): boolean {
    if (!this.animation || !this.isFlagSet(fragId, MESH_MOVED)) return false
    this.animation.read(fragId, scale, rotation, translation)
    return true
  }

  getOriginalWorldMatrix(fragId: number, destination: Matrix4): void {
    readTransform(this.transforms, fragId, destination)
  }

  getWorldMatrix(fragId: number, destination: Matrix4): void {
    readTransform(this.transforms, fragId, destination)
    if (this.animation && this.isFlagSet(fragId, MESH_MOVED)) {
      destination.premultiply(this.animation.toMatrix(fragId, matrix))
    }
  }

  getWorldBounds(fragId: number, destination: Box3): void {
    readBox(this.boxes, fragId * 6, destination)
    if (!this.animation || !this.isFlagSet(fragId, MESH_MOVED)) return
    const shift = this.animation.shiftOf(fragId)
    if (shift) {
      destination.translate(shift)
    } else if (this.geomids[fragId] > 0) {
      // Tighter than the stored box, turned.
      this.geoms.getModelBox(this.geomids[fragId], destination)
      this.getWorldMatrix(fragId, worldMatrix)
      destination.applyMatrix4(worldMatrix)
    } else {
      destination.applyMatrix4(this.animation.toMatrix(fragId, matrix))
    }
  }

  /** Those whose boxes the plane crosses, or misses by no more than `slack`, in the places where they are now. */
  fragmentsAcross(plane: Plane, slack = 0): number[] {
    const across = boxesAcross(this.boxes, plane, slack).filter((fragId) => this.isUsed(fragId))
    if (!this.animation) return across
    const found = across.filter((fragId) => !this.isFlagSet(fragId, MESH_MOVED))
    const moved = new Float32Array(6)
    for (let fragId = 0; fragId < this.getCount(); fragId++) {
      if (!this.isFlagSet(fragId, MESH_MOVED)) continue
      this.getWorldBounds(fragId, placedBox)
      writeBox(moved, 0, placedBox)
      if (boxesAcross(moved, plane, slack).length > 0) found.push(fragId)
    }
    return found
  }

  /** A new box around all fragments in the places that they have without any animation. */
  getStoredBounds(): Box3 {
    const bounds = new Float32Array(6)
    clearBox(bounds, 0)
    for (let fragId = 0; fragId < this.getCount(); fragId++) {
      if (this.isUsed(fragId)) addBox(bounds, 0, this.boxes, fragId * 6)
    }
    return readBox(bounds, 0, new Box3())
  }

  /** Columns grow faster than the list. */
  private isUsed(fragId: number): boolean {
    return fragId < this.fragments.length || this.isFlagSet(fragId, MESH_LOADED)
  }

  /** Moves, turns or scales the whole model for good. */
  placeAll(way: Matrix4): void {
    for (let fragId = 0; fragId < this.getCount(); fragId++) {
      const geometry = this.isUsed(fragId) && this.getGeometry(fragId)
      if (!geometry) continue
      readTransform(this.transforms, fragId, matrix)
      this.place(fragId, geometry, matrix.premultiply(way))
    }
  }

  private place(fragId: number, geometry: JovBufferGeometry, world: Matrix4): void {
    writeTransform(this.transforms, fragId, world)
    this.placeChanges.add(fragId)
    writeBox(this.boxes, fragId * 6, this.geoms.getModelBox(geometry.vktid, placedBox).applyMatrix4(world))
  }

  private grow(fragId: number): void {
    if (this.isFixedSize && this.fragments.length > 0) {
      console.warn(
        'Attempting to resize a fragments list that was initialized with fixed data. This will have a performance impact.',
      )
    }
    this.isFixedSize = false
    const count = Math.max(Math.ceil(this.getCount() * 1.5), fragId + 1)
    this.vizflags = longer(this.vizflags, new Uint8Array(count))
    this.geomids = longer(this.geomids, new Int32Array(count))
    this.materialids = longer(this.materialids, new Int32Array(count))
    this.transforms = longer(this.transforms, new Float32Array(count * TRANSFORM_SIZE))
    this.boxes = longer(this.boxes, new Float32Array(count * 6))
    this.animation?.grow(count)
  }
}

function longer<Column extends Uint8Array | Int32Array | Float32Array>(old: Column, larger: Column): Column {
  larger.set(old)
  return larger
}
