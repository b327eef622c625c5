import type { RenderBatch } from '../../scene/RenderBatch'
import type { ViewerMaterial } from '../ViewerMaterial'
import type { BatchParts } from './BatchParts'
import { chooseMaterial } from './chooseMaterial'
import { FragmentRun } from './FragmentRun'
import type { MeshBuffer } from './MeshBuffer'
import { isShared } from './ModelMeshes'
import { normalsOf } from './normalsOf'
import { PartCall } from './PartCall'
import type { Normals } from './programHeaders'
import type { Surfaces } from './Surfaces'

type Step = PartCall | FragmentRun

/** What one pass draws of a batch, in as few calls as possible. It is filled anew only when something has changed. */
export class DrawList {
  private steps: Step[] = []
  /** Of the last time, to be filled again. */
  private spare: PartCall[] = []
  // The last part, as long as the next one may join its run.
  private call: PartCall | null = null
  private position = 0
  private geometryId = 0
  private materialId = 0
  private isTurned = 0

  constructor(
    private readonly batch: RenderBatch,
    private readonly parts: BatchParts,
    private readonly override: ViewerMaterial | null,
  ) {}

  fill(): void {
    this.spare = this.steps.filter((step) => step instanceof PartCall)
    this.steps = []
    this.call = null
    this.batch.forEachShown(this.visit)
  }

  draw(surfaces: Surfaces): void {
    for (const step of this.steps) surfaces.draw(step.material, step)
  }

  isCurrent(): boolean {
    for (const step of this.steps) if (step instanceof PartCall && !step.isCurrent()) return false
    return true
  }

  private readonly visit = (fragId: number, position: number): void => {
    const { geomids, materialids } = this.batch.frags
    const geometryId = geomids[fragId]
    const materialId = materialids[fragId]
    const isTurned = this.parts.table?.isTurned[position] ?? 0
    if (
      this.call &&
      position === this.position + 1 &&
      geometryId === this.geometryId &&
      materialId === this.materialId &&
      isTurned === this.isTurned
    ) {
      this.call.extend()
    } else {
      this.call = this.begin(fragId, position, isTurned === 1)
    }
    this.position = position
    this.geometryId = geometryId
    this.materialId = materialId
    this.isTurned = isTurned
  }

  /** Answers the call whose run the next part may join. */
  private begin(fragId: number, position: number, isTurned: boolean): PartCall | null {
    const { frags } = this.batch
    const geometry = frags.getGeometry(fragId)
    const material = chooseMaterial(frags.getMaterial(fragId) as ViewerMaterial | null, this.override)
    if (!geometry || !material) return null
    const { table, meshes } = this.parts
    const normals = normalsOf(geometry)
    // Glass lies over what is behind it, and a line of a drawing over those before it.
    const isOrdered = this.batch.sortObjects || geometry.is2d
    const open = isAlone(material) ? [] : isOrdered ? this.steps.slice(-1) : this.steps
    if (!table || material.wireframe || !isShared(geometry)) {
      this.runFor(open, material, normals).add(fragId)
      return null
    }
    const range = meshes.rangeOf(geometry)
    const call = this.callFor(open, material, range.buffer, normals)
    const mayGoOn = call.add(material, range, position, isTurned)
    return mayGoOn && !isAlone(material) ? call : null
  }

  private callFor(
    open: readonly Step[],
    material: ViewerMaterial,
    buffer: MeshBuffer,
    normals: Normals,
  ): PartCall {
    for (const step of open) {
      if (step instanceof PartCall && step.canTake(material, buffer)) return step
    }
    const old = this.spare.findIndex((call) => call.buffer === buffer)
    const call = old >= 0 ? this.spare.splice(old, 1)[0] : this.parts.newCall(buffer, normals)
    call.begin(material)
    this.steps.push(call)
    return call
  }

  private runFor(open: readonly Step[], material: ViewerMaterial, normals: Normals): FragmentRun {
    for (const step of open) {
      if (step instanceof FragmentRun && step.material === material && step.normals === normals) return step
    }
    const run = this.parts.newRun(material, normals)
    this.steps.push(run)
    return run
  }
}

/** Decals on glass must be drawn before the glass in front of them. */
function isAlone({ transparent, decals }: ViewerMaterial): boolean {
  return transparent && Boolean(decals?.length)
}
