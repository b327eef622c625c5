/**
 * Keeps the app's own files on the phone, so that it opens without a network. Records, photos and models are none of
 * its business: what it doesn't find in the build's list goes past it.
 */
declare const self: ServiceWorkerGlobalScope

/** The build puts this above the script. Files go by their address, each with its digest. */
declare const BUILD: {
  /** Differs from that of every other build. */
  name: string
  /** The page that the app begins with. */
  start: string
  /** Pages, with all that they are made of. */
  pages: Record<string, string>
  /** What a building needs besides its own files: far more than all pages together. */
  viewer: Record<string, string>
}

const digests = new Map(Object.entries({ ...BUILD.pages, ...BUILD.viewer }))

const NAMED_BY_CONTENT = '/assets/'

/** The browser keeps what other pages of this address have stored under other names. */
const PREFIX = 'app '
const OWN = PREFIX + BUILD.name

/**
 * Milliseconds that the server has for a page. The app's start, which holds no form, waits only for a server nearby: it
 * can still be replaced.
 */
const PATIENCE = { start: 50, page: 1500 }

/** Small files wait for the line more than they fill it. The user is at work meanwhile, and needs it too. */
const AT_ONCE = 3

/** Until the browser has found the new build's worker, which then waits for the pages of this build to be closed. */
let serverIsNewer = false

self.addEventListener('install', (event) => event.waitUntil(install()))

/** By now no page of the former build is open. Until then it finds all that it may still ask for. */
self.addEventListener('activate', (event) => event.waitUntil(replaceFormerBuilds()))

self.addEventListener('fetch', (event) => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  if (request.method !== 'GET' || request.headers.has('range') || origin !== location.origin) return
  if (request.mode === 'navigate') {
    if (digests.has(pathname)) event.respondWith(answerPage(event, pathname))
  } else if (digests.has(pathname) || pathname.startsWith(NAMED_BY_CONTENT)) {
    event.respondWith(answerFile(request, pathname))
  }
})

/** What breaks off goes on at the next start. */
async function install(): Promise<void> {
  const paths = Object.keys(BUILD.pages).values()
  const keepInTurn = async () => {
    for (const path of paths) await keep(path)
  }
  await Promise.all(Array.from({ length: AT_ONCE }, keepInTurn))
  for (const path of Object.keys(BUILD.viewer)) {
    await keep(path).catch((failure) => {
      // A phone without room for the viewer still has the pages.
      if (failure.name !== 'QuotaExceededError') throw failure
    })
  }
}

async function replaceFormerBuilds(): Promise<void> {
  const former = (await caches.keys()).filter((name) => name.startsWith(PREFIX) && name !== OWN)
  await Promise.all(former.map((name) => caches.delete(name)))
  await self.clients.claim()
}

/** Nothing but what was built is kept: no error page, no login page of a network, no file of another build. */
async function keep(path: string): Promise<void> {
  const cache = await caches.open(OWN)
  if (await cache.match(path)) return
  // Most builds have the viewer of the one before. The names of these files change with their content.
  const former = path.startsWith(NAMED_BY_CONTENT) && (await caches.match(path))
  if (former) return cache.put(path, former)
  const { body, headers } = await fetch(path, {
    cache: 'no-cache',
    integrity: digests.get(path),
    priority: 'low',
  })
  // A copy, because browsers open no page that remembers a redirection.
  await cache.put(path, new Response(body, { headers }))
}

/**
 * The server comes first: it may have a newer build, or be another one by now. The page on the phone stands in when no
 * page comes in time, whatever the query asks for.
 */
async function answerPage(event: FetchEvent, path: string): Promise<Response> {
  const { installing, waiting } = self.registration
  const isStart = path === BUILD.start && !(serverIsNewer || installing || waiting)
  const answer = fetch(event.request)
  const inTime = await Promise.race([
    answer.catch(() => undefined),
    new Promise<undefined>((resolve) => setTimeout(resolve, isStart ? PATIENCE.start : PATIENCE.page)),
  ])
  if (inTime && isPage(inTime)) return inTime
  const kept = await caches.match(path)
  if (isStart && kept) {
    // Without a line the page on the phone is the right one.
    event.waitUntil(compare(kept.clone(), answer, event.resultingClientId).catch(() => {}))
  }
  return kept ?? answer
}

/** The browser itself follows a server that has moved. */
const isPage = ({ ok, type }: Response) => ok || type === 'opaqueredirect'

/**
 * Tells the start page when the server turns out to have another one. By then the browser has what that one is made of,
 * so nobody looks at an empty page meanwhile.
 */
async function compare(kept: Response, answer: Promise<Response>, pageId: string): Promise<void> {
  const page = await answer
  if (!isPage(page)) return
  const text = await page.text()
  if (text === (await kept.text())) return
  const parts = [...text.matchAll(new RegExp(`"(${NAMED_BY_CONTENT}[^"]+)"`, 'g'))].map(([, path]) => path)
  await Promise.all(parts.map(async (path) => (await fetch(path)).blob()))
  serverIsNewer = true
  const client = await self.clients.get(pageId)
  client?.postMessage('The server has a newer build')
}

/** A page that the server has sent since may be newer than this worker, so files of all builds are looked through. */
async function answerFile(request: Request, path: string): Promise<Response> {
  const kept = await caches.match(path)
  if (kept) return kept
  // The line broke off while the viewer came, or the browser has thrown something away.
  if (digests.has(path)) await keep(path).catch(() => {})
  return (await caches.match(path)) ?? fetch(request)
}
