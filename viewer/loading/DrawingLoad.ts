import { fetchSettings, recordAsset } from '../foundation/pageRequests'
import { stderr } from '../foundation/stderr'
import { Matrix4 } from '../foundation/three'
import { type DrawingData, drawingOf } from '../scene/DrawingData'
import { meshToGeometry } from '../scene/meshToGeometry'
import type { RenderModel } from '../scene/RenderModel'
import { copyMessage } from '../shared/copyMessage'
import type { DrawingMesh, Q2D } from '../shared/drawing'
import { ErrorCodes } from '../shared/errorCodes'
import { LoadFailure } from '../shared/LoadFailure'
import type {
  DrawingPortion,
  ParseFrameRequest,
  Q2DResultMessage,
  Q2DStreamMessage,
  WorkerReply,
} from '../shared/protocol'
import { brokenWorker, toldByWorker } from './loadFailures'
import { ModelLoad } from './ModelLoad'
import { isDueForRepaint } from './meshIntake'
import { pathToURL } from './pathToURL'
import { placedBox, toDrawingData } from './toDrawingData'
import { createWorkerWithIntercept, type ViewerWorker } from './workerFactory'

/** Made where they happen, with the way there in their stack. */
const damage = () => new LoadFailure(ErrorCodes.BAD_DATA, 'Drawing is damaged or incomplete')
const emptiness = () => new LoadFailure(ErrorCodes.BAD_DATA_NO_VIEWABLE_CONTENT, 'Nothing is drawn in it')
const nonsense = () => new LoadFailure(ErrorCodes.UNKNOWN_FAILURE, 'Q2D download failed.')
const PAPER = -1
/** Also renews the picture after so many meshes. */
const MESHES_PER_REPAINT = 20

/**
 * Loads a drawing. One worker downloads it and cuts it into frames, another one reads them, and the page hands them over
 * and shows the meshes that come back. Once there is a model, a failure ends the load with what has arrived.
 */
export class DrawingLoad extends ModelLoad {
  private streamer: ViewerWorker | undefined
  private parser: ViewerWorker | undefined
  /** What the reader is told with each request. */
  private settings!: Pick<ParseFrameRequest, 'url' | 'q2dLoadOptions'>

  protected override startWorkers(): void {
    const { path, trustedUrl, options } = this.order
    const { modelSpace, bgColor } = options
    const url = pathToURL(path)
    // Throws at once when the page's options hold something that can't go to a worker.
    this.settings = copyMessage({ url, q2dLoadOptions: { modelSpace, bgColor } })
    this.parser = createWorkerWithIntercept(
      (reply) => this.receiveParsed(reply),
      (message) => this.endParsing(brokenWorker(message)),
    )
    this.streamer = createWorkerWithIntercept(
      (reply) => this.receiveStreamed(reply),
      (message) => this.endDownload(brokenWorker(message)),
    )
    this.streamer.doOperation({ operation: 'STREAM_Q2D', ...fetchSettings(url, trustedUrl) })
  }

  protected override endWorkers(): void {
    this.streamer?.terminate()
    this.parser?.terminate()
  }

  // --- From the download to the reader ----------------------------------------------------------------------

  private receiveStreamed(reply: WorkerReply): void {
    if (reply && 'error' in reply && 'args' in reply.error) this.endDownload(toldByWorker(reply.error))
    else if (!reply || !('type' in reply)) this.endDownload(nonsense())
    else if (reply.type === 'Q2DAssetURL') for (const url of reply.urls) recordAsset([url, {}, null])
    else if (reply.type === 'Q2DSTREAM') this.passOn(reply)
    else {
      const { buffer, metadata, manifest } = reply
      this.streamer?.terminate()
      const request = { ...this.settings, data: buffer, metadata, manifest }
      this.parser?.doOperation({ operation: 'PARSE_Q2D', ...request }, [buffer.buffer])
    }
  }

  private passOn({ frames, finalFrame, damaged, progress, metadata, manifest }: Q2DStreamMessage): void {
    if (damaged) this.failure ??= damage()
    if (finalFrame) this.streamer?.terminate()
    this.parseFrame({ data: frames, metadata, manifest, finalFrame })
    if (progress) this.host.signalProgress(100 * progress)
  }

  private parseFrame(frame: Pick<ParseFrameRequest, 'data' | 'metadata' | 'manifest' | 'finalFrame'>): void {
    const request = { operation: 'PARSE_Q2D_FRAME', ...this.settings, ...frame } as const
    this.parser?.doOperation(request, frame.data ? [frame.data.buffer] : [])
  }

  // --- From the reader to the model -------------------------------------------------------------------------

  private receiveParsed(reply: WorkerReply): void {
    if (reply && 'error' in reply && 'args' in reply.error) this.endParsing(toldByWorker(reply.error))
    else if (reply && 'q2d' in reply) this.takeWhole(reply)
    else if (reply && 'q2dframe' in reply) {
      if (reply.q2dframe !== true) this.openSheet(reply.q2dframe)
      else this.takePortion(reply)
    } else if (!reply || !('progress' in reply)) this.endParsing(nonsense())
  }

  private openSheet(drawing: Q2D): void {
    const { order } = this
    const model = this.open(() => toDrawingData(drawing, order, order.options.placementTransform))
    if (model) this.show(model)
  }

  protected override equip(model: RenderModel) {
    return { layers: drawingOf(model).layerCount }
  }

  private takeWhole({ q2d, damaged }: Q2DResultMessage): void {
    const { meshes, ...drawing } = q2d
    if (damaged) this.failure ??= damage()
    stderr(`Num polylines: ${q2d.numPolylines}`)
    stderr(`Line segments: ${q2d.numLineSegs}`)
    stderr(`Circular arcs: ${q2d.numCircles}`)
    stderr(`Ellipitcal arcs:${q2d.numEllipses}`)
    stderr(`Plain triangles:${q2d.numTriangles}`)
    stderr(`Total # of op codes generated by wusk.parse: ${q2d.opCount}`)
    try {
      this.openSheet(drawing)
    } finally {
      // A fault in the page's own code must not leave the sheet empty.
      this.takeMeshes(meshes, 0)
      this.complete()
    }
  }

  private takePortion(portion: DrawingPortion): void {
    const { model, host } = this
    if (!model) return
    const data = drawingOf(model)
    data.bbox.copy(placedBox(portion.bbox, data.placement))
    const hasNewBackground = data.bgColor !== portion.bgColor
    data.bgColor = portion.bgColor
    if (portion.damaged) this.failure ??= damage()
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
    const { fragments, modelScale, placement } = drawingOf(model)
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
  private endDownload(failure: LoadFailure): void {
    if (!this.model) {
      this.fail(failure)
      return
    }
    this.failure ??= failure
    this.streamer?.terminate()
    this.parseFrame({ finalFrame: true })
  }

  /** What the reader knew is lost, but not what it has handed over. */
  private endParsing(failure: LoadFailure): void {
    if (!this.model) {
      this.fail(failure)
      return
    }
    this.failure ??= failure
    const data = drawingOf(this.model)
    data.maxObjectNumber = largestId(data)
    this.complete()
  }

  private complete(): void {
    this.endWorkers()
    const { model } = this
    if (!model || this.isReleased) return
    if (isEmpty(drawingOf(model))) this.failure ??= emptiness()
    this.finish(model)
    this.tellEnd(model)
  }
}

/** The paper belongs to no object. */
function isEmpty({ fragments }: DrawingData): boolean {
  return fragments.fragId2dbId.every((dbIds) => dbIds.every((dbId) => dbId === PAPER))
}

function largestId({ fragments }: DrawingData): number {
  return fragments.fragId2dbId.reduce((largest, dbIds) => Math.max(largest, dbIds.at(-1) ?? 0), 0)
}
