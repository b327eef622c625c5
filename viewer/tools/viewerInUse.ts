/**
 * Several viewers of a page share one keyboard. The keys go to the one that was pointed at or focused last, and to it
 * alone.
 */
let inUse: { viewer: object; letGo(): void } | undefined

/** Nothing before any has been used: then whoever hears of a key may act on it. */
export function viewerInUse(): object | undefined {
  return inUse?.viewer
}

/** What is held for the one of before ends there. */
export function useViewer(viewer: object, letGo: () => void): void {
  if (inUse?.viewer === viewer) return
  inUse?.letGo()
  inUse = { viewer, letGo }
}

export function forgetViewer(viewer: object): void {
  if (inUse?.viewer === viewer) inUse = undefined
}
