import type { ErrorCode } from '../shared/errorCodes'
import type { Model } from './Model'

/** What a loader tells the viewer engine that made it. */
export interface FileLoaderHost {
  signalProgress(percent: number, message?: string): void
  /** All geometry is in. */
  onLoadComplete(model: Model): void
}

export interface FileLoadOptions {
  /** The objects to load; all when absent. */
  ids?: number[]
  /** Address of a property database that models share. */
  sharedPropertyDbPath?: string
}

export type LoadErrorCallback = (
  code: ErrorCode,
  message: string,
  httpStatus?: number,
  httpStatusText?: string,
) => void

/** Base of the loaders: reads a kind of model file for the viewer engine that made it. */
export class FileLoader {
  constructor(readonly viewer: FileLoaderHost) {}

  /** False when the request is refused. `onSuccess` gets the model as soon as the viewer can show it. */
  loadFile(
    _url: string,
    _options: FileLoadOptions,
    _onSuccess: (model: Model) => void,
    _onError: LoadErrorCallback,
  ): boolean {
    return false
  }

  /** Ends the load and gives back what it holds. May run twice. */
  dtor(): void {}
}

export type FileLoaderClass = typeof FileLoader
