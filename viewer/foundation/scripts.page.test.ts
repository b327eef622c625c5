/*
 * Loads scripts in a browser page to check the callbacks of `loadDependency` and the digest check
 * of `startAnalytics`. The script address and digest in `deployment` are shared state: the last
 * test uses those that the test before it has left there.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { startAnalytics } from './analytics'
import { deployment } from './deployment'
import { loadDependency } from './resources'

const page = globalThis as { Qan?: unknown; define?: unknown; require?: unknown }

afterEach(() => {
  // The script sets this global itself, so unstubbing does not remove it.
  delete page.Qan
  vi.unstubAllGlobals()
})

test('a script that can’t be loaded still calls back', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const error = await new Promise((resolve) => loadDependency('Missing', 'http://127.0.0.1:1/a.js', resolve))
  expect([error instanceof Error, warn.mock.calls.length]).toEqual([true, 1])
  // `document` exists on the page already, so the callback comes without an error and `b.js` is
  // never requested.
  expect(await new Promise((resolve) => loadDependency('document', 'b.js', resolve))).toBeUndefined()
})

/**
 * Keeps what its constructor was given, so that a test can read it.
 */
const script = 'globalThis.Qan = class { constructor(...given) { this.given = given } }'

async function digestOf(text: string): Promise<string> {
  const bytes = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))
  return `sha256-${btoa(String.fromCharCode(...new Uint8Array(bytes)))}`
}

test('the analytics client runs only when it is the one that we know', async () => {
  deployment.analytics.script = `data:text/javascript,${encodeURIComponent(script)}`
  vi.spyOn(console, 'log').mockReturnValue()
  for (const digest of ['', 'md5-x', await digestOf('another script')]) {
    deployment.analytics.digest = digest
    // The undefined global shows that the script was refused before it ran, not after.
    expect([await startAnalytics(), page.Qan]).toEqual([null, undefined])
  }
  deployment.analytics.digest = await digestOf(script)
  expect(await startAnalytics()).toMatchObject({ given: [{ product: { key: 'jov-prod' } }, {}] })
})

test('a page with a module loader of its own loads the client through it', async () => {
  const required = vi.fn((_names: string[], loaded: (module: unknown) => void) => loaded(class {}))
  vi.stubGlobal('define', { amd: {} })
  vi.stubGlobal('require', required)
  expect(await startAnalytics()).toBeTruthy()
  // The page's loader is given a blob address, not the address from `deployment`.
  expect(required.mock.calls[0][0]).toEqual([expect.stringMatching(/^blob:/)])
})
