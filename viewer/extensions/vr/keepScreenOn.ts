/** The phone's screen stays on until the signal. */
export function keepScreenOn(signal: AbortSignal): void {
  const ask = async () => {
    if (document.visibilityState !== 'visible') return
    try {
      const lock = await navigator.wakeLock.request('screen')
      const release = () => void lock.release()
      if (signal.aborted) release()
      else signal.addEventListener('abort', release, { once: true })
    } catch {
      // Older phones have no such lock, and some refuse it on a low battery.
    }
  }
  // It ends whenever the page is hidden.
  document.addEventListener('visibilitychange', ask, { signal })
  void ask()
}
