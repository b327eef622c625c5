import { shallowReactive } from 'vue'
import { showToast } from '../dialogs/dialogs'
import { keepUpToDate, type Tell } from './upToDate'

/** Something that a page shows as a server has sent it. */
export interface Loaded<Value> {
  /** Once it is there, it stays until there is something newer. */
  value: Value | undefined
  state: 'loading' | 'failed' | 'there'
  load(): Promise<void>
}

/**
 * Asks now, and again whenever the answer may have changed or didn't come. `ask` answers nothing after a failure, and tells
 * why when there was no reply.
 */
export function load<Value>(ask: (tell: Tell) => Promise<Value | undefined>): Loaded<Value> {
  let rounds = 0
  const again = keepUpToDate(async (tell) => {
    rounds += 1
    const round = rounds
    let wasLeft = false
    const value = await ask((failure) => {
      wasLeft = !failure
      tell(failure)
    })
    if (wasLeft) return true
    if (round === rounds) {
      loaded.value = value ?? loaded.value
      loaded.state = loaded.value === undefined ? 'failed' : 'there'
    }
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
  return loaded
}
