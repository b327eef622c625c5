import { onMounted, onScopeDispose, type Ref } from 'vue'

/** Scroll positions are whole pixels, so a list's end can stay a part of one below the screen's edge. */
const ROUNDING = 1

/**
 * Calls back whenever the user can see the end of a list. Whoever has begun to scroll is going to read on: then it is enough
 * that the end is less than a screen away. Answers what to call when the list has changed.
 */
export function nearEnd(end: Readonly<Ref<HTMLElement | null>>, run: () => void): () => void {
  let isRead = false
  const look = () => {
    const screen = end.value?.closest('main')
    if (!end.value || !screen) return
    const below = end.value.getBoundingClientRect().top - screen.getBoundingClientRect().bottom
    if (below <= (isRead ? screen.clientHeight : ROUNDING)) run()
  }
  const readOn = () => {
    isRead = true
    look()
  }
  const left = new AbortController()
  const { signal } = left
  onMounted(() => {
    look()
    // Scrolling doesn't bubble.
    addEventListener('scroll', readOn, { signal, capture: true, passive: true })
    addEventListener('resize', look, { signal })
  })
  onScopeDispose(() => left.abort())
  return look
}
