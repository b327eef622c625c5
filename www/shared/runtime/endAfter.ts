/** Ends a request after so many milliseconds. The browsers of many phones are older than the function for it. */
export function endAfter(timeout: number): AbortSignal {
  if ('timeout' in AbortSignal) return AbortSignal.timeout(timeout)
  const end = new AbortController()
  setTimeout(() => end.abort(new DOMException('No reply came in time.', 'TimeoutError')), timeout)
  return end.signal
}
