import type { RenderBatch } from '../../scene/RenderBatch'
import type { ViewerMaterial } from '../ViewerMaterial'
import type { Device } from './Device'
import { DrawList } from './DrawList'
import { FragmentRun } from './FragmentRun'
import type { GlState } from './GlState'
import type { MeshBuffer } from './MeshBuffer'
import type { ModelMeshes } from './ModelMeshes'
import type { Objects } from './Objects'
import { PartCall } from './PartCall'
import { PartTable } from './PartTable'
import type { Normals } from './programHeaders'
import type { View } from './View'

/** What all batches draw with. */
export interface Tools {
  device: Device
  state: GlState
  view: View
  objects: Objects
}

/** More than the passes of a picture; a page may draw with materials of its own. */
const MOST_LISTS = 8

interface KeptList {
  list: DrawList
  pass: number
  override: ViewerMaterial | null
  version: number
}

/** What is kept of a batch for the next picture: the table of its parts, and a list for each pass that draws it. */
export class BatchParts {
  /** None where parts can't be drawn together. */
  readonly table: PartTable | null
  private tableVersion = -1
  private readonly lists: KeptList[] = []

  constructor(
    private readonly tools: Tools,
    readonly meshes: ModelMeshes,
    private readonly batch: RenderBatch,
  ) {
    const { device, state } = tools
    const isTogether = device.isWebGL2 && !batch.frags.geoms.is2d
    this.table = isTogether ? new PartTable(device.gl, state, batch) : null
  }

  /** What the batch shows now, with its own materials or with one for all. */
  listFor(override: ViewerMaterial | null): DrawList {
    const { batch, table, lists } = this
    if (table && this.tableVersion !== batch.partsVersion) {
      this.tableVersion = batch.partsVersion
      // Mirrored parts have other triangles.
      if (table.fill()) for (const kept of lists) kept.version = -1
    }
    const { shownPass: pass, shownVersion: version } = batch
    let kept = lists.find((one) => one.pass === pass && one.override === override)
    if (!kept) {
      kept = { list: new DrawList(batch, this, override), pass, override, version: -1 }
      if (lists.push(kept) > MOST_LISTS) lists.shift()
    }
    if (kept.version !== version || !kept.list.isCurrent()) kept.list.fill()
    kept.version = version
    return kept.list
  }

  newCall(buffer: MeshBuffer, normals: Normals): PartCall {
    const { device, state, view } = this.tools
    return new PartCall(device, state, view, this.table as PartTable, buffer, normals)
  }

  newRun(material: ViewerMaterial, normals: Normals): FragmentRun {
    return new FragmentRun(this.tools.objects, this.batch.frags, material, normals)
  }

  dispose(): void {
    this.table?.dispose()
  }
}
