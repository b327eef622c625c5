import { onScopeDispose, shallowReactive } from 'vue'

/** Something that a page shows as a server has sent it. */
export interface Loaded<Value> {
  /** Once it is there, it stays until there is something newer. */
  value: Value | undefined
  state: 'loading' | 'failed' | 'there'
  load(): Promise<void>
}

/** Asks now, and once more when somebody comes back to the page. `ask` answers nothing after a failure. */
export function load<Value>(ask: () => Promise<Value | undefined>): Loaded<Value> {
  let rounds = 0
  const loaded = shallowReactive<Loaded<Value>>({
    value: undefined,
    state: 'loading',
    async load() {
      rounds += 1
      const round = rounds
      if (loaded.value === undefined) loaded.state = 'loading'
      const value = await ask()
      if (round !== rounds) return
      loaded.value = value ?? loaded.value
      loaded.state = loaded.value === undefined ? 'failed' : 'there'
    },
  })
  loaded.load()
  whenComingBack(loaded.load)
  return loaded
}

/** For a page that the browser has kept: others may have changed something meanwhile. */
export function whenComingBack(run: () => void): void {
  const listener = ({ persisted }: PageTransitionEvent) => persisted && run()
  addEventListener('pageshow', listener)
  onScopeDispose(() => removeEventListener('pageshow', listener))
}
