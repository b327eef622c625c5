/** The numbers that error callbacks and worker replies carry. */
export const ErrorCodes = {
  UNKNOWN_FAILURE: 1,
  /** Corrupted or malformed data. */
  BAD_DATA: 2,
  /** The request ended without an HTTP status. */
  NETWORK_FAILURE: 3,
  NETWORK_ACCESS_DENIED: 4,
  NETWORK_FILE_NOT_FOUND: 5,
  NETWORK_SERVER_ERROR: 6,
  NETWORK_UNHANDLED_RESPONSE_CODE: 7,
  BROWSER_WEBGL_NOT_SUPPORTED: 8,
  BAD_DATA_NO_VIEWABLE_CONTENT: 9,
  /** The GPU interface exists but is switched off. */
  BROWSER_WEBGL_DISABLED: 10,
  /** The collaboration server failed. */
  RTC_ERROR: 11,
} as const

export type ErrorCode = (typeof ErrorCodes)[keyof typeof ErrorCodes]

/** What an HTTP status means to the user; 0 when there was no answer. */
export function getErrorCode(status: number): ErrorCode {
  if (status === 401 || status === 403) return ErrorCodes.NETWORK_ACCESS_DENIED
  if (status === 404) return ErrorCodes.NETWORK_FILE_NOT_FOUND
  return status >= 500 ? ErrorCodes.NETWORK_SERVER_ERROR : ErrorCodes.NETWORK_UNHANDLED_RESPONSE_CODE
}
