import { deployment } from '../foundation/deployment'
import { fillIn, translate, whenLanguageChanges } from '../foundation/i18n'
import { runtime } from '../foundation/runtime'
import { type ErrorCode, getErrorCode } from '../shared/errorCodes'
import { ERROR_TEXTS, FORMATS_HELP, WEBGL_HELP } from './errorTexts'
import { type ErrorArguments, parseErrorString, type ShownError } from './parseErrorString'
import { plainErrorView } from './plainErrorView'
import { upperFloors } from './upperFloors'

/** A number of the table, or the key of a text. */
export type ReportedCode = ErrorCode | string
/** A text, or a text and the values for its numbered places. */
export type ErrorMessage = string | [text: string, ...values: ErrorArguments]

export interface ReportedError {
  code?: ReportedCode
  message?: ErrorMessage
  /** "warning" changes the title. */
  type?: string
}

type Report = { container: HTMLElement } & ({ error: ReportedError } | { errors: ReportedError[] })

let lastReport: Report | undefined

const view = () => upperFloors.errorView ?? plainErrorView

/** Tells the user of errors, in the user's language. */
export const ErrorHandler = {
  getErrorCode,

  reportError(
    container: HTMLElement,
    code?: ReportedCode,
    message?: ErrorMessage,
    httpStatusCode?: number,
    httpStatusText?: string,
    type?: string,
  ): void {
    lastReport = undefined
    if (!code) return
    if (!container) {
      // That of a viewer that has ended.
      console.warn(`There is no element to show the error ${code} in.`, message ?? '')
      return
    }
    runtime.logger?.log({ category: 'error', code, message, httpStatusCode, httpStatusText }, true)
    lastReport = { container, error: { code, message, type } }
    const known = ERROR_TEXTS.get(code)
    const shown = known
      ? parseErrorString(translate(known.key, { defaultValue: known.text }), [], resolveHelp)
      : describe({ code, message, type })
    view().show(container, known?.img ?? 'img-unsupported', shown)
  },

  reportErrors(container: HTMLElement, errors?: ReportedError[]): void {
    lastReport = undefined
    if (!errors) return
    lastReport = { container, errors }
    const told = errors.filter(({ code }) => code)
    for (const { code, message } of told) runtime.logger?.log({ category: 'error', code, message }, true)
    const shown = told.map((error) => describe({ ...error, type: errors[0].type }))
    if (shown.length > 0) view().show(container, 'img-unsupported', shown)
  },

  /** Shows the last error again after a change of language. */
  localize(): void {
    if (!view().dismiss() || !lastReport) return
    const { container } = lastReport
    if ('errors' in lastReport) {
      ErrorHandler.reportErrors(container, lastReport.errors)
      return
    }
    const { code, message, type } = lastReport.error
    ErrorHandler.reportError(container, code, message, undefined, undefined, type)
  },

  /** A viewer that ends leaves no trace of its page. */
  forget(container: HTMLElement): void {
    if (lastReport?.container === container) lastReport = undefined
  },
}

whenLanguageChanges(ErrorHandler.localize)

/** An error of the caller's own: its code is the key of a text, its message stands in for a missing one. */
function describe({ code, message = '', type }: ReportedError): ShownError {
  const [text, ...values] = typeof message === 'string' ? [message] : message
  const own = translate(String(code), { defaultValue: '' })
  const shown = own ? parseErrorString(own, values) : { title: '', message: fillIn(text, values), hints: [] }
  const title = type === 'warning' ? translate('header-warning', { defaultValue: 'Warning' }) : ''
  return { ...shown, title: shown.title || title }
}

function resolveHelp(address: string): string | undefined {
  if (address === WEBGL_HELP) return runtime.WEBGL_HELP_LINK || deployment.webGLHelp
  return address === FORMATS_HELP ? deployment.formatsHelp : address
}
