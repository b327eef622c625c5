/*
 * Turns the replies of the package's worker into a model, and hands the packs of geometry to a
 * `PackPool`. Replies with a `packId` go to the pool, the others to `receive`; the one with `vkt`
 * opens the model, shows it and only then starts the pool. From there two ends come in either
 * order: that of the package (`endPackage`) and that of the packs (`complete`). Both call
 * `buildMissingBvh`, which acts once both have come and `hasBvh` is still false.
 */
import { callPage } from '../foundation/callPage'
import { fetchSettings } from '../foundation/pageRequests'
import { runtime } from '../foundation/runtime'
import { stderr } from '../foundation/stderr'
import type { RenderModel } from '../scene/RenderModel'
import { addTransparencyFlagsToMaterials } from '../shared/addTransparencyFlagsToMaterials'
import { BVHBuilder } from '../shared/BVHBuilder'
import type { BvhTransfer } from '../shared/bvh'
import { ErrorCodes } from '../shared/errorCodes'
import { fragmentsOf } from '../shared/fragments'
import { LoadFailure } from '../shared/LoadFailure'
import type { Manifest, Package } from '../shared/modelPackage'
import { NodeArray } from '../shared/NodeArray'
import type { LoadPackageRequest, MeshMessage, WorkerReply } from '../shared/protocol'
import type { LoadOrder } from './LoadOptions'
import { brokenWorker, toldByWorker, unusable } from './loadFailures'
import { ModelLoad } from './ModelLoad'
import { isDueForRepaint, takeMesh } from './meshIntake'
import { PackPool } from './PackPool'
import { buildOptionsOf, packageRequest, readerFor } from './packageWorkers'
import { pathToURL } from './pathToURL'
import { beginWithOffset } from './sharedOffset'
import { toPackageData } from './toPackageData'
import type { ViewerWorker } from './workerFactory'

const holes = () => new LoadFailure(ErrorCodes.BAD_DATA, 'Unable to load geometry')

export interface PackageOrder extends LoadOrder {
  /**
   * Gets the very object that is sent back to the worker, so changes made in place take effect. A
   * function can not be posted to a worker, so `request` sends only whether there is one.
   */
  interceptManifest?: (manifest: Manifest) => void
}

/** Loads a package: one worker reads it and begins with its geometry, others join it when there is a model. */
export class PackageLoad extends ModelLoad<PackageOrder> {
  private reader: ViewerWorker | undefined
  private pool: PackPool | undefined
  private isPackageOver = false
  private hasBvh = false
  private hasTextures = false

  override start(): void {
    const { options, given } = this.order
    // `Reflect.set` answers false on a frozen record, where a plain assignment would throw in a
    // module.
    beginWithOffset(this.host, options, this, () => {
      // A record that is frozen stays as it is.
      if (!given.globalOffset && options.globalOffset)
        Reflect.set(given, 'globalOffset', options.globalOffset)
      super.start()
    })
  }

  /**
   * The pool is made before there is a model, because it has to be there when the reader's first
   * reply is sorted. What is thrown here makes the load fail, by way of `start`.
   */
  protected override startWorkers(): void {
    const reader = readerFor(this.request())
    const pool = this.makePool(reader)
    this.reader = reader
    this.pool = pool
    this.host.matman().prepareUsual()
    reader.listen({
      onReply: (reply) => (reply && 'packId' in reply ? pool.receive(0, reply) : this.receive(reply)),
      onCrash: (message) => {
        this.losePackage(brokenWorker(message))
        pool.loseWorker(0, message)
      },
    })
  }

  /**
   * The reader has the pool's first place, so it ends with the pool. There is no pool yet if the
   * load is released before its workers start.
   */
  protected override endWorkers(): void {
    this.pool?.end()
  }

  private request(): LoadPackageRequest {
    const { path, options, interceptManifest } = this.order
    return { ...packageRequest(path, options), interceptManifest: interceptManifest !== undefined }
  }

  // --- The package ------------------------------------------------------------------------------------------

  private receive(reply: WorkerReply): void {
    if (!reply) this.endPackage()
    else if ('manifest' in reply) this.continueWith(reply.manifest as Manifest)
    else if ('vkt' in reply) this.takePackage(reply.vkt, reply.bvh)
    else if ('bvh' in reply) this.installBvh(reply.bvh)
    else if ('error' in reply && 'args' in reply.error) this.losePackage(toldByWorker(reply.error))
    // Looked at after the content, as one reply can carry both: the model must exist before
    // `endPackage` asks for it.
    if (!reply || !('progress' in reply)) return
    // The first half is stretched for the page: 0.25 is told as 0.5 and 0.5 as 1. Between 0.5 and
    // 1 nothing is told.
    const { progress = 0 } = reply
    if (progress === 1) this.endPackage()
    else if (progress <= 0.5) callPage(() => this.order.options.onArrival?.(2 * progress))
  }

  private continueWith(manifest: Manifest): void {
    try {
      this.order.interceptManifest?.(manifest)
      this.reader?.doOperation({ ...this.request(), operation: 'LOAD_VKT_CONTD', manifest })
    } catch (thrown) {
      this.losePackage(unusable(thrown))
    }
  }

  private takePackage(vkt: Package, bvh: BvhTransfer | undefined): void {
    const model = this.open(() => toPackageData(vkt, this.order))
    if (!model) return
    if (bvh) this.installBvh(bvh)
    try {
      // The page's callbacks run in here and may release the load, hence the question before the
      // pool starts.
      this.show(model)
    } finally {
      // A fault in the page's own code must not leave the building without its geometry.
      if (!this.isReleased) this.pool?.start(vkt.geompacks)
    }
  }

  protected override equip(model: RenderModel) {
    const data = model.getData()
    const matman = this.host.matman()
    const materials = matman.convertMaterials(data)
    // When this is false, `complete` asks for the textures after the geometry, so they are asked
    // for once in either case.
    this.hasTextures = Boolean(data.nuvexMaterials && runtime.NUVEX_ROOT && runtime.OMBREL_ROOT)
    if (this.hasTextures) matman.loadTextures(data)
    return {
      has_topology: Boolean(data.topology),
      has_animations: Boolean(data.animations),
      cameras: data.cameras.length,
      lights: data.lights.length,
      materials,
    }
  }

  /** Before there is a model the load has failed; afterwards its worker can only owe the hierarchy. */
  private losePackage(failure: LoadFailure): void {
    if (!this.model) {
      this.fail(failure)
      return
    }
    // After the package is over, a crash of the reader concerns only its packs, which the pool
    // looks after.
    if (this.isPackageOver) return
    console.warn(`The model has no hierarchy of boxes from its worker: ${failure.message}`)
    this.endPackage()
  }

  private endPackage(): void {
    this.isPackageOver = true
    this.buildMissingBvh()
  }

  // --- The hierarchy of boxes -------------------------------------------------------------------------------

  private installBvh({ nodes, primitives }: BvhTransfer): void {
    // The first hierarchy stays; one that comes later, or before there is a model, is dropped.
    if (!this.model || this.hasBvh) return
    this.hasBvh = true
    this.model.setBVH(new NodeArray(nodes), primitives, this.order.options.bvhOptions)
    this.host.drawMissing()
  }

  /** Building it blocks the page, so it is done only when nobody else will and nothing else is left to do. */
  private buildMissingBvh(): void {
    // `finish` must have run for the packs and `endPackage` for the package; whichever comes
    // second gets past this line.
    if (this.isReleased || this.hasBvh || !this.isPackageOver || !this.model?.isLoadDone()) return
    const { fragments, materials } = this.model.getData()
    if (fragments.length === 0) return
    const started = performance.now()
    // Must precede the builder, which is given these same materials.
    if (materials) addTransparencyFlagsToMaterials(materials.materials)
    this.installBvh(new BVHBuilder(fragments, materials?.materials).build(buildOptionsOf(this.order.options)))
    stderr(`BVH build time: ${performance.now() - started}`)
  }

  // --- Geometry ---------------------------------------------------------------------------------------------

  private makePool(reader: ViewerWorker): PackPool {
    const { basePath, trustedUrl } = this.order
    // Asked for at each call, since the model comes after the pool. The cast holds because the
    // pool calls its owner only once `start` has given it packs.
    const model = () => this.model as RenderModel
    return new PackPool(reader, {
      settingsFor: (uri) => fetchSettings(pathToURL(basePath + uri), trustedUrl),
      missingPacks: () => model().geomPacksMissingLastFrame(),
      takeMesh: (message) => this.takeMesh(model(), message),
      onProgress: (percent) => this.host.signalProgress(percent),
      onAllRequested: () => {
        model().getData().fragments.packIds = null
      },
      onEnd: (failure) => this.complete(model(), failure),
    })
  }

  private takeMesh(model: RenderModel, { packId, meshIndex, mesh }: MeshMessage): void {
    const { mesh2frag } = model.getData().fragments
    if (!mesh2frag || !mesh) return
    const fragIds = fragmentsOf(mesh2frag, packId, meshIndex)
    // A mesh that nothing uses is logged and dropped; it does not count as damage.
    if (fragIds.length === 0) {
      stderr(`Mesh ${packId}:${meshIndex} was not referenced by any fragments.`)
      return
    }
    takeMesh(mesh, fragIds, model, this.host, this.order.options.placementTransform)
    if (isDueForRepaint(model)) this.host.drawMissing()
  }

  private complete(model: RenderModel, packFailure: LoadFailure | undefined): void {
    // The building came first: these would have taken their share of the line.
    if (!this.hasTextures) this.host.matman().loadTextures(model.getData())
    // A failed pack takes precedence, and the search for holes runs only without one.
    this.failure = packFailure ?? (hasHoles(model) ? holes() : undefined)
    // Comes before `buildMissingBvh`, which needs the load marked as done; `tellEnd` is last, so
    // that a hierarchy built here is in place when the page hears of the end.
    this.finish(model)
    this.buildMissingBvh()
    this.tellEnd(model)
  }
}

/** Whether a part of the package is still without its mesh. */
function hasHoles(model: RenderModel): boolean {
  const frags = model.getFragmentList()
  for (let fragId = 0; fragId < frags.fragments.length; fragId++) {
    // Written as a negation so that an undefined id counts as a hole too; `<= 0` would let it
    // pass.
    if (!(frags.getGeometryId(fragId) > 0)) return true
  }
  return false
}
