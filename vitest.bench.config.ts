/*
 * Sets up two groups of speed figures that share the timeouts and the rule of one file at a time.
 * Those in the first group run outside a page; those in the second run in a headless Chromium,
 * with the plugins that their modules need and a server path that answers late.
 */
import vue from '@vitejs/plugin-vue'
import { playwright } from '@vitest/browser-playwright'
import type { Plugin } from 'vite'
import { defineConfig } from 'vitest/config'
import { TEST_PATIENCE } from './test/patience.ts'
import { ownStyles } from './tools/build/ownStyles.ts'
import { workerScript } from './tools/build/workerScript.ts'
import { CHROMIUM_ARGS, FAKE_CAMERA, findChromium } from './tools/chromium.mjs'

/**
 * The first group's pattern matches these files too, so it excludes them by this name and the
 * second group includes them.
 */
const IN_PAGE = '**/*.page.bench.ts'

/** Speed figures: ordinary tests that print ratios, one at a time, so that they don't disturb each other. */
export default defineConfig({
  test: {
    fileParallelism: false,
    testTimeout: TEST_PATIENCE,
    hookTimeout: TEST_PATIENCE,
    passWithNoTests: true,
    projects: [
      {
        extends: true,
        test: {
          name: 'figures',
          include: ['**/*.bench.ts'],
          exclude: ['node_modules', 'dist', IN_PAGE],
          globalSetup: 'test/journeys/serveApp.ts',
        },
      },
      {
        extends: true,
        plugins: [vue(), workerScript(), ownStyles(), phoneLine()],
        optimizeDeps: {
          include: [
            'vue',
            'vant',
            'three',
            'three/examples/jsm/loaders/DDSLoader.js',
            'pako',
            'hammerjs',
            'delaunator',
            '@kninnug/constrainautor',
            'uqr',
          ],
        },
        test: {
          name: 'figures in a page',
          include: [IN_PAGE],
          globalSetup: 'test/samples.ts',
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: {
                executablePath: findChromium(),
                args: [
                  ...CHROMIUM_ARGS,
                  ...FAKE_CAMERA,
                  '--js-flags=--expose-gc',
                  '--enable-precise-memory-info',
                ],
              },
            }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
    ],
  },
})

/** What is asked for below "/phone-line" comes as late as on a phone's line. The browser's own would spare workers. */
function phoneLine(): Plugin {
  // The slash at the end keeps out paths that merely begin alike, such as `/phone-lines`.
  const prefix = '/phone-line/'
  return {
    name: 'phone-line',
    // Added right here and not in a returned function, the step runs before Vite's own, which then
    // see the shortened address.
    configureServer({ middlewares }) {
      middlewares.use((request, _, next) => {
        if (!request.url?.startsWith(prefix)) return next()
        // Keeps the prefix's last slash: `/phone-line/a.js` becomes `/a.js`.
        request.url = request.url.slice(prefix.length - 1)
        // The wait is in milliseconds and holds up only this request. Several at once wait side by
        // side, while requests made one after another add up their waits. It delays the start of
        // an answer and doesn't slow its bytes.
        setTimeout(next, 165)
      })
    },
  }
}
