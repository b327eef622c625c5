/**
 * Lets the phone keep the app, as soon as this page has what it needs itself: from then on it opens without a network.
 * Browsers offer that at secure addresses only.
 */
export function keepOnPhone(): void {
  const phone = navigator.serviceWorker
  if (import.meta.env.DEV || !phone) return
  // Browsers look for another script at the same address only after a pause, and many visits are shorter.
  const worker = `${import.meta.env.BASE_URL}serviceWorker.js?${document.body.dataset.build}`
  // What fails now is tried again at the next start.
  const keep = () => phone.register(worker).catch(() => {})
  // On iPhones a page counts as loaded before its script has begun.
  if (document.readyState === 'complete') keep()
  else addEventListener('load', keep)
  // This page came from the phone, and the server has another one. Whoever has begun to use it gets that next time.
  phone.addEventListener('message', () => {
    const [{ type }] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
    // Servers can have two builds at once, and answer with them by turns.
    if (type !== 'reload' && navigator.userActivation?.hasBeenActive === false) location.reload()
  })
}
