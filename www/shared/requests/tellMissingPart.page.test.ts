/*
 * Puts a script into the document and lets the server's page name the same one or another, which
 * decides between the two messages.
 */
import { expect, test, vi } from 'vitest'
import { tellMissingPart } from './tellMissingPart'

test.each([
  ['still has this page', '网络连接失败', 'own'],
  ['has another build', '应用已更新', 'other'],
])('when a part of the page is missing and the server %s, the page says so', async (_, words, name) => {
  const script = document.createElement('script')
  // No browser runs one of this type.
  Object.assign(script, { type: 'text/plain', src: '/assets/own.js' })
  // Must come first, as the build is judged by `document.scripts[0]`.
  document.documentElement.prepend(script)
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response(`<script src="/assets/${name}.js">`))
  tellMissingPart()
  await expect.poll(() => document.body.textContent).toContain(words)
  script.remove()
})
