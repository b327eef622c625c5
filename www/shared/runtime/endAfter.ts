/** Milliseconds that the answer to a question may take, its body included. */
export const PATIENCE = 10_000

/**
 * Ends a request after so many milliseconds, or as soon as it is `unwanted`. The browsers of many phones are older than the
 * functions for it.
 */
export function endAfter(timeout: number, unwanted?: AbortSignal): AbortSignal {
  const end = new AbortController()
  const timer = setTimeout(
    () => end.abort(new DOMException('No reply came in time.', 'TimeoutError')),
    timeout,
  )
  unwanted?.addEventListener('abort', () => {
    clearTimeout(timer)
    end.abort(unwanted.reason)
  })
  return end.signal
}
