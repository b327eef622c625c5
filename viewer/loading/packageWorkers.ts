import { fetchSettings } from '../foundation/pageRequests'
import type { BvhBuildOptions } from '../shared/bvh'
import { copyMessage } from '../shared/copyMessage'
import { isMobileDevice } from '../shared/device'
import type { LoadPackageRequest } from '../shared/protocol'
import type { LoadOptions } from './LoadOptions'
import { pathToURL } from './pathToURL'
import { startWorker, type ViewerWorker } from './workerFactory'

/** Workers that read geometry at the same time. */
export const NUM_WORKER_THREADS = isMobileDevice() ? 2 : 6

/** One that reads the package, already at work, and those that will read its geometry. */
export interface PackageWorkers {
  reader: ViewerWorker
  packs: ViewerWorker[]
}

/** Those of the package that was asked for ahead, and how it was asked for. */
let ahead: (PackageWorkers & { request: string }) | undefined

/**
 * Begins to read the package that will be loaded next, before there is a viewer: a phone takes a while to start one.
 * Whoever keeps the page busy afterwards waits for the answer first: then the worker is on its own. Nothing is lost
 * when something else is loaded. Drawings can't be read ahead.
 */
export async function readAhead(path: string): Promise<void> {
  endAhead()
  if (!path.toLowerCase().endsWith('.vkt')) return
  const request = packageRequest(path, {})
  const workers = startWorkers(request)
  ahead = { ...workers, request: JSON.stringify(request) }
  await workers.reader.atWork
}

/** Whoever loads something else than what was asked for ahead begins anew. */
export function workersFor(request: LoadPackageRequest): PackageWorkers {
  const known = ahead
  if (known?.request === JSON.stringify(request)) {
    ahead = undefined
    return known
  }
  endAhead()
  return startWorkers(request)
}

export function buildOptionsOf({ bvhOptions }: LoadOptions): BvhBuildOptions {
  return bvhOptions ?? { isWeakDevice: isMobileDevice() }
}

/** Throws when the page's options hold something that can't go to a worker. */
export function packageRequest(path: string, options: LoadOptions): LoadPackageRequest {
  const { ids, globalOffset, placementTransform } = options
  return copyMessage({
    operation: 'LOAD_VKT',
    ...fetchSettings(pathToURL(path), options.trustedUrl),
    objectIds: ids,
    globalOffset,
    placementTransform: placementTransform && { elements: placementTransform.elements },
    bvhOptions: buildOptionsOf(options),
    interceptManifest: false,
  })
}

function startWorkers(request: LoadPackageRequest): PackageWorkers {
  const reader = startWorker()
  reader.doOperation(request)
  // They have time: nothing may hold up the one that asks for the package.
  return { reader, packs: Array.from({ length: NUM_WORKER_THREADS }, () => startWorker(reader.atWork)) }
}

function endAhead(): void {
  for (const worker of ahead ? [ahead.reader, ...ahead.packs] : []) worker.terminate()
  ahead = undefined
}
