import type { ErrorCode } from './errorCodes'
import type { ErrorArgs } from './protocol'

/** A failure with the number and the text that the host page is told. */
export class LoadFailure extends Error {
  constructor(
    readonly code: ErrorCode,
    message: string,
    readonly args: ErrorArgs = {},
  ) {
    super(message)
  }
}
