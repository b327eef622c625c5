/*
 * Runs `kept` and the worker's install step against the browser's real cache storage, with a
 * made-up `BUILD` named "third". That global must stand before `./build` is imported, because the
 * module reads it while loading; hence the imports with `await`.
 */
import { expect, test, vi } from 'vitest'

const FILES = ['slip.html', 'assets/third.js']
const digests = Object.fromEntries(FILES.map((file) => [file, '']))
vi.stubGlobal('BUILD', { name: 'third', start: '', pages: digests, viewer: {} })
const { pathOf } = await import('./build')
const { findPage, noteFailure } = await import('./kept')

test('of two builds that fail in a row, neither takes the place of the other', async () => {
  const page = pathOf('slip.html')
  const scriptOf = (build: string) => pathOf(`assets/${build}.js`)
  for (const build of ['first', 'second', 'third']) {
    const cache = await caches.open(`app ${build}`)
    await cache.put(page, new Response(`<script src="${scriptOf(build)}">`))
    await cache.put(scriptOf(build), new Response())
  }
  // Findings add up: "third" and then "second" are noted, so `findPage` passes over both and
  // reaches "first".
  for (const build of ['third', 'second']) await noteFailure(page, scriptOf(build))
  expect(await (await findPage(page))?.text()).toContain(scriptOf('first'))
})

test('a visit of a second loses no time with files that the phone has already', async () => {
  const cache = await caches.open('app third')
  for (const file of FILES) await cache.put(pathOf(file), new Response())
  const heard = vi.spyOn(self, 'addEventListener').mockImplementation(() => {})
  await import('./keepApp')
  const [, install] = heard.mock.calls.find(([name]) => name === 'install') ?? []
  heard.mockRestore()
  vi.stubGlobal('skipWaiting', () => {})
  const look = vi.spyOn(Cache.prototype, 'match')
  // `waitUntil` is the promise's own `resolve`, so this waits until the whole install is done.
  // `missing` lists the cache's keys once; `keep` would call `match` for each file.
  await new Promise((waitUntil) => (install as (event: object) => void)({ waitUntil }))
  expect(look).not.toHaveBeenCalled()
})
