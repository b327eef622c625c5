import { build } from 'vite'

// Tests build too when nothing is built yet, and what they leave behind is what ships.
process.env.NODE_ENV = 'production'

/** Builds what ships: the app into `dist/app/`, the viewer library into `dist/viewer/`. */
await build({ configFile: 'vite.config.ts', logLevel: 'warn' })
await build({ configFile: 'vite.viewer.config.ts', logLevel: 'warn' })
console.log('Built dist/app and dist/viewer.')
