/**
 * Keeps the app's own files on the phone, so that it opens at once, and without a network. Records, photos and models
 * are none of its business: what it doesn't find in the build's list goes past it.
 *
 * A page on the phone is given once, and again only after it has said that it works. Until then the server is asked
 * first. So whatever is lost, full, broken or ended too early leads to the server, and never into a page that doesn't
 * start.
 */
declare const self: ServiceWorkerGlobalScope

/** The build puts this above the script. Files go by their address below the app's, each with its digest. */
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

const pathOf = (file: string) => new URL(file, location.href).pathname

const PAGES = Object.keys(BUILD.pages).map(pathOf)
const VIEWER = Object.keys(BUILD.viewer).map(pathOf)
const START = pathOf(BUILD.start)
const NAMED_BY_CONTENT = pathOf('assets/')

const digests = new Map(
  Object.entries({ ...BUILD.pages, ...BUILD.viewer }).map(([file, digest]) => [pathOf(file), digest]),
)

/** The browser keeps what other pages of this address have stored under other names. */
const PREFIX = 'app '
const OWN = PREFIX + BUILD.name

/** Lies beside a kept page that may be given without asking the server. */
const passOf = (page: string) => `${page}?pass`

/** Milliseconds. */
const PATIENCE = {
  /** For the server's page with all its parts, where the phone has one that can stand in. */
  server: 4000,
  /** For the phone's own storage, which falls silent in some browsers. */
  storage: 6000,
  /** For the viewer. After that the app counts as kept without it. */
  viewer: 60_000,
}

/** Small files wait for the line more than they fill it. The user is at work meanwhile, and needs it too. */
const AT_ONCE = 3

/** Open pages that came from the phone and have not said yet that they work. A worker that ends forgets them. */
const given = new Set<string>()

self.addEventListener('install', (event) => event.waitUntil(install()))

/** By now no page of the former build is open. Until then it finds all that it may still ask for. */
self.addEventListener('activate', (event) => event.waitUntil(replaceFormerBuilds()))

self.addEventListener('fetch', (event) => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  if (request.method !== 'GET' || request.headers.has('range') || origin !== location.origin) return
  const isPage = request.mode === 'navigate'
  if (!digests.has(pathname) && (isPage || !pathname.startsWith(NAMED_BY_CONTENT))) return
  const answer = isPage ? answerPage(event, pathname) : find(pathname)
  const inTime = Promise.race([answer.catch(() => undefined), pause(PATIENCE.storage)])
  event.respondWith(inTime.then((kept) => kept ?? fetch(request)))
})

/** Pages say that they work. */
self.addEventListener('message', (event) => event.waitUntil(welcome(event.source as Client).catch(() => {})))

/** The build is there when all its pages are. What breaks off goes on at the next start. */
async function install(): Promise<void> {
  await inTurn(PAGES, (path) => keep(path).catch(forgiveFullPhone))
  const viewer = inTurn(VIEWER, (path) => keep(path).catch(() => {}))
  await Promise.race([viewer, pause(PATIENCE.viewer)])
}

/** What the phone can't hold comes from the server. */
function forgiveFullPhone(failure: Error): void {
  if (failure.name !== 'QuotaExceededError') throw failure
}

async function inTurn(paths: string[], work: (path: string) => Promise<void>): Promise<void> {
  const rest = paths.values()
  const workOff = async () => {
    for (const path of rest) await work(path)
  }
  await Promise.all(Array.from({ length: AT_ONCE }, workOff))
}

async function replaceFormerBuilds(): Promise<void> {
  await self.clients.claim()
  const former = (await caches.keys()).filter((name) => name.startsWith(PREFIX) && name !== OWN)
  await Promise.all(former.map((name) => caches.delete(name)))
}

/** Nothing but what was built is kept: no error page, no login page of a network, no file of another build. */
async function keep(path: string): Promise<void> {
  const cache = await caches.open(OWN)
  if (await cache.match(path)) return
  // Most builds have the viewer of the one before. A damaged file can't be copied.
  const former = await find(path)
  const copying = former && cache.put(path, former).then(() => true)
  if (await copying?.catch(() => false)) return
  await renew(path)
  if (path.endsWith('.html')) await cache.put(passOf(path), new Response())
}

async function renew(path: string): Promise<void> {
  const { body, headers } = await fetch(path, {
    cache: 'no-cache',
    integrity: digests.get(path),
    priority: 'low',
  })
  // A copy, because browsers open no page that remembers a redirection, and keep none that varies with everything.
  const copy = new Response(body, { headers })
  copy.headers.delete('vary')
  await (await caches.open(OWN)).put(path, copy)
}

/** A page may be newer than this worker. Files that are named by their content are the same in all builds. */
async function find(path: string): Promise<Response | undefined> {
  const own = await caches.match(path, { cacheName: OWN })
  return own ?? (path.startsWith(NAMED_BY_CONTENT) ? caches.match(path) : undefined)
}

/** The kept page, whatever the query asks for. Without a pass the server is asked first whether it has another one. */
async function answerPage(event: FetchEvent, path: string): Promise<Response | undefined> {
  const cache = await caches.open(OWN)
  const [hadPass, kept] = await Promise.all([cache.delete(passOf(path)), cache.match(path)])
  if (!kept) return undefined
  if (!hadPass) {
    const asked = findOther(event.request.url, kept)
      // This page didn't start the last time, perhaps because a part of it is damaged.
      .then((other) => other ?? renewParts(kept))
      .catch(() => undefined)
    // What comes too late for this start helps the next one.
    event.waitUntil(asked)
    const other = await Promise.race([asked, pause(PATIENCE.server)])
    if (other) return other
  }
  given.add(event.resultingClientId)
  return kept
}

/** A page has started. When it came from the phone, it gets its pass back, unless the server has another one. */
async function welcome(page: Client): Promise<void> {
  const path = new URL(page.url).pathname
  const cache = await caches.open(OWN)
  if (given.delete(page.id)) {
    await cache.put(passOf(path), new Response()).catch(forgiveFullPhone)
    const kept = await cache.match(path)
    if (kept && (await findOther(page.url, kept))) {
      // From now on all pages come from the server, until the new build's worker has them.
      await Promise.all(PAGES.map((each) => cache.delete(passOf(each))))
      return page.postMessage('The server has another build')
    }
  }
  // The browser may have thrown something away, or the phone has room again.
  if (path === START) await inTurn([...PAGES, ...VIEWER], keep)
}

/** The page that the server has in place of the kept one, as soon as the browser has all that it starts with. */
async function findOther(address: string, kept: Response): Promise<Response | undefined> {
  const page = await fetchPage(address)
  if ((await page.clone().text()) === (await kept.clone().text())) return undefined
  const bring = (part: string) => (digests.has(part) ? keep(part).catch(forgiveFullPhone) : fetchPart(part))
  await Promise.all((await partsOf(page)).map(bring))
  return page
}

async function renewParts(page: Response): Promise<undefined> {
  await Promise.all((await partsOf(page)).map(renew))
}

async function partsOf(page: Response): Promise<string[]> {
  const text = await page.clone().text()
  return Array.from(text.matchAll(/\bassets\/[^"]+/g), ([file]) => pathOf(file))
}

/** All of a page, since a line can break off in the middle. The browser itself follows a server that has moved. */
async function fetchPage(address: string): Promise<Response> {
  const answer = await fetch(address, { cache: 'no-cache', redirect: 'manual' })
  if (answer.type === 'opaqueredirect') return answer
  if (!answer.ok) throw new Error(`The server has no page at ${address}`)
  return new Response(await answer.blob(), answer)
}

async function fetchPart(path: string): Promise<void> {
  const part = await fetch(path)
  // Some servers answer with a page where they have no file.
  const isPage = part.headers.get('content-type')?.startsWith('text/html')
  if (!part.ok || isPage) throw new Error(`The server has no ${path}`)
  await part.blob()
}

const pause = (milliseconds: number) => new Promise<undefined>((resolve) => setTimeout(resolve, milliseconds))
