import { type Ref, ref } from 'vue'

/** Makes an action that can't start again before it has ended; `busy` switches its button off meanwhile. */
export function oneAtATime<Values extends unknown[]>(
  action: (...values: Values) => Promise<unknown>,
): { busy: Readonly<Ref<boolean>>; run: (...values: Values) => Promise<void> } {
  const busy = ref(false)
  const run = async (...values: Values) => {
    if (busy.value) return
    busy.value = true
    try {
      await action(...values)
    } finally {
      busy.value = false
    }
  }
  return { busy, run }
}
