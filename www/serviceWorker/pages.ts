import { fetchPage, fetchPart, hasChanged } from './answers'
import { isOfBuild, PAGES, partsOf, START, textOf, VIEWER } from './build'
import {
  findFailures,
  findPage,
  forgetFailures,
  forgetFormerBuilds,
  forgiveFullPhone,
  givePass,
  keep,
  missing,
  noteFailure,
  renew,
  takePass,
} from './kept'
import { inTurn, pause } from './waiting'

declare const self: ServiceWorkerGlobalScope

/** Milliseconds for the server's page with all its parts, where the phone has one that can stand in. */
const PATIENCE = 4000

/** Open pages that came from the phone and have not said yet that they work. A worker that ends forgets them. */
const given = new Set<string>()

/** The kept page, whatever the query asks for. Without a pass the server is asked first whether it has another one. */
export async function answerPage(event: FetchEvent, path: string): Promise<Response | undefined> {
  const [hadPass, kept] = await Promise.all([takePass(path), findPage(path)])
  if (!kept) return undefined
  if (!hadPass) {
    const asked = findOther(event.request.url, kept)
      // This page didn't start the last time, perhaps because a part of it is damaged.
      .then((other) => other ?? renewParts(kept))
      .catch(() => undefined)
    // What comes too late for this start helps the next one.
    event.waitUntil(asked)
    const other = await Promise.race([asked, pause(PATIENCE)])
    if (other) return other
  }
  given.add(event.resultingClientId)
  return kept
}

/** A page has started. When it came from the phone, it gets its pass back, unless the server has another one. */
export async function welcome(page: WindowClient, script: string): Promise<void> {
  const path = new URL(page.url).pathname
  if (given.delete(page.id)) {
    await givePass(path).catch(forgiveFullPhone)
    const kept = await findPage(path)
    if (kept && (await findOther(page.url, kept))) {
      // From now on all pages come from the server, until the new build's worker has them.
      await Promise.all(PAGES.map(takePass))
      return page.postMessage('The server has another build')
    }
  }
  if (path !== START) return
  // Another open page may still need files of a former build. This one has shown that it needs none.
  const open = await self.clients.matchAll({ type: 'window', includeUncontrolled: true })
  if (isOfBuild(script) && open.length === 1) await forgetFormerBuilds()
  // The browser may have thrown something away, or the phone has room again.
  await inTurn(await missing([...PAGES, ...VIEWER]), keep)
}

/** A page has failed to start. One that works takes its place, until the server has yet another. */
export async function replace(page: WindowClient, script: string): Promise<void> {
  const path = new URL(page.url).pathname
  if (!(await findPage(path, script))) return
  await noteFailure(path, script)
  await givePass(path)
  // Not in all browsers. The next start finds it, too.
  await page.navigate?.(page.url)
}

/** The page that the server has in place of the kept one, as soon as the browser has all that it starts with. */
async function findOther(address: string, kept: Response): Promise<Response | undefined> {
  const page = await fetchPage(address)
  const text = await textOf(page)
  if (text === (await textOf(kept))) return undefined
  const { pathname } = new URL(address)
  const parts = await partsOf(page)
  const failed = await findFailures(pathname)
  if (failed.some((script) => text.includes(script))) {
    const changes = await Promise.all(parts.map(hasChanged))
    if (!changes.includes(true)) return undefined
    await forgetFailures(pathname)
  }
  const bring = (part: string) => (isOfBuild(part) ? keep(part).catch(forgiveFullPhone) : fetchPart(part))
  await Promise.all(parts.map(bring))
  return page
}

async function renewParts(page: Response): Promise<undefined> {
  await Promise.all((await partsOf(page)).map(renew))
}
