import '../../viewer/shared/olderBrowsers'

/**
 * Keeps the app's own files on the phone, so that it opens at once, and without a network. Records, photos and models
 * are none of its business: what it doesn't find in the build's list goes past it.
 *
 * A page on the phone is given once, and again only after it has said that it works. Until then the server is asked
 * first. So whatever is lost, full, broken or ended too early leads to the server, and never into a page that doesn't
 * start.
 */
import { isNamedByContent, isOfBuild, PAGES, pathOf, VIEWER } from './build'
import { find, forgiveFullPhone, keep, missing } from './kept'
import { answerPage, replace, welcome } from './pages'
import { inTurn, pause } from './waiting'

declare const self: ServiceWorkerGlobalScope

/** Milliseconds. */
const PATIENCE = {
  /** For the phone's own storage, which falls silent in some browsers. */
  storage: 6000,
  /** For the viewer. After that the app counts as kept without it. */
  viewer: 60_000,
}

self.addEventListener('install', (event) => event.waitUntil(install()))

self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()))

self.addEventListener('fetch', (event) => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  if (request.method !== 'GET' || request.headers.has('range') || origin !== location.origin) return
  const isPage = request.mode === 'navigate'
  if (!isOfBuild(pathname) && (isPage || !isNamedByContent(pathname))) return
  const answer = isPage ? answerPage(event, pathname) : find(pathname)
  const inTime = Promise.race([answer.catch(() => undefined), pause(PATIENCE.storage)])
  event.respondWith(inTime.then((kept) => kept ?? fetch(request)))
})

/** Pages say whether they work, and with which script. Those of former builds say only that they do. */
self.addEventListener('message', (event) => {
  const { started, failed } = event.data
  const page = event.source as WindowClient
  const heard = failed ? replace(page, pathOf(failed)) : welcome(page, started && pathOf(started))
  event.waitUntil(heard.catch(() => {}))
})

/**
 * The build is there when all its pages are. It takes over at once: pages of the one before still find their own files.
 * What breaks off goes on at the next start.
 */
async function install(): Promise<void> {
  await inTurn(await missing(PAGES), (path) => keep(path).catch(forgiveFullPhone))
  const viewer = inTurn(await missing(VIEWER), (path) => keep(path).catch(() => {}))
  await Promise.race([viewer, pause(PATIENCE.viewer)])
  await self.skipWaiting()
}
