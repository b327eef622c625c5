import { type Ref, watch } from 'vue'
import { takeSecondTap } from '../taps'
import { coverPage, leaveBackwards, onCoverGone } from './pageHistory'

/** How to close what lies over the page, the topmost last. */
const layers = new Set<() => void>()

/** Answers what to call when the layer has gone. */
export function addLayer(close: () => void): () => void {
  takeSecondTap()
  layers.add(close)
  coverPage(layers.size)
  return () => layers.delete(close)
}

/**
 * Presses of the back key that a locked page takes. A browser lets a page cover itself only after a touch, so the
 * covers for an impatient user must be there before.
 */
const PATIENCE = 5

/** The back key does nothing until the answered function is called. */
export function lockPage(): () => void {
  const unlock = addLayer(() => coverPage(layers.size))
  coverPage(layers.size + PATIENCE)
  return unlock
}

/** Answers whether something lay over the page. */
export function closeTopmost(): boolean {
  const close = [...layers].at(-1)
  close?.()
  return !!close
}

// Covers stay when their layer is closed in another way, so there may be nothing to close any more.
onCoverGone(() => closeTopmost() || leaveBackwards())

/**
 * How the kit's boxes become layers: the back key is heard here and not by the kit, and what is around them has a name for
 * those who can't see that a tap beside a box closes it.
 */
export const boxOverPage = { closeOnPopstate: false, overlayProps: { 'aria-label': '关闭' } as object }

/** For whatever shows over the page while `shown` is true. */
export function closeWithBackKey(shown: Ref<boolean>): void {
  const close = () => {
    shown.value = false
  }
  watch(shown, (isShown, _, onCleanup) => isShown && onCleanup(addLayer(close)), { immediate: true })
}
