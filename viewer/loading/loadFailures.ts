import type { LoadErrorCallback } from '../foundation/FileLoader'
import { ErrorCodes } from '../shared/errorCodes'
import { LoadFailure } from '../shared/LoadFailure'
import type { WorkerErrorMessage } from '../shared/protocol'

/**
 * What a load can fail by, and how the page hears of it. Without a model the load ends there and then (`ModelLoad.fail`).
 * Later the model stays with what has arrived, and the page is told when the load is complete (`ModelLoad.tellEnd`).
 */

export function toldByWorker({ code, msg, args }: WorkerErrorMessage['error']): LoadFailure {
  return new LoadFailure(code, msg, args)
}

export function brokenWorker(message: string): LoadFailure {
  return new LoadFailure(ErrorCodes.NETWORK_FAILURE, message || 'A worker could not be started')
}

/** Whatever the page throws at what it was given, the data are to blame. */
export function unusable(thrown: unknown): LoadFailure {
  return new LoadFailure(ErrorCodes.BAD_DATA, String(thrown))
}

export function tellPage(onError: LoadErrorCallback | undefined, { code, message, args }: LoadFailure): void {
  onError?.(code, message, args.httpStatus, args.httpStatusText)
}
