import type { LoadErrorCallback } from './FileLoader'
import { withoutToken } from './pageAddress'

/** For a page that has given no error callback: its developer finds in the console why nothing shows. */
export function tellConsole(url: string): LoadErrorCallback {
  return (code, message, httpStatus) =>
    console.error(
      `${withoutToken(url)} could not be loaded: ${message} (error ${code}${httpStatus ? `, status ${httpStatus}` : ''})`,
    )
}
