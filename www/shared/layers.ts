import { type Ref, watch } from 'vue'

/** How to close what lies over the page, the topmost last. */
const layers = new Set<() => void>()

/** Answers what to call when the layer has gone. */
export function addLayer(close: () => void): () => void {
  layers.add(close)
  return () => layers.delete(close)
}

/** Answers whether something lay over the page. */
export function closeTopmost(): boolean {
  const close = [...layers].at(-1)
  close?.()
  return !!close
}

/** For whatever shows over the page while `shown` is true. */
export function closeWithBackKey(shown: Ref<boolean>): void {
  const close = () => {
    shown.value = false
  }
  watch(shown, (isShown, _, onCleanup) => isShown && onCleanup(addLayer(close)), { immediate: true })
}
