import { callPage } from '../foundation/callPage'
import { fetchSettings } from '../foundation/pageRequests'
import { runtime } from '../foundation/runtime'
import { stderr } from '../foundation/stderr'
import { RenderModel } from '../scene/RenderModel'
import { addTransparencyFlagsToMaterials } from '../shared/addTransparencyFlagsToMaterials'
import { BVHBuilder } from '../shared/BVHBuilder'
import type { BvhTransfer } from '../shared/bvh'
import { type ErrorCode, ErrorCodes } from '../shared/errorCodes'
import { MODEL_ROOT_LOADED_EVENT } from '../shared/eventNames'
import { fragmentsOf } from '../shared/fragments'
import type { Manifest, Package } from '../shared/modelPackage'
import { NodeArray } from '../shared/NodeArray'
import type { LoadPackageRequest, MeshMessage, WorkerReply } from '../shared/protocol'
import type { LoaderHost } from './LoaderHost'
import type { LoadOrder } from './LoadOptions'
import { LoadTimer } from './LoadTimer'
import { logLoad } from './logLoad'
import { isDueForRepaint, takeMesh } from './meshIntake'
import { handOverAssets } from './nativeHost'
import { type PackError, PackPool } from './PackPool'
import { PropDbLoader } from './PropDbLoader'
import { buildOptionsOf, packageRequest, workersFor } from './packageWorkers'
import { pathToURL } from './pathToURL'
import { beginWithOffset } from './sharedOffset'
import { toPackageData } from './toPackageData'
import type { ViewerWorker } from './workerFactory'

const HOLES: PackError = { code: ErrorCodes.BAD_DATA, msg: 'Unable to load geometry' }

export interface PackageOrder extends LoadOrder {
  interceptManifest?: (manifest: Manifest) => void
}

/**
 * One load of one package, from its address to the last mesh. It may be released at any moment, also by those
 * whom it calls back: after each call it asks whether it still counts.
 */
export class PackageLoad {
  readonly timer = new LoadTimer()
  isRunning = true
  private settle!: () => void
  /** Ends when the viewer has the model, or when there will be none. */
  readonly settled = new Promise<void>((resolve) => {
    this.settle = resolve
  })
  private isReleased = false
  private worker: ViewerWorker | undefined
  private propertyLoader: PropDbLoader | undefined
  private pool: PackPool | undefined
  private model: RenderModel | undefined
  private hasBvh = false
  private hasTextures = false

  constructor(
    private readonly host: LoaderHost,
    private readonly order: PackageOrder,
  ) {}

  start(): void {
    const { options, given } = this.order
    beginWithOffset(this.host, options, this, () => {
      // A record that is frozen stays as it is.
      if (!given.globalOffset && options.globalOffset)
        Reflect.set(given, 'globalOffset', options.globalOffset)
      this.begin()
    })
  }

  private begin(): void {
    this.timer.start()
    try {
      const { reader, packs } = workersFor(this.request())
      this.worker = reader
      this.pool = this.makePool(packs)
      reader.listen({
        onReply: (reply) => this.receive(reply),
        onCrash: (message) =>
          this.failPackage(ErrorCodes.NETWORK_FAILURE, message || 'A worker could not be started'),
      })
    } catch (thrown) {
      queueMicrotask(() => this.failPackage(ErrorCodes.BAD_DATA, String(thrown)))
    }
  }

  release(): void {
    this.isReleased = true
    this.isRunning = false
    this.worker?.terminate()
    this.pool?.end()
    this.propertyLoader?.dtor()
    this.settle()
  }

  private request(): LoadPackageRequest {
    const { path, options, interceptManifest } = this.order
    return { ...packageRequest(path, options), interceptManifest: interceptManifest !== undefined }
  }

  // --- The package ------------------------------------------------------------------------------------------

  private receive(reply: WorkerReply): void {
    if (!reply) this.endWorker()
    else if ('manifest' in reply) this.continueWith(reply.manifest as Manifest)
    else if ('vkt' in reply) this.takePackage(reply.vkt, reply.bvh)
    else if ('bvh' in reply) this.installBvh(reply.bvh)
    else if ('error' in reply && 'args' in reply.error) {
      const { code, msg, args } = reply.error
      this.failPackage(code, msg, args.httpStatus, args.httpStatusText)
    }
    if (!reply || !('progress' in reply)) return
    const { progress = 0 } = reply
    if (progress === 1) this.endWorker()
    else if (progress <= 0.5) callPage(() => this.order.options.onArrival?.(2 * progress))
  }

  private continueWith(manifest: Manifest): void {
    try {
      this.order.interceptManifest?.(manifest)
      this.worker?.doOperation({ ...this.request(), operation: 'LOAD_VKT_CONTD', manifest })
    } catch (thrown) {
      this.failPackage(ErrorCodes.BAD_DATA, String(thrown))
    }
  }

  private takePackage(vkt: Package, bvh: BvhTransfer | undefined): void {
    const { host, order } = this
    try {
      this.model = this.buildModel(vkt)
    } catch (thrown) {
      this.failPackage(ErrorCodes.BAD_DATA, String(thrown))
      return
    }
    if (this.isReleased) return
    const { model } = this
    if (bvh) this.installBvh(bvh)
    try {
      order.onSuccess?.(model)
      if (this.isReleased) return
      host.api.fireEvent({ type: MODEL_ROOT_LOADED_EVENT, vkt: model.getData(), model })
    } finally {
      this.settle()
      // A fault in the page's own code must not leave the building without its geometry.
      if (!this.isReleased) this.pool?.start(model.getData().geompacks)
    }
  }

  private buildModel(vkt: Package): RenderModel {
    const { host, order } = this
    const data = toPackageData(vkt, order)
    this.timer.closePhase('VKT load: ')

    const model = new RenderModel(data)
    model.initialize()
    model.loader = order.loader
    this.propertyLoader = new PropDbLoader(order.options.sharedPropertyDbPath, model, host.api)
    data.propWorker = this.propertyLoader

    const materials = host.matman().convertMaterials(data)
    this.hasTextures = Boolean(data.nuvexMaterials && runtime.NUVEX_ROOT && runtime.OMBREL_ROOT)
    if (this.hasTextures) host.matman().loadTextures(data)
    stderr(`scene bounds: ${JSON.stringify(data.bbox)}`)
    runtime.logger?.log({
      category: 'metadata_load_stats',
      urn: order.urn,
      has_topology: Boolean(data.topology),
      has_animations: Boolean(data.animations),
      cameras: data.cameras.length,
      lights: data.lights.length,
      materials,
    })
    host.signalProgress(5, 'Hold on, getting the model...')
    return model
  }

  /** Before there is a model the load has failed; afterwards the package worker can only owe its hierarchy. */
  private failPackage(code: ErrorCode, message: string, httpStatus?: number, statusText?: string): void {
    if (this.isReleased) return
    if (this.model) {
      console.warn(`The model has no hierarchy of boxes from its worker: ${message}`)
      this.endWorker()
      return
    }
    this.release()
    this.order.onError?.(code, message, httpStatus, statusText)
  }

  private endWorker(): void {
    this.worker?.terminate()
    this.worker = undefined
    this.buildMissingBvh()
  }

  // --- The hierarchy of boxes -------------------------------------------------------------------------------

  private installBvh({ nodes, primitives }: BvhTransfer): void {
    if (!this.model || this.hasBvh) return
    this.hasBvh = true
    this.model.setBVH(new NodeArray(nodes), primitives, this.order.options.bvhOptions)
    this.host.drawMissing()
  }

  /** Building it blocks the page, so it is done only when nobody else will and nothing else is left to do. */
  private buildMissingBvh(): void {
    if (this.isReleased || this.hasBvh || this.worker || !this.model?.isLoadDone()) return
    const { fragments, materials } = this.model.getData()
    if (fragments.length === 0) return
    const started = performance.now()
    if (materials) addTransparencyFlagsToMaterials(materials.materials)
    this.installBvh(new BVHBuilder(fragments, materials?.materials).build(buildOptionsOf(this.order.options)))
    stderr(`BVH build time: ${performance.now() - started}`)
  }

  // --- Geometry ---------------------------------------------------------------------------------------------

  /** Its workers have nothing to do before there is a model. */
  private makePool(workers: ViewerWorker[]): PackPool {
    const { basePath, trustedUrl } = this.order
    const model = () => this.model as RenderModel
    return new PackPool(workers, {
      settingsFor: (uri) => fetchSettings(pathToURL(basePath + uri), trustedUrl),
      missingPacks: () => model().geomPacksMissingLastFrame(),
      takeMesh: (message) => this.takeMesh(model(), message),
      onProgress: (percent) => this.host.signalProgress(percent),
      onAllRequested: () => {
        model().getData().fragments.packIds = null
      },
      onEnd: (error) => this.complete(model(), error),
    })
  }

  private takeMesh(model: RenderModel, { packId, meshIndex, mesh }: MeshMessage): void {
    const { mesh2frag } = model.getData().fragments
    if (!mesh2frag || !mesh) return
    const fragIds = fragmentsOf(mesh2frag, packId, meshIndex)
    if (fragIds.length === 0) {
      stderr(`Mesh ${packId}:${meshIndex} was not referenced by any fragments.`)
      return
    }
    takeMesh(mesh, fragIds, model, this.host, this.order.options.placementTransform)
    if (isDueForRepaint(model)) this.host.drawMissing()
  }

  private complete(model: RenderModel, packError: PackError | undefined): void {
    const { host, order } = this
    const data = model.getData()
    // The building came first: these would have taken their share of the line.
    if (!this.hasTextures) host.matman().loadTextures(data)
    this.propertyLoader?.load()
    const error = packError ?? (hasHoles(model) ? HOLES : undefined)
    data.loadDone = true
    model.visibleBoundsDirty = true
    data.fragments.mesh2frag = null
    data.fragments.entityIndexes = null
    this.timer.closePhase('Fragments load time: ')
    logLoad(model, host, order.urn, this.timer.total)
    handOverAssets()
    this.isRunning = false
    this.buildMissingBvh()
    if (this.isReleased) return
    host.onLoadComplete(model)
    if (!error || this.isReleased) return
    console.warn(`Some geometry is missing: ${error.msg}`)
    order.onError?.(error.code, error.msg)
  }
}

/** Whether a part of the package is still without its mesh. */
function hasHoles(model: RenderModel): boolean {
  const frags = model.getFragmentList()
  for (let fragId = 0; fragId < frags.fragments.length; fragId++) {
    if (!(frags.getGeometryId(fragId) > 0)) return true
  }
  return false
}
