import { defineConfig } from 'vite'
import { viewerRoot } from '../../tools/build/viewerRoot.ts'
import { workerScript } from '../../tools/build/workerScript.ts'

export default defineConfig({ plugins: [workerScript(), viewerRoot()] })
