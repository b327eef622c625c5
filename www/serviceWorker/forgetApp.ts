/**
 * Takes the place of `keepApp` at an address that now serves pages from their sources, and goes. Browsers look for a
 * newer worker whenever a page is opened.
 */
declare const self: ServiceWorkerGlobalScope

self.addEventListener('install', () => self.skipWaiting())

self.addEventListener('activate', (event) => event.waitUntil(forgetApp()))

async function forgetApp(): Promise<void> {
  await self.registration.unregister()
  for (const name of await caches.keys()) await caches.delete(name)
  // An open page may have come from the phone.
  for (const page of await self.clients.matchAll({ type: 'window' })) page.navigate(page.url)
}
