import type { RenderBatch } from '../../scene/RenderBatch'
import type { ViewerMaterial } from '../ViewerMaterial'
import type { BatchParts } from './BatchParts'
import { chooseMaterial } from './chooseMaterial'
import { FragmentRun } from './FragmentRun'
import { layerOf } from './layers'
import type { MeshRange } from './MeshBuffer'
import { isShared } from './ModelMeshes'
import { normalsOf } from './normalsOf'
import { PartCall } from './PartCall'
import type { Normals } from './programHeaders'
import type { Surfaces } from './Surfaces'

/** What one pass draws of a batch, in as few calls as possible. It is filled anew only when something has changed. */
export class DrawList {
  private steps: (PartCall | FragmentRun)[] = []
  /** Of the last time, to be filled again. */
  private spare: PartCall[] = []
  /** What stands for each material when one is drawn for all: it depends on whether planes cut it. */
  private readonly stands = new Map<ViewerMaterial, ViewerMaterial>()
  // The last part. Most have the mesh and the material of the one before.
  private call: PartCall | null = null
  private range!: MeshRange
  private paint = 0
  private layer = 0
  private position = 0
  private geometryId = 0
  private materialId = 0
  private isTurned = false

  constructor(
    private readonly batch: RenderBatch,
    private readonly parts: BatchParts,
    private readonly override: ViewerMaterial | null,
  ) {}

  fill(): void {
    this.spare = this.steps.filter((step) => step instanceof PartCall)
    this.steps = []
    this.stands.clear()
    this.call = null
    this.batch.forEachShown(this.add)
  }

  draw(surfaces: Surfaces): void {
    for (const step of this.steps) surfaces.draw(step.material, step)
  }

  /** Materials may be switched at any time. */
  isCurrent(): boolean {
    for (const [own, drawn] of this.stands) if (chooseMaterial(own, this.override) !== drawn) return false
    for (const step of this.steps) if (step instanceof PartCall && !step.isCurrent()) return false
    return true
  }

  private readonly add = (fragId: number, position: number): void => {
    const { geomids, materialids } = this.batch.frags
    const isTurned = this.parts.table?.isTurned[position] === 1
    const isAlike =
      this.call !== null && geomids[fragId] === this.geometryId && materialids[fragId] === this.materialId
    const isNext = isAlike && isTurned === this.isTurned && position === this.position + 1
    if (isNext && !this.call?.isBackFirst) {
      this.call?.repeat()
    } else if (isAlike && !this.call?.isFull) {
      this.call?.add(this.range, this.paint, this.layer, position, isTurned)
    } else {
      this.geometryId = geomids[fragId]
      this.materialId = materialids[fragId]
      this.addOther(fragId, position, isTurned)
    }
    this.isTurned = isTurned
    this.position = position
  }

  private addOther(fragId: number, position: number, isTurned: boolean): void {
    this.call = null
    const { frags, sortObjects } = this.batch
    const { table, meshes } = this.parts
    const geometry = frags.getGeometry(fragId)
    const own = frags.getMaterial(fragId) as ViewerMaterial | null
    const material = chooseMaterial(own, this.override)
    if (!geometry || !material) return
    if (own && material !== own) this.stands.set(own, material)
    // Decals on glass must be drawn before the glass in front of them.
    const isAlone = material.transparent && Boolean(material.decals?.length)
    // Glass lies over what is behind it, and a line of a drawing over those before it.
    const isOrdered = sortObjects || geometry.is2d
    const firstOpen = isAlone ? this.steps.length : isOrdered ? this.steps.length - 1 : 0
    const normals = normalsOf(geometry)
    if (!table || material.wireframe || !isShared(geometry)) {
      this.runFor(firstOpen, material, normals).add(fragId)
      return
    }
    this.range = meshes.rangeOf(geometry)
    const call = this.callFor(firstOpen, material, normals)
    this.layer = layerOf(frags, fragId)
    call.add(this.range, this.paint, this.layer, position, isTurned)
    if (!isAlone) this.call = call
  }

  /** Sets the paint as well. */
  private callFor(firstOpen: number, material: ViewerMaterial, normals: Normals): PartCall {
    const { steps, spare } = this
    const { buffer } = this.range
    for (let i = Math.max(firstOpen, 0); i < steps.length; i++) {
      const step = steps[i]
      if (!(step instanceof PartCall) || step.buffer !== buffer || step.isFull) continue
      this.paint = step.paintOf(material)
      if (this.paint >= 0) return step
    }
    const old = spare.findIndex((step) => step.buffer === buffer)
    const call = old >= 0 ? spare.splice(old, 1)[0] : this.parts.newCall(buffer, normals)
    call.begin(material)
    steps.push(call)
    this.paint = 0
    return call
  }

  private runFor(firstOpen: number, material: ViewerMaterial, normals: Normals): FragmentRun {
    const { steps } = this
    for (let i = Math.max(firstOpen, 0); i < steps.length; i++) {
      const step = steps[i]
      if (step instanceof FragmentRun && step.material === material && step.normals === normals) return step
    }
    const run = this.parts.newRun(material, normals)
    steps.push(run)
    return run
  }
}
