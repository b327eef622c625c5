import workerScript from 'virtual:worker-script'
import { buildFlags } from '../foundation/buildFlags'
import { recordAsset } from '../foundation/pageRequests'
import { getResourceUrl } from '../foundation/resources'
import type { WorkerReply, WorkerRequest } from '../shared/protocol'

/** A background worker as its owner sees it. After `terminate` nothing is heard of it. */
export interface ViewerWorker {
  readonly isEnded: boolean
  doOperation(request: WorkerRequest, moved?: Transferable[]): void
  /** May run twice. */
  terminate(): void
}

/** Address of the script's text in memory, kept for the life of the page. */
let scriptInMemory: string | undefined

/** Calls back when workers can be made: at once, since the library carries the script. */
export function initWorkerScript(successCB?: () => void): void {
  successCB?.()
}

/** Starts the script from its file, or from memory when the page wants that or the file can't be used. */
function createWorker(): Worker {
  if (buildFlags.ENABLE_INLINE_WORKER) return workerFromMemory()
  try {
    return new Worker(getResourceUrl(buildFlags.JOV_WORKER_URL))
  } catch {
    // A script on another server than the page.
    return workerFromMemory()
  }
}

/**
 * A worker whose reports of fetched files go to the asset list and never to `onReply`. `onCrash` hears of a
 * worker that can't start or breaks down, never before this call has returned.
 */
export function createWorkerWithIntercept(
  onReply: (reply: WorkerReply) => void,
  onCrash: (message: string) => void,
): ViewerWorker {
  let worker: Worker | undefined
  let isEnded = false
  try {
    worker = createWorker()
    worker.onmessage = ({ data }: MessageEvent<WorkerReply>) => {
      if (data && 'assetRequest' in data) recordAsset(data.assetRequest)
      else onReply(data)
    }
    worker.onerror = (event) => {
      event.preventDefault()
      onCrash(event.message ?? '')
    }
  } catch (thrown) {
    queueMicrotask(() => {
      if (!isEnded) onCrash(String(thrown))
    })
  }
  return {
    get isEnded() {
      return isEnded
    },
    doOperation: (request, moved = []) => worker?.postMessage(request, moved),
    terminate() {
      isEnded = true
      if (!worker) return
      worker.onmessage = worker.onerror = null
      worker.terminate()
    },
  }
}

function workerFromMemory(): Worker {
  scriptInMemory ??= URL.createObjectURL(new Blob([workerScript], { type: 'application/javascript' }))
  return new Worker(scriptInMemory)
}
