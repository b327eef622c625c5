import { computed, type Ref, ref } from 'vue'
import { leaving } from '../wayBack/pages'

/**
 * Makes an action that can't start again before it has ended; `busy` switches its button off meanwhile. Once it has
 * called for another page, it can't start again at all.
 */
export function oneAtATime<Values extends unknown[]>(
  action: (...values: Values) => Promise<unknown>,
): { busy: Readonly<Ref<boolean>>; run: (...values: Values) => Promise<void> } {
  const running = ref(false)
  const busy = computed(() => running.value || leaving.value)
  const run = async (...values: Values) => {
    if (busy.value) return
    running.value = true
    try {
      await action(...values)
    } finally {
      running.value = false
    }
  }
  return { busy, run }
}
