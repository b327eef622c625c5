/**
 * Runs what a page has given us. An error in it goes to the browser, as if we had not called, and stops nothing of ours.
 * Answers whether there was none.
 */
export function callPage(call: () => void): boolean {
  try {
    call()
    return true
  } catch (error) {
    // Older phones have no such function.
    if ('reportError' in globalThis) reportError(error)
    else setTimeout(() => Promise.reject(error))
    return false
  }
}
