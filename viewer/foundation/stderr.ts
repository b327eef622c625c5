import { buildFlags } from './buildFlags'

/** The viewer's trace: one console line, unless the page has switched traces off. */
export function stderr(...values: unknown[]): void {
  if (buildFlags.ENABLE_TRACE) console.log(...values)
}
