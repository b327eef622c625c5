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

/** What an error reply tells of something that was thrown. */
export function describeThrown(thrown: unknown): ErrorArgs {
  return { exception: String(thrown), stack: thrown instanceof Error ? thrown.stack : undefined }
}
