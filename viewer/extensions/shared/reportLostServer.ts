import { ErrorHandler } from '../../core/ErrorHandler'
import { ErrorCodes } from '../../shared/errorCodes'

/** `error` is whatever a socket gives as the reason. */
export function reportLostServer(container: HTMLElement, error: unknown): void {
  const { message, type } = (error ?? {}) as { message?: string; type?: string }
  ErrorHandler.reportError(container, ErrorCodes.RTC_ERROR, message ?? type ?? String(error))
}
