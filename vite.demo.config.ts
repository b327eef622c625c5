import { defineConfig } from 'vite'
import { workerScript } from './tools/build/workerScript.ts'

/** An example page for host developers, at `/demo/` of the stand-ins. It does not ship. */
export default defineConfig({
  root: 'demo',
  base: '/demo/',
  // Two servers that share one folder of prepared libraries throw each other's away.
  cacheDir: '../node_modules/.vite-demo',
  plugins: [workerScript()],
  build: { outDir: '../dist/demo', emptyOutDir: true, target: 'es2022', chunkSizeWarningLimit: 1500 },
})
