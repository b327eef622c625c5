import { shallowReactive } from 'vue'
import { showToast } from '../dialogs/dialogs'
import { type Ask, keepUpToDate, type Question, whenComingBack } from './upToDate'

/** Something that a page shows as a server has sent it. */
export interface Loaded<Value> {
  /** Once it is there, it stays until there is something newer. */
  value: Value | undefined
  state: 'loading' | 'failed' | 'there'
  load(): Promise<void>
}

/** Asks now, and again whenever the answer may have changed or didn't come. */
export function load<Value>(ask: Question<Value>): Loaded<Value> {
  const again: Ask = keepUpToDate(ask, (value) => {
    loaded.value = value ?? loaded.value
    loaded.state = loaded.value === undefined ? 'failed' : 'there'
    return value !== undefined || loaded.value === undefined
  })
  const loaded = shallowReactive<Loaded<Value>>({
    value: undefined,
    state: 'loading',
    load() {
      if (loaded.value === undefined) loaded.state = 'loading'
      return again(showToast)
    },
  })
  loaded.load()
  whenComingBack(again)
  return loaded
}
