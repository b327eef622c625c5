import { resolve } from 'node:path'
import { defineConfig } from 'vite'
import { bareShaders } from './tools/build/bareShaders.ts'
import { BROWSERS } from './tools/build/browsers.ts'
import { ownStyles } from './tools/build/ownStyles.ts'
import { viewerReload } from './tools/build/viewerReload.ts'
import { workerScript } from './tools/build/workerScript.ts'

/** Example pages for host developers, at `/demo/` of the stand-ins. They don't ship. */
export default defineConfig({
  root: 'demo',
  base: '/demo/',
  // Two servers that share one folder of prepared libraries throw each other's away.
  cacheDir: '../node_modules/.vite-demo',
  plugins: [workerScript(), ownStyles(), bareShaders(), viewerReload()],
  build: {
    outDir: '../dist/demo',
    emptyOutDir: true,
    ...BROWSERS,
    chunkSizeWarningLimit: 1500,
    rolldownOptions: {
      input: ['index', 'design', 'commands'].map((page) => resolve('demo', `${page}.html`)),
    },
  },
})
