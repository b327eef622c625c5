/**
 * Lets the phone keep the app, as soon as this page has what it needs itself: from then on it opens without a network.
 * Browsers offer that at secure addresses only.
 */
export function keepOnPhone(): void {
  if (import.meta.env.DEV) return
  addEventListener('load', () => {
    // What fails now is tried again at the next start.
    navigator.serviceWorker?.register(`${import.meta.env.BASE_URL}serviceWorker.js`).catch(() => {})
  })
}
