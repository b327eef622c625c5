import { build } from 'vite'

/** Builds what ships: the app into `dist/app/`, the viewer library into `dist/viewer/`. */
await build({ configFile: 'vite.config.ts', logLevel: 'warn' })
await build({ configFile: 'vite.viewer.config.ts', logLevel: 'warn' })
console.log('Built dist/app and dist/viewer.')
