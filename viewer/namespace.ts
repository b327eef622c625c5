import * as viewer from './index'

declare global {
  /** The tree of names that classic host pages use. */
  var Kelvoran: Record<string, unknown>
}

globalThis.Kelvoran = { Viewing: { ...viewer } }
