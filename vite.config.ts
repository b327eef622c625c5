import { readdirSync } from 'node:fs'
import { resolve } from 'node:path'
import vue from '@vitejs/plugin-vue'
import pxToRem from 'postcss-pxtorem'
import { defineConfig } from 'vite'
import { asTheyAre } from './tools/build/asTheyAre.ts'
import { bareShaders } from './tools/build/bareShaders.ts'
import { BROWSERS } from './tools/build/browsers.ts'
import { oldBrowserNotice } from './tools/build/oldBrowserNotice.ts'
import { ownStyles } from './tools/build/ownStyles.ts'
import { serviceWorker } from './tools/build/serviceWorker.ts'
import { viewerAhead } from './tools/build/viewerAhead.ts'
import { viewerReload } from './tools/build/viewerReload.ts'
import { viewerResources } from './tools/build/viewerResources.ts'
import { viewerRoot } from './tools/build/viewerRoot.ts'
import { webManifest } from './tools/build/webManifest.ts'
import { workerScript } from './tools/build/workerScript.ts'

/** The app: every `.html` below `www/` is a page, at the address that it has there. */
const pages = readdirSync('www', { recursive: true, encoding: 'utf8' })
  .filter((file) => file.endsWith('.html'))
  .map((file) => resolve('www', file))

export default defineConfig({
  root: 'www',
  plugins: [
    vue(),
    workerScript(),
    ownStyles(),
    bareShaders(),
    { ...viewerRoot(), apply: 'serve' },
    viewerResources(),
    viewerReload(),
    viewerAhead(),
    asTheyAre('manifest.json', 'icon.png'),
    webManifest(),
    oldBrowserNotice(),
    serviceWorker(),
  ],
  css: {
    // Styles are written in px for a phone 375 px wide, where the root font size is 11.71875 px.
    postcss: { plugins: [pxToRem({ rootValue: 11.71875, propList: ['*'], minPixelValue: 2 })] },
  },
  build: {
    outDir: '../dist/app',
    emptyOutDir: true,
    // The libraries inside ask for their licences to go along.
    license: { fileName: 'licenses.md' },
    ...BROWSERS,
    // The viewer, which only the model page fetches.
    chunkSizeWarningLimit: 850,
    rolldownOptions: {
      input: pages,
      // One file for what many pages use. On a slow network each request costs more than what is in it.
      output: { codeSplitting: { groups: [{ name: 'shared', minShareCount: 3 }] } },
    },
  },
})
