import { fetchFile } from './answers'
import { isBuilt, isNamedByContent, NAME, partsOf, textOf } from './build'

/** The browser keeps what other pages of this address have stored under other names. */
const PREFIX = 'app '
const OWN = PREFIX + NAME

/** Lies beside a kept page that may be given without asking the server. */
const passOf = (page: string) => `${page}?pass`

/** Names the scripts of pages that didn't start. They get another chance the next day: perhaps the phone was at fault. */
const failedOf = (page: string) => `${page}?failed=${new Date().toDateString()}`

const openOwn = () => caches.open(OWN)

/** Those of the files that are still to come. One look tells of all: a short visit would end before the last of many. */
export async function missing(paths: string[]): Promise<string[]> {
  const kept = new Set((await (await openOwn()).keys()).map(({ url }) => url))
  return paths.filter((path) => !kept.has(location.origin + path))
}

/** Nothing but what was built is kept: no error page, no login page of a network, no file of another build. */
export async function keep(path: string): Promise<void> {
  const cache = await openOwn()
  if (await cache.match(path)) return
  // Most builds have the viewer of the one before. A damaged file can't be copied.
  const former = await find(path)
  const copying = former && cache.put(path, former).then(() => true)
  if (await copying?.catch(() => false)) return
  await renew(path)
  if (path.endsWith('.html')) await givePass(path)
}

export async function renew(path: string): Promise<void> {
  const { content, headers } = await fetchFile(path, { cache: 'no-cache', priority: 'low' })
  if (!(await isBuilt(path, content))) throw new Error(`The server has another ${path}`)
  // A copy, because browsers open no page that remembers a redirection, and keep none that varies with everything.
  const copy = new Response(content, { headers })
  copy.headers.delete('vary')
  await (await openOwn()).put(path, copy)
}

/** What the phone can't hold comes from the server. */
export function forgiveFullPhone(failure: Error): void {
  if (failure.name !== 'QuotaExceededError') throw failure
}

/** A page may be of another build than this worker. */
export async function find(path: string): Promise<Response | undefined> {
  const own = await caches.match(path, { cacheName: OWN })
  return own ?? (isNamedByContent(path) ? caches.match(path) : undefined)
}

/**
 * This build's page. Where it has failed, or the phone has no room for it, that of another build stands in. None will do
 * that begins with a script that is `failing` now.
 */
export async function findPage(path: string, failing?: string): Promise<Response | undefined> {
  const [own, failed] = await Promise.all([find(path), findFailures(path)])
  const useless = failing ? [...failed, failing] : failed
  const works = async (page: Response) => {
    const text = useless.length > 0 ? await textOf(page) : ''
    return !useless.some((script) => text.includes(script))
  }
  if (own && (await works(own))) return own
  for (const cacheName of (await builds()).reverse()) {
    const page = await caches.match(path, { cacheName })
    if (!page || !(await works(page))) continue
    const parts = await Promise.all((await partsOf(page)).map(find))
    if (parts.every(Boolean)) return page
  }
}

export async function givePass(page: string): Promise<void> {
  await (await openOwn()).put(passOf(page), new Response())
}

/** Tells whether there was one. */
export async function takePass(page: string): Promise<boolean> {
  return (await openOwn()).delete(passOf(page))
}

/** Beside those from before: of two that fail, each would otherwise take the other's place, without an end. */
export async function noteFailure(page: string, script: string): Promise<void> {
  const scripts = [...(await findFailures(page)), script]
  await (await openOwn()).put(failedOf(page), new Response(JSON.stringify(scripts)))
}

export async function findFailures(page: string): Promise<string[]> {
  return (await (await caches.match(failedOf(page), { cacheName: OWN }))?.json()) ?? []
}

export async function forgetFailures(page: string): Promise<void> {
  await (await openOwn()).delete(failedOf(page))
}

/** The browser names them by their age. What comes later belongs to a build that is still on its way. */
export async function forgetFormerBuilds(): Promise<void> {
  for (const name of await builds()) {
    if (name === OWN) return
    await caches.delete(name)
  }
}

const builds = async () => (await caches.keys()).filter((name) => name.startsWith(PREFIX))
