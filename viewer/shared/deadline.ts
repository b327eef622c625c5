/**
 * Ends a request after these seconds, its body included, so that whoever waits can go on without a server that has
 * fallen silent. Older browsers have no `AbortSignal.timeout`.
 */
export function deadline(seconds: number): AbortSignal {
  const request = new AbortController()
  setTimeout(() => request.abort(new Error('The server has fallen silent')), seconds * 1000)
  return request.signal
}
