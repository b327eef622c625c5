/*
 * Drawing a batch looks up the record of its model, then the parts kept for that batch, and makes
 * either at first use. The meshes belong to the model and serve all its batches, while tables and
 * draw lists belong to one batch. A new division of the model therefore drops only the latter, and
 * `release` drops both.
 */
import type { FragmentList } from '../../scene/FragmentList'
import type { RenderBatch } from '../../scene/RenderBatch'
import type { ViewerMaterial } from '../ViewerMaterial'
import type { AttributeLocations } from './AttributeLocations'
import { BatchParts, type Tools } from './BatchParts'
import { ModelMeshes } from './ModelMeshes'
import type { Surfaces } from './Surfaces'

interface ModelRecord {
  meshes: ModelMeshes
  batches: Map<RenderBatch, BatchParts>
  /** Which batches these are: a model may be divided anew. */
  division: number
}

/** Draws batches of models, and keeps what that takes until a model is released. */
export class Batches {
  private readonly models = new Map<FragmentList, ModelRecord>()

  constructor(
    private readonly tools: Tools,
    private readonly locations: AttributeLocations,
    private readonly surfaces: Surfaces,
  ) {}

  /** Meshes in common buffers. */
  get meshCount(): number {
    let count = 0
    for (const { meshes } of this.models.values()) count += meshes.count
    return count
  }

  draw(batch: RenderBatch): void {
    this.partsOf(batch)
      .listFor(batch.overrideMaterial as ViewerMaterial | null)
      .draw(this.surfaces)
  }

  release(frags: FragmentList): void {
    const model = this.models.get(frags)
    // A model that was never drawn, or is released twice, has no record and needs nothing.
    if (!model || this.tools.device.isLost) return
    this.forgetBatches(model)
    model.meshes.dispose()
    this.models.delete(frags)
  }

  private partsOf(batch: RenderBatch): BatchParts {
    const { frags } = batch
    const model = this.models.get(frags) ?? this.register(frags)
    // Checked before the lookup, as batches of the old division would otherwise stay in the map
    // with their tables until the release.
    if (model.division !== frags.division) {
      this.forgetBatches(model)
      model.division = frags.division
    }
    const known = model.batches.get(batch)
    if (known) return known
    const made = new BatchParts(this.tools, model.meshes, batch)
    model.batches.set(batch, made)
    return made
  }

  private register(frags: FragmentList): ModelRecord {
    const { device, state } = this.tools
    const meshes = new ModelMeshes(device.gl, state, this.locations, frags.geoms.geoms)
    // Starting with the current division keeps the check in `partsOf` from firing on a new record.
    const model = { meshes, batches: new Map(), division: frags.division }
    this.models.set(frags, model)
    return model
  }

  private forgetBatches({ batches }: ModelRecord): void {
    // Clearing the map alone would not dispose the part tables.
    for (const parts of batches.values()) parts.dispose()
    batches.clear()
  }
}
