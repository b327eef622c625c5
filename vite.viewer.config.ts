import { defineConfig } from 'vite'
import { asciiStyles } from './tools/build/asciiStyles.ts'
import { bareShaders } from './tools/build/bareShaders.ts'
import { BROWSERS } from './tools/build/browsers.ts'
import { ownStyles } from './tools/build/ownStyles.ts'
import { viewerRoot } from './tools/build/viewerRoot.ts'
import { workerScript } from './tools/build/workerScript.ts'
import { LIBRARY_NAME } from './viewer/foundation/libraryName.ts'

/** The viewer library as one classic script, for host pages of other people. */
export default defineConfig({
  // What ships as it is: the module for pages that import, and the types.
  publicDir: 'viewer/host',
  plugins: [workerScript(), ownStyles(), bareShaders(), asciiStyles(), viewerRoot()],
  build: {
    outDir: 'dist/viewer',
    emptyOutDir: true,
    // The libraries inside ask for their licences to go along.
    license: { fileName: 'licenses.md' },
    ...BROWSERS,
    lib: {
      entry: 'viewer/namespace.ts',
      formats: ['iife'],
      name: 'KelvoranLibrary',
      fileName: () => `${LIBRARY_NAME}.js`,
      cssFileName: LIBRARY_NAME,
    },
    // Host pages may be written in another character set.
    rolldownOptions: { output: { charset: 'ascii' } },
  },
})
