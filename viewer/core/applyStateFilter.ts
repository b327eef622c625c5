import { stderr } from '../foundation/stderr'

/** True keeps a value, false drops it, a record filters what lies below it. What is not named is dropped. */
export type StateFilter = boolean | { [key: string]: StateFilter }

type Values = { [key: string]: unknown }

/** Drops what the filter does not want, in place. */
export function applyStateFilter(state: object, filter: StateFilter): void {
  if (filter === true) return
  const values = state as Values
  for (const key of Object.keys(values)) {
    const choice: unknown = isRecord(filter) && Object.hasOwn(filter, key) ? filter[key] : undefined
    if (choice === undefined) {
      delete values[key]
      stderr(`[applyFilter] C - skipping key [${key}] from viewerState; unspecified in filter.`)
    } else if (choice === false) {
      delete values[key]
      stderr(`[applyFilter] D - skipping key [${key}] from viewerState; explicit filtering.`)
    } else if (isRecord(choice) && isRecord(values[key])) {
      applyStateFilter(values[key], choice as StateFilter)
    } else if (isRecord(choice)) {
      stderr(`[applyFilter] A - Invalid filter Object for key [${key}]`)
    } else if (choice !== true) {
      stderr(`[applyFilter] B - Invalid filter value for key [${key}]`)
    }
  }
}

function isRecord(value: unknown): value is Values {
  return typeof value === 'object' && value !== null
}
