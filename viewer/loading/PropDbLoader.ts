/*
 * Takes questions about one model's properties to a worker and hands the answers to the callbacks
 * given with them. Property queries and tree requests pass through `whenLoaded`, which holds them
 * until the first request, the one for the object tree, has been answered. `ask` then files the
 * callbacks under a new number in a table for the whole page, and `receive` finds them again by
 * that number. `finish` settles the state, fires the event and lets the waiting questions run. A
 * worker belongs to one loader, or to a database address that several loaders use.
 */
import type { EventDispatcher } from '../foundation/EventDispatcher'
import type { PropertyClient, PropertyFailure, Success } from '../foundation/ModelData'
import { fetchSettings } from '../foundation/pageRequests'
import { stderr } from '../foundation/stderr'
import { InstanceTree } from '../scene/InstanceTree'
import type { RenderModel } from '../scene/RenderModel'
import { ErrorCodes } from '../shared/errorCodes'
import { OBJECT_TREE_CREATED_EVENT, OBJECT_TREE_UNAVAILABLE_EVENT } from '../shared/eventNames'
import { InstanceTreeAccess } from '../shared/InstanceTreeAccess'
import type { AttributeMap, ObjectProperties, ObjectTreeResult } from '../shared/properties'
import type { PropertyRequest, WorkerReply } from '../shared/protocol'
import { pathToURL } from './pathToURL'
import { createWorkerWithIntercept, type ViewerWorker } from './workerFactory'

/**
 * The error for questions that cannot be answered: no usable worker, a crash, a released loader,
 * or a load that brought neither tree nor objects.
 */
const NOTHING_LOADED = { code: ErrorCodes.UNKNOWN_FAILURE, msg: 'Failed to load properties' }

/**
 * Spread over the members of the union, because a plain `Omit` on a union keeps only the fields
 * that all members share.
 */
type Query = PropertyRequest extends infer Request
  ? Request extends PropertyRequest
    ? Omit<Request, 'cbId'>
    : never
  : never

interface OpenQuestion {
  onSuccess?: Success<never>
  onError?: PropertyFailure
  /**
   * `asker` and `worker` let `failQuestions` pick out what belongs to one released loader or to
   * one crashed worker.
   */
  asker: PropDbLoader
  worker: ViewerWorker
}

/** By the id that comes back with the answer; for all workers of the page. */
const openQuestions = new Map<number, OpenQuestion>()
/**
 * Raised before use, so the first number is 1. One count for all workers keeps an answer from
 * meeting another worker's question.
 */
let lastId = 0

/** Workers that serve a database which several models share. They live as long as the page. */
const sharedWorkers = new Map<string, ViewerWorker>()

/**
 * The page's side of one model's property database. Questions wait until the database is loaded; from then on
 * they go to its worker, or fail.
 */
export class PropDbLoader implements PropertyClient {
  /** What a failed load left behind. */
  propertyDbError: unknown
  /**
   * Moves from idle to loading to loaded or failed. `dtor` jumps to failed from any state, and
   * nothing leads back to idle.
   */
  private state: 'idle' | 'loading' | 'loaded' | 'failed' = 'idle'
  /**
   * Each entry looks at the state again when it runs, so it also works as the way to report a
   * failure.
   */
  private waiting: (() => void)[] = []
  private worker: ViewerWorker | undefined
  private isShared = false

  constructor(
    private readonly sharedDbPath: string | undefined,
    private readonly model: RenderModel,
    private readonly eventTarget: EventDispatcher,
  ) {}

  /** May run twice. */
  load(): void {
    // This also stops a released loader from starting a worker, since `dtor` has left the state at
    // failed.
    if (this.state !== 'idle') return
    this.state = 'loading'
    const { basePath, trustedUrl, propertydb, fragments } = this.model.getData()
    // The shared database counts only for a model that lists no property files of its own.
    const sharedPath = propertydb.values.length === 0 ? this.sharedDbPath : ''
    const url = pathToURL(sharedPath || basePath)
    if (sharedPath) stderr(`Using shared property db: ${url}`)
    this.isShared = Boolean(sharedPath)
    this.worker = sharedPath ? sharedWorker(url) : startWorker()
    // Goes straight to `ask`: the state is loading now, so `whenLoaded` would queue this request
    // behind its own answer.
    this.ask(
      {
        operation: 'GET_OBJECT_TREE',
        ...fetchSettings(url, trustedUrl),
        propertydb,
        fragToDbId: fragments.fragId2dbId,
        fragBoxes: this.model.is2d() ? undefined : fragments.boxes,
      },
      (result: ObjectTreeResult) => this.processLoadResult(result),
      (error) => this.processLoadError(error),
    )
  }

  getProperties(dbId: number, onSuccess?: Success<ObjectProperties | null>, onError?: PropertyFailure): void {
    this.asyncPropertyOperation({ operation: 'GET_PROPERTIES', dbId }, onSuccess, onError)
  }

  getBulkProperties(
    dbIds: number[],
    propFilter?: string[] | null,
    onSuccess?: Success<ObjectProperties[]>,
    onError?: PropertyFailure,
  ): void {
    // The same operation as for a single object, told apart by `dbIds` in place of `dbId`.
    const request: Query = { operation: 'GET_PROPERTIES', dbIds, propFilter: propFilter ?? undefined }
    this.asyncPropertyOperation(request, onSuccess, onError)
  }

  searchProperties(
    searchText: string,
    attributeNames: string[] | undefined,
    onSuccess?: Success<number[]>,
    onError?: PropertyFailure,
  ): void {
    this.asyncPropertyOperation(
      { operation: 'SEARCH_PROPERTIES', searchText, attributeNames },
      onSuccess,
      onError,
    )
  }

  getExternalIdMapping(onSuccess?: Success<Map<string, number>>, onError?: PropertyFailure): void {
    this.asyncPropertyOperation({ operation: 'BUILD_EXTERNAL_ID_MAPPING' }, onSuccess, onError)
  }

  attributeToIdMap(onSuccess?: Success<AttributeMap>, onError?: PropertyFailure): void {
    this.asyncPropertyOperation({ operation: 'ATTRIBUTES_MAP' }, onSuccess, onError)
  }

  /** Fails without an error when there are objects but no tree. */
  getObjectTree(onSuccess?: Success<InstanceTree>, onError?: PropertyFailure): void {
    // The state is read when this runs, not when the question was put; by then the load may have
    // failed.
    this.whenLoaded(() => {
      const { instanceTree } = this.model.getData()
      if (this.state === 'loaded' && instanceTree) onSuccess?.(instanceTree)
      else if (this.state === 'loaded') onError?.()
      else onError?.(this.propertyDbError)
    })
  }

  /**
   * For a 2D model this does not start the load, so the query waits until `load` is called from
   * elsewhere.
   */
  asyncPropertyOperation<Result>(query: Query, onSuccess?: Success<Result>, onError?: PropertyFailure): void {
    this.whenLoaded(() => {
      if (this.state === 'loaded') this.ask(query, onSuccess, onError)
      else onError?.(this.propertyDbError)
    })
  }

  /** Ends the worker unless others use it. Questions that are open or come later fail. May run twice. */
  dtor(): void {
    // Set before any callback runs, so a question asked from inside one fails at once instead of
    // waiting or loading.
    this.state = 'failed'
    this.propertyDbError = NOTHING_LOADED
    // A shared worker goes on for the other models. Answers it still sends to this loader find no
    // entry in the table and are dropped.
    if (!this.isShared) this.worker?.terminate()
    // The tree request may be among these. Its error handler ends in `finish`, which does nothing
    // outside the loading state, so no event is fired.
    failQuestions(({ asker }) => asker === this)
    this.serveWaiting()
  }

  private whenLoaded(run: () => void): void {
    // Whoever asks need not wait for the building. A drawing knows its objects only when it is there.
    if (!this.model.is2d()) this.load()
    // Read after `load`, which can already have failed if the worker it got has ended.
    if (this.state === 'idle' || this.state === 'loading') this.waiting.push(run)
    else run()
  }

  /** A fault in one callback must not leave the others without their answers. */
  private serveWaiting(): void {
    // A callback is taken off the list before it runs, so one that throws is not repeated. If the
    // second of three throws, the `finally` serves the third, and then the error travels on.
    try {
      for (let run = this.waiting.shift(); run; run = this.waiting.shift()) run()
    } finally {
      if (this.waiting.length > 0) this.serveWaiting()
    }
  }

  private ask<Result>(query: Query, onSuccess?: Success<Result>, onError?: PropertyFailure): void {
    const { worker } = this
    if (!worker || worker.isEnded) {
      onError?.(NOTHING_LOADED)
      return
    }
    const cbId = ++lastId
    // Entered before the request is sent, so that the answer finds its callbacks however soon it
    // comes.
    openQuestions.set(cbId, { onSuccess: onSuccess as Success<never>, onError, asker: this, worker })
    worker.doOperation({ ...query, cbId } as PropertyRequest)
  }

  private processLoadResult(result: ObjectTreeResult): void {
    const data = this.model.getData()
    const { instanceTreeStorage, rootId, instanceBoxes, objectCount, maxTreeDepth } = result
    // Compared with `undefined`, because a root id of 0 would otherwise count as none.
    if (instanceTreeStorage && rootId !== undefined) {
      const access = new InstanceTreeAccess(instanceTreeStorage, rootId, instanceBoxes)
      data.instanceTree = new InstanceTree(access, objectCount, maxTreeDepth)
      data.fragToNodeDone = true
    } else if (objectCount > 0) {
      // Objects without a tree still count as loaded: property queries work, while `getObjectTree`
      // reports a failure.
      data.hasObjectProperties = objectCount
    }
    // A worker can answer without an error and still bring nothing. With no tree and an
    // `objectCount` of 0 the state becomes failed, and later questions get `NOTHING_LOADED`.
    const isEmpty = !data.instanceTree && !data.hasObjectProperties
    this.finish(isEmpty ? 'failed' : 'loaded', OBJECT_TREE_CREATED_EVENT, NOTHING_LOADED)
  }

  private processLoadError(error: unknown): void {
    this.finish('failed', OBJECT_TREE_UNAVAILABLE_EVENT, error ?? NOTHING_LOADED)
  }

  private finish(state: 'loaded' | 'failed', event: string, error: unknown): void {
    if (this.state !== 'loading') return
    this.state = state
    if (state === 'failed') this.propertyDbError = error
    // The state is settled before the event, so a listener can ask at once and goes ahead of those
    // that wait. A listener that throws does not keep them from being served.
    try {
      this.eventTarget.fireEvent({ type: event, vkt: this.model.getData(), model: this.model })
    } finally {
      this.serveWaiting()
    }
  }
}

function receive(reply: WorkerReply): void {
  if (!reply || !('cbId' in reply)) return
  const question = openQuestions.get(reply.cbId)
  // Removed before the callback runs, so a second reply with the same number has no effect.
  openQuestions.delete(reply.cbId)
  // Tested by the presence of the field, since `null` is a valid result for `getProperties`.
  if ('error' in reply) question?.onError?.(reply.error)
  else if ('result' in reply) question?.onSuccess?.(reply.result as never)
}

function failQuestions(isMeant: (question: OpenQuestion) => boolean): void {
  // Goes through a copy, because a callback may ask something new, and a live map would visit that
  // entry too.
  for (const [id, question] of Array.from(openQuestions)) {
    if (!isMeant(question)) continue
    openQuestions.delete(id)
    question.onError?.(NOTHING_LOADED)
  }
}

/**
 * After a crash `onCrash` comes before the questions fail. A callback that loads again then gets a
 * fresh shared worker and not the broken one.
 */
function startWorker(onCrash?: () => void): ViewerWorker {
  const worker = createWorkerWithIntercept(receive, () => {
    worker.terminate()
    onCrash?.()
    failQuestions((question) => question.worker === worker)
  })
  return worker
}

/**
 * One worker for each resolved address. A crash removes the entry, and the next loader that needs
 * the address starts another.
 */
function sharedWorker(path: string): ViewerWorker {
  const known = sharedWorkers.get(path)
  if (known) {
    stderr(`Using cached property worker for ${path}`)
    return known
  }
  const worker = startWorker(() => sharedWorkers.delete(path))
  sharedWorkers.set(path, worker)
  return worker
}
