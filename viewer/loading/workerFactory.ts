import workerScript from 'virtual:worker-script'
import { buildFlags } from '../foundation/buildFlags'
import { recordAsset } from '../foundation/pageRequests'
import { getResourceUrl } from '../foundation/resources'
import { trusted } from '../foundation/trusted'
import { copyMessage } from '../shared/copyMessage'
import { Patience } from '../shared/Patience'
import type { WorkerReply, WorkerRequest } from '../shared/protocol'

/** Seconds that a script may take to run before the library's own copy takes over. */
const LONGEST_START = 5

/** Hears of a worker, never before the call that made it or asked to listen has returned. */
export interface WorkerOwner {
  onReply(reply: WorkerReply): void
  /** The worker can't start, or has broken down. */
  onCrash(message: string): void
}

/** A background worker as its owner sees it. After `terminate` nothing is heard of it. */
export interface ViewerWorker {
  readonly isEnded: boolean
  /**
   * Ends when the worker has begun with its first request, or never will. Until then it needs the page, and a busy one
   * holds it up.
   */
  readonly atWork: Promise<void>
  /** What the worker says before that waits for its owner. */
  listen(owner: WorkerOwner): void
  doOperation(request: WorkerRequest, moved?: Transferable[]): void
  /** May run twice. */
  terminate(): void
}

let isNoStartTold = false

/** The browser says which rule of the page was broken, and to the user all of this looks like a lost connection. */
function tellNoStart(): void {
  if (isNoStartTold) return
  isNoStartTold = true
  console.error(
    "The viewer's background worker can't start. The page's Content-Security-Policy has to allow it: worker-src 'self' blob:",
  )
}

const newWorker = (address: string) => new Worker(trusted().createScriptURL(address))

/** Address of the script's text in memory, kept for the life of the page. */
let scriptInMemory: string | undefined
/** The script's file was of no use, so nobody waits for it again. */
let isFileUseless = false

/** Calls back when workers can be made: at once, since the library carries the script. */
export function initWorkerScript(successCB?: () => void): void {
  successCB?.()
}

/** A worker whose reports of fetched files go to the asset list and never to `onReply`. */
export function createWorkerWithIntercept(
  onReply: WorkerOwner['onReply'],
  onCrash: WorkerOwner['onCrash'],
): ViewerWorker {
  const worker = startWorker()
  worker.listen({ onReply, onCrash })
  return worker
}

/** The same, for an owner who comes later. */
export function startWorker(): ViewerWorker {
  return new InterceptingWorker()
}

/**
 * Starts from the script's file, unless the page wants the copy in memory. Until the script reports that it runs,
 * requests are kept, so that the copy can still take over with all of them.
 */
class InterceptingWorker implements ViewerWorker {
  isEnded = false
  private tellWork!: () => void
  readonly atWork = new Promise<void>((resolve) => {
    this.tellWork = resolve
  })
  private worker: Worker | undefined
  private isRunning = false
  private readonly unheard: WorkerRequest[] = []
  private patience: Patience | undefined
  private owner: WorkerOwner | undefined
  private readonly untold: ((owner: WorkerOwner) => void)[] = []

  constructor() {
    if (buildFlags.ENABLE_INLINE_WORKER || isFileUseless) this.startFromMemory()
    else this.startFromFile()
  }

  listen(owner: WorkerOwner): void {
    this.owner = owner
    for (const say of this.untold.splice(0)) queueMicrotask(() => this.tell(say))
  }

  doOperation(request: WorkerRequest, moved: Transferable[] = []): void {
    if (!this.isRunning) this.unheard.push(copyMessage(request))
    this.worker?.postMessage(request, moved)
  }

  terminate(): void {
    this.isEnded = true
    this.tellWork()
    this.drop()
  }

  private startFromFile(): void {
    try {
      this.use(newWorker(getResourceUrl(buildFlags.JOV_WORKER_URL)), () => this.replaceFile())
      this.patience = new Patience(LONGEST_START, () => this.replaceFile())
    } catch {
      // A script on another server than the page.
      this.startFromMemory()
    }
  }

  private replaceFile(): void {
    isFileUseless = true
    this.drop()
    this.startFromMemory()
  }

  private startFromMemory(): void {
    try {
      scriptInMemory ??= URL.createObjectURL(new Blob([workerScript], { type: 'application/javascript' }))
      this.use(newWorker(scriptInMemory))
      this.isRunning = true
      this.unheard.length = 0
    } catch (thrown) {
      tellNoStart()
      queueMicrotask(() => this.crash(String(thrown)))
    }
  }

  private use(worker: Worker, onFailedStart?: () => void): void {
    this.worker = worker
    worker.onmessage = ({ data }: MessageEvent<WorkerReply>) => {
      if (data && 'isRunning' in data) {
        this.isRunning = true
        this.unheard.length = 0
        this.patience?.end()
        return
      }
      this.tellWork()
      if (data && 'assetRequest' in data) recordAsset(data.assetRequest)
      else this.tell((owner) => owner.onReply(data))
    }
    worker.onerror = (event) => {
      event.preventDefault()
      if (!this.isRunning && onFailedStart) {
        onFailedStart()
        return
      }
      // Faults of the script have a message.
      if (event.message === undefined) tellNoStart()
      this.crash(event.message ?? '')
    }
    for (const request of this.unheard) worker.postMessage(request)
  }

  private crash(message: string): void {
    this.tellWork()
    this.tell((owner) => owner.onCrash(message))
  }

  private tell(say: (owner: WorkerOwner) => void): void {
    if (this.isEnded) return
    if (this.owner) say(this.owner)
    else this.untold.push(say)
  }

  private drop(): void {
    this.patience?.end()
    if (!this.worker) return
    this.worker.onmessage = this.worker.onerror = null
    this.worker.terminate()
  }
}
