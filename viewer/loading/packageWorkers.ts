import { fetchSettings } from '../foundation/pageRequests'
import type { BvhBuildOptions } from '../shared/bvh'
import { copyMessage } from '../shared/copyMessage'
import { isMobileDevice } from '../shared/device'
import { FIRST_PACKS } from '../shared/packWorkers'
import type { LoadPackageRequest } from '../shared/protocol'
import type { LoadOptions } from './LoadOptions'
import { pathToURL } from './pathToURL'
import { startWorker, type ViewerWorker } from './workerFactory'

/** Who reads the package that was asked for ahead, and how it was asked for. */
let ahead: { reader: ViewerWorker; request: string } | undefined

/**
 * Begins to read the package that will be loaded next, before there is a viewer: a phone takes a while to start one.
 * Whoever keeps the page busy afterwards waits for the answer first: then the worker is on its own. Nothing is lost
 * when something else is loaded. Drawings can't be read ahead.
 */
export async function readAhead(path: string): Promise<void> {
  endAhead()
  if (!path.toLowerCase().endsWith('.vkt')) return
  const request = packageRequest(path, {})
  const reader = startReader(request)
  ahead = { reader, request: JSON.stringify(request) }
  await reader.atWork
}

/** A worker that is already reading. Whoever loads something else than what was asked for ahead begins anew. */
export function readerFor(request: LoadPackageRequest): ViewerWorker {
  if (ahead?.request === JSON.stringify(request)) {
    const { reader } = ahead
    ahead = undefined
    return reader
  }
  endAhead()
  return startReader(request)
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
    firstPacks: FIRST_PACKS,
  })
}

function startReader(request: LoadPackageRequest): ViewerWorker {
  const reader = startWorker()
  reader.doOperation(request)
  return reader
}

function endAhead(): void {
  ahead?.reader.terminate()
  ahead = undefined
}
