/*
 * Sets up Vite for this page with three plugins from the repository's own build tools.
 */
import { defineConfig } from 'vite'
import { ownStyles } from '../../tools/build/ownStyles.ts'
import { viewerRoot } from '../../tools/build/viewerRoot.ts'
import { workerScript } from '../../tools/build/workerScript.ts'

export default defineConfig({ plugins: [workerScript(), ownStyles(), viewerRoot()] })
