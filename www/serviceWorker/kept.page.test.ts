import { expect, test, vi } from 'vitest'

vi.stubGlobal('BUILD', { name: 'third', start: '', pages: {}, viewer: {} })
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
  for (const build of ['third', 'second']) await noteFailure(page, scriptOf(build))
  expect(await (await findPage(page))?.text()).toContain(scriptOf('first'))
})
