import { type Ref, watch } from 'vue'
import { runtime } from './runtime/runtime'

/** How to close what lies over the page, the topmost last. */
const layers: (() => void)[] = []

/** The phone's back key closes what lies over the page first, and leaves the page after that. */
export function onBackKey(leave: () => void): void {
  runtime.onBackKey(() => (layers.at(-1) ?? leave)())
}

/** Answers what to call when the layer has gone. */
export function addLayer(close: () => void): () => void {
  layers.push(close)
  return () => {
    layers.splice(layers.lastIndexOf(close), 1)
  }
}

/** For whatever shows over the page while `shown` is true. */
export function closeWithBackKey(shown: Ref<boolean>): void {
  const close = () => {
    shown.value = false
  }
  watch(shown, (isShown, _, whenGone) => isShown && whenGone(addLayer(close)), { immediate: true })
}
