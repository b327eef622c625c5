import { runtime } from '../foundation/runtime'
import { stderr } from '../foundation/stderr'
import type { PackageData } from '../scene/PackageData'
import { RenderModel } from '../scene/RenderModel'
import { ErrorCodes } from '../shared/errorCodes'
import { MODEL_ROOT_LOADED_EVENT } from '../shared/eventNames'
import type { LoadFailure } from '../shared/LoadFailure'
import type { LoaderHost } from './LoaderHost'
import type { LoadOrder } from './LoadOptions'
import { LoadTimer } from './LoadTimer'
import { tellPage, unusable } from './loadFailures'
import { logLoad } from './logLoad'
import { handOverAssets } from './nativeHost'
import { PropDbLoader } from './PropDbLoader'

/**
 * One load of one file, from its address to the last callback: `start`, `open`, `show`, `finish` and `tellEnd`, in this
 * order, or `fail`. It may be released at any moment, also by those whom it calls back: after each call it asks whether
 * it still counts.
 */
export abstract class ModelLoad<Order extends LoadOrder = LoadOrder> {
  readonly timer = new LoadTimer()
  isRunning = true
  protected isReleased = false
  protected model: RenderModel | undefined
  /** What is to be told when the load is complete. */
  protected failure: LoadFailure | undefined
  private propertyLoader: PropDbLoader | undefined
  private settle!: () => void
  /** Ends when the viewer has the model, or when there will be none. */
  readonly settled = new Promise<void>((resolve) => {
    this.settle = resolve
  })

  constructor(
    protected readonly host: LoaderHost,
    protected readonly order: Order,
  ) {}

  start(): void {
    this.timer.start()
    try {
      this.startWorkers()
    } catch (thrown) {
      queueMicrotask(() => this.fail(unusable(thrown)))
    }
  }

  release(): void {
    this.isReleased = true
    this.isRunning = false
    this.endWorkers()
    this.propertyLoader?.dtor()
    this.settle()
  }

  protected abstract startWorkers(): void
  /** May run twice. */
  protected abstract endWorkers(): void
  /** Gives the model what it needs before it is shown. Answers what the usage log is told of it. */
  protected abstract equip(model: RenderModel): Record<string, unknown>

  // --- The model --------------------------------------------------------------------------------------------

  /** Makes the model, still without geometry. Answers none when the load is over with that. */
  protected open(makeData: () => PackageData): RenderModel | undefined {
    try {
      const model = this.build(makeData())
      if (!this.isReleased) this.model = model
    } catch (thrown) {
      this.fail(unusable(thrown))
    }
    return this.model
  }

  private build(data: PackageData): RenderModel {
    const { host, order } = this
    this.timer.closePhase('VKT load: ')
    const model = new RenderModel(data)
    model.initialize()
    model.loader = order.loader
    this.propertyLoader = new PropDbLoader(order.options.sharedPropertyDbPath, model, host.api)
    data.propWorker = this.propertyLoader
    const facts = this.equip(model)
    stderr(`scene bounds: ${JSON.stringify(data.bbox)}`)
    runtime.logger?.log({ category: 'metadata_load_stats', urn: order.urn, ...facts })
    host.signalProgress(5, 'Hold on, getting the model...')
    return model
  }

  /** The viewer takes the model, and the page hears of it. */
  protected show(model: RenderModel): void {
    const { host, order } = this
    try {
      order.onSuccess?.(model)
      if (this.isReleased) return
      host.api.fireEvent({ type: MODEL_ROOT_LOADED_EVENT, vkt: model.getData(), model })
    } finally {
      this.settle()
    }
  }

  // --- The end ----------------------------------------------------------------------------------------------

  /** There will be no model. */
  protected fail(failure: LoadFailure): void {
    if (this.isReleased) return
    this.release()
    tellPage(this.order.onError, failure)
  }

  /** All that could come is in the model. */
  protected finish(model: RenderModel): void {
    const data = model.getData()
    data.loadDone = true
    model.visibleBoundsDirty = true
    data.fragments.mesh2frag = null
    data.fragments.entityIndexes = null
    this.timer.closePhase('Fragments load time: ')
    this.propertyLoader?.load()
    logLoad(model, this.host, this.order.urn, this.timer.total)
    handOverAssets()
    this.isRunning = false
  }

  /** The model is there in any case; the page also hears of what it lacks. */
  protected tellEnd(model: RenderModel): void {
    if (this.isReleased) return
    this.host.onLoadComplete(model)
    const { failure } = this
    if (!failure || this.isReleased) return
    const isEmpty = failure.code === ErrorCodes.BAD_DATA_NO_VIEWABLE_CONTENT
    if (!isEmpty) console.warn(`Some of the model is missing: ${failure.message}`)
    tellPage(this.order.onError, failure)
  }
}
