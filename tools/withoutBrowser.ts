import type { Plugin } from 'vite'

/** Why a test was skipped: this makes the whole run fail. */
export const NO_BROWSER = 'there is no Chromium'

/** Takes the place of every test file: it only says that it was not run. */
export function withoutBrowser(): Plugin {
  return {
    name: 'without-browser',
    enforce: 'pre',
    load: (id) =>
      id.endsWith('.test.ts')
        ? `import { test } from 'vitest'
           test('everything', ({ skip }) => skip('${NO_BROWSER}'))`
        : undefined,
  }
}
