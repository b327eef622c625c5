import { availableParallelism } from 'node:os'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'
import { PATIENCE, TEST_PATIENCE } from './test/patience.ts'
import { ownStyles } from './tools/build/ownStyles.ts'
import { workerScript } from './tools/build/workerScript.ts'
import { CHROMIUM_ARGS, FAKE_CAMERA, findChromium } from './tools/chromium.mjs'
import { keptModules } from './tools/keptModules.ts'
import { testBrowsers } from './tools/testBrowsers.ts'
import { TestTimes } from './tools/testTimes.ts'
import { withoutBrowser } from './tools/withoutBrowser.ts'

// A form asks for its dates anew when the next day has begun. Wherever the tests run, that is hours away.
process.env.TZ = Math.abs(new Date().getUTCHours() - 11.5) < 6 ? 'UTC' : 'Etc/GMT-12'

/** Where one limit holds for all. The only second try is that of a machine nobody watches, and the end names who needed it. */
const EVERYWHERE = {
  retry: process.env.CI ? 1 : 0,
  testTimeout: TEST_PATIENCE,
  hookTimeout: TEST_PATIENCE,
  expect: { poll: { timeout: PATIENCE } },
}

/** Each worker has a browser of its own. Pages and journeys run side by side, and journeys often wait. */
const IN_BROWSERS = {
  ...EVERYWHERE,
  setupFiles: 'test/waitPatiently.ts',
  sequence: { groupOrder: 1 },
  maxWorkers: Math.max(1, Math.floor(availableParallelism() * 0.75)),
}

const IN_PAGE = '**/*.page.test.ts'
const JOURNEYS = 'test/journeys/**/*.test.ts'

const chromium = findChromium()

export default defineConfig({
  test: {
    reporters: ['default', new TestTimes()],
    projects: [
      {
        plugins: [vue(), workerScript(), ownStyles()],
        test: {
          ...EVERYWHERE,
          name: 'rules',
          environment: 'node',
          setupFiles: ['test/repeatableRandom.ts', 'test/waitPatiently.ts'],
          include: ['**/*.test.ts'],
          exclude: ['node_modules', 'dist', IN_PAGE, JOURNEYS],
        },
      },
      {
        plugins: [vue(), workerScript(), ownStyles(), keptModules(), !chromium && withoutBrowser()],
        // No setting of the environment begins like this: tests never talk to real servers.
        envPrefix: 'TEST_ONLY_',
        define: { 'process.env.PATIENCE': JSON.stringify(process.env.PATIENCE ?? '') },
        // Named here, because a package that is found only while the tests run reloads their page.
        optimizeDeps: {
          include: [
            'three',
            'three/examples/jsm/loaders/DDSLoader.js',
            'three/examples/jsm/math/ImprovedNoise.js',
            'vue',
            'vant',
            'pako',
            'dompurify',
            'hammerjs',
            'delaunator',
            '@kninnug/constrainautor',
            'uqr',
          ],
        },
        test: {
          ...IN_BROWSERS,
          name: 'page',
          include: [IN_PAGE],
          globalSetup: 'test/samples.ts',
          browser: {
            enabled: chromium !== undefined,
            headless: true,
            screenshotFailures: false,
            provider: testBrowsers({
              executablePath: chromium,
              args: [...CHROMIUM_ARGS, ...FAKE_CAMERA],
            }),
            instances: [{ browser: 'chromium', viewport: { width: 375, height: 700 } }],
          },
        },
      },
      {
        plugins: [!chromium && withoutBrowser()],
        test: {
          ...IN_BROWSERS,
          name: 'journeys',
          // Their modules hold nothing but open browsers, which the next file goes on with.
          isolate: false,
          environment: 'node',
          // To look for it anew would start it once for every phone.
          env: chromium ? { CHROMIUM: chromium } : {},
          include: [JOURNEYS],
          globalSetup: chromium ? 'test/journeys/serveApp.ts' : [],
        },
      },
    ],
  },
})
