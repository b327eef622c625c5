import type { FragmentList } from '../../scene/FragmentList'
import { MESH_RENDERFLAG, MESH_VISIBLE } from '../../scene/flags'
import type { RenderBatch } from '../../scene/RenderBatch'
import type { ViewerMaterial } from '../ViewerMaterial'
import { chooseMaterial } from './chooseMaterial'
import type { FragmentRun } from './FragmentRun'
import { normalsOf } from './normalsOf'
import type { Surfaces } from './Surfaces'

/** Draws the fragments of batches in their order, as many in a run as possible. */
export class Batches {
  private override: ViewerMaterial | null = null
  /** Of the run that is collected. */
  private material: ViewerMaterial | null = null

  constructor(
    private readonly run: FragmentRun,
    private readonly surfaces: Surfaces,
  ) {}

  draw(batch: RenderBatch): void {
    this.run.frags = batch.frags
    this.override = batch.overrideMaterial as ViewerMaterial | null
    batch.forEachNoMesh(this.visit, batch.forceVisible ? MESH_VISIBLE : MESH_RENDERFLAG)
    this.finishRun()
    // Whoever is remembered here stays in memory, unloaded or not.
    this.run.frags = null
  }

  private readonly visit = (fragId: number): void => {
    const { run } = this
    const frags = run.frags as FragmentList
    const geometry = frags.getGeometry(fragId)
    const material = chooseMaterial(frags.getMaterial(fragId) as ViewerMaterial | null, this.override)
    if (!geometry || !material || frags.isFragOff(fragId)) return
    const normals = normalsOf(geometry)
    // Decals on glass must be drawn before the glass in front of them.
    const isAlone = material.transparent && material.decals !== null
    if (material !== this.material || normals !== run.normals || isAlone) {
      this.finishRun()
      this.material = material
      run.begin(normals)
    }
    run.add(fragId)
  }

  private finishRun(): void {
    if (this.material) this.surfaces.draw(this.material, this.run)
    this.material = null
  }
}
