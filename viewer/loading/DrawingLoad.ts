import { fetchSettings, recordAsset } from '../foundation/pageRequests'
import { runtime } from '../foundation/runtime'
import { stderr } from '../foundation/stderr'
import { Matrix4 } from '../foundation/three'
import type { DrawingData } from '../scene/DrawingData'
import { meshToGeometry } from '../scene/meshToGeometry'
import { RenderModel } from '../scene/RenderModel'
import type { DrawingMesh, Q2D } from '../shared/drawing'
import { type ErrorCode, ErrorCodes } from '../shared/errorCodes'
import { MODEL_ROOT_LOADED_EVENT } from '../shared/eventNames'
import type {
  DrawingPortion,
  ParseFrameRequest,
  Q2DResultMessage,
  Q2DStreamMessage,
  WorkerErrorMessage,
  WorkerReply,
} from '../shared/protocol'
import type { LoaderHost } from './LoaderHost'
import type { LoadOrder } from './LoadOptions'
import { LoadTimer } from './LoadTimer'
import { logLoad } from './logLoad'
import { isDueForRepaint } from './meshIntake'
import { handOverAssets } from './nativeHost'
import { PropDbLoader } from './PropDbLoader'
import { pathToURL } from './pathToURL'
import { placedBox, toDrawingData } from './toDrawingData'
import { createWorkerWithIntercept, initWorkerScript, type ViewerWorker } from './workerFactory'

interface Failure {
  code: ErrorCode
  message: string
  httpStatus?: number
  statusText?: string
}

const DAMAGED: Failure = { code: ErrorCodes.BAD_DATA, message: 'Drawing is damaged or incomplete' }
const EMPTY: Failure = { code: ErrorCodes.BAD_DATA_NO_VIEWABLE_CONTENT, message: 'Nothing is drawn in it' }
const NONSENSE: Failure = { code: ErrorCodes.UNKNOWN_FAILURE, message: 'Q2D download failed.' }
const PAPER = -1
/** Also renews the picture after so many meshes. */
const MESHES_PER_REPAINT = 20

/**
 * One load of one drawing. One worker downloads it and cuts it into frames, another one reads them, and the page
 * hands them over and shows the meshes that come back. Once there is a model, a failure ends the load with what has
 * arrived. The load may be released at any moment, also by those whom it calls back.
 */
export class DrawingLoad {
  readonly timer = new LoadTimer()
  isRunning = true
  private isReleased = false
  private streamer: ViewerWorker | undefined
  private parser: ViewerWorker | undefined
  private propertyLoader: PropDbLoader | undefined
  private model: RenderModel | undefined
  /** What is to be told when the load is complete. */
  private failure: Failure | undefined

  constructor(
    private readonly host: LoaderHost,
    private readonly order: LoadOrder,
  ) {}

  start(): void {
    initWorkerScript(() => {
      this.timer.start()
      try {
        this.parser = createWorkerWithIntercept(
          (reply) => this.receiveParsed(reply),
          (message) => this.endParsing(crash(message)),
        )
        this.streamer = createWorkerWithIntercept(
          (reply) => this.receiveStreamed(reply),
          (message) => this.endDownload(crash(message)),
        )
        const { path, trustedUrl } = this.order
        this.streamer.doOperation({ operation: 'STREAM_Q2D', ...fetchSettings(pathToURL(path), trustedUrl) })
      } catch (thrown) {
        queueMicrotask(() => this.fail(crash(String(thrown))))
      }
    })
  }

  release(): void {
    this.isReleased = true
    this.isRunning = false
    this.streamer?.terminate()
    this.parser?.terminate()
    this.propertyLoader?.dtor()
  }

  // --- From the download to the reader ----------------------------------------------------------------------

  private receiveStreamed(reply: WorkerReply): void {
    if (reply && 'error' in reply) this.endDownload(failureOf(reply as WorkerErrorMessage))
    else if (!reply || !('type' in reply)) this.endDownload(NONSENSE)
    else if (reply.type === 'Q2DAssetURL') for (const url of reply.urls) recordAsset([url, {}, null])
    else if (reply.type === 'Q2DSTREAM') this.passOn(reply)
    else {
      const { buffer, metadata, manifest } = reply
      this.streamer?.terminate()
      const request = { ...this.drawingSettings(), data: buffer, metadata, manifest }
      this.parser?.doOperation({ operation: 'PARSE_Q2D', ...request }, [buffer.buffer])
    }
  }

  private passOn({ frames, finalFrame, damaged, progress, metadata, manifest }: Q2DStreamMessage): void {
    if (damaged) this.failure ??= DAMAGED
    if (finalFrame) this.streamer?.terminate()
    this.parseFrame({ data: frames, metadata, manifest, finalFrame })
    if (progress) this.host.signalProgress(100 * progress)
  }

  private parseFrame(frame: Pick<ParseFrameRequest, 'data' | 'metadata' | 'manifest' | 'finalFrame'>): void {
    const request = { operation: 'PARSE_Q2D_FRAME', ...this.drawingSettings(), ...frame } as const
    this.parser?.doOperation(request, frame.data ? [frame.data.buffer] : [])
  }

  private drawingSettings() {
    const { modelSpace, bgColor } = this.order.options
    return { url: pathToURL(this.order.path), q2dLoadOptions: { modelSpace, bgColor } }
  }

  // --- From the reader to the model -------------------------------------------------------------------------

  private receiveParsed(reply: WorkerReply): void {
    if (reply && 'error' in reply) this.endParsing(failureOf(reply as WorkerErrorMessage))
    else if (reply && 'q2d' in reply) this.takeWhole(reply)
    else if (reply && 'q2dframe' in reply) {
      if (reply.q2dframe !== true) this.open(reply.q2dframe)
      else this.takePortion(reply)
    } else if (!reply || !('progress' in reply)) this.endParsing(NONSENSE)
  }

  private open(drawing: Q2D): void {
    const { host, order } = this
    let model: RenderModel
    try {
      model = this.buildModel(drawing)
    } catch (thrown) {
      this.fail({ code: ErrorCodes.BAD_DATA, message: String(thrown) })
      return
    }
    if (this.isReleased) return
    this.model = model
    order.onSuccess?.(model)
    if (this.isReleased) return
    host.api.fireEvent({ type: MODEL_ROOT_LOADED_EVENT, vkt: model.getData(), model })
  }

  private buildModel(drawing: Q2D): RenderModel {
    const { host, order } = this
    const data = toDrawingData(drawing, order, order.options.placementTransform)
    this.timer.closePhase('VKT load: ')
    const model = new RenderModel(data)
    model.initialize()
    model.loader = order.loader
    this.propertyLoader = new PropDbLoader(order.options.sharedPropertyDbPath, model, host.api)
    data.propWorker = this.propertyLoader
    stderr(`scene bounds: ${JSON.stringify(data.bbox)}`)
    runtime.logger?.log({ category: 'metadata_load_stats', urn: order.urn, layers: data.layerCount })
    host.signalProgress(5, 'Hold on, getting the model...')
    return model
  }

  private takeWhole({ q2d, damaged }: Q2DResultMessage): void {
    const { meshes, ...drawing } = q2d
    if (damaged) this.failure ??= DAMAGED
    stderr(`Num polylines: ${q2d.numPolylines}`)
    stderr(`Line segments: ${q2d.numLineSegs}`)
    stderr(`Circular arcs: ${q2d.numCircles}`)
    stderr(`Ellipitcal arcs:${q2d.numEllipses}`)
    stderr(`Plain triangles:${q2d.numTriangles}`)
    stderr(`Total # of op codes generated by wusk.parse: ${q2d.opCount}`)
    try {
      this.open(drawing)
    } finally {
      // A fault in the page's own code must not leave the sheet empty.
      this.takeMeshes(meshes, 0)
      this.complete()
    }
  }

  private takePortion(portion: DrawingPortion): void {
    const { model, host } = this
    if (!model) return
    const data = model.getData() as DrawingData
    data.bbox.copy(placedBox(portion.bbox, data.placement))
    const hasNewBackground = data.bgColor !== portion.bgColor
    data.bgColor = portion.bgColor
    if (portion.damaged) this.failure ??= DAMAGED
    try {
      if (hasNewBackground && data.hidePaper) host.showBackground(data)
      this.takeMeshes(portion.meshes, portion.baseIndex)
    } finally {
      if (portion.finalFrame) {
        Object.assign(data, portion.cumulativeProps)
        this.complete()
      }
    }
  }

  private takeMeshes(meshes: DrawingMesh[], baseIndex: number): void {
    const { model, host } = this
    if (!model || this.isReleased) return
    let isDue = false
    for (const [i, mesh] of meshes.entries()) {
      this.takeMesh(model, mesh, baseIndex + i)
      isDue = isDueForRepaint(model) || (baseIndex + i + 1) % MESHES_PER_REPAINT === 0 || isDue
    }
    if (isDue) host.redraw()
  }

  /** Mesh i of the drawing becomes fragment i of the model. */
  private takeMesh(model: RenderModel, mesh: DrawingMesh, fragId: number): void {
    const { host } = this
    const { fragments, modelScale, placement } = model.getData() as DrawingData
    fragments.fragId2dbId[fragId] = mesh.dbIds
    for (const dbId of mesh.dbIds) {
      const known = fragments.dbId2fragId.get(dbId)
      if (known) known.push(fragId)
      else fragments.dbId2fragId.set(dbId, [fragId])
    }
    const geometry = meshToGeometry(mesh, true)
    model.getGeometryList().addGeometry(geometry)
    const info = host.setupDrawingMesh(model, geometry, { ...mesh.material, modelScale })
    const matrix = new Matrix4().makeTranslation(mesh.origin.x, mesh.origin.y, 0).premultiply(placement)
    model.setFragment(fragId, { ...info, matrix })
    // Only now: a fragment that was announced before keeps its flags, and this one had none.
    fragments.length = fragId + 1
    fragments.numLoaded++
  }

  // --- The end ----------------------------------------------------------------------------------------------

  /** The reader still hands over what it holds. */
  private endDownload(failure: Failure): void {
    if (!this.model) {
      this.fail(failure)
      return
    }
    this.failure ??= failure
    this.streamer?.terminate()
    this.parseFrame({ finalFrame: true })
  }

  /** What the reader knew is lost, but not what it has handed over. */
  private endParsing(failure: Failure): void {
    if (!this.model) {
      this.fail(failure)
      return
    }
    this.failure ??= failure
    const data = this.model.getData() as DrawingData
    data.maxObjectNumber = largestId(data)
    this.complete()
  }

  private fail({ code, message, httpStatus, statusText }: Failure): void {
    if (this.isReleased) return
    this.release()
    this.order.onError?.(code, message, httpStatus, statusText)
  }

  private complete(): void {
    const { host, order, model } = this
    this.streamer?.terminate()
    this.parser?.terminate()
    if (!model || this.isReleased) return
    if (isEmpty(model.getData() as DrawingData)) this.failure ??= EMPTY
    const { failure } = this
    model.getData().loadDone = true
    model.visibleBoundsDirty = true
    this.timer.closePhase('Fragments load time: ')
    this.propertyLoader?.load()
    logLoad(model, host, order.urn, this.timer.total)
    handOverAssets()
    this.isRunning = false
    host.onLoadComplete(model)
    if (!failure || this.isReleased) return
    if (failure !== EMPTY) console.warn(`Some of the drawing is missing: ${failure.message}`)
    order.onError?.(failure.code, failure.message, failure.httpStatus, failure.statusText)
  }
}

/** The paper belongs to no object. */
function isEmpty({ fragments }: DrawingData): boolean {
  return fragments.fragId2dbId.every((dbIds) => dbIds.every((dbId) => dbId === PAPER))
}

function largestId({ fragments }: DrawingData): number {
  return fragments.fragId2dbId.reduce((largest, dbIds) => Math.max(largest, dbIds.at(-1) ?? 0), 0)
}

function failureOf({ error: { code, msg, args } }: WorkerErrorMessage): Failure {
  return { code, message: msg, httpStatus: args.httpStatus, statusText: args.httpStatusText }
}

function crash(message: string): Failure {
  return { code: ErrorCodes.NETWORK_FAILURE, message: message || 'A worker could not be started' }
}
