import { resolve } from 'node:path'
import { createServer, type ViteDevServer } from 'vite'
import { makeMissingSiteFiles } from '../outside/seed/siteFiles'
import { type Outside, startOutside } from '../outside/server'
import { freePort, giveUp } from './hindrances.mjs'
import { makeMissingSamples } from './samples'

/** What the stand-ins answer. All else is a page, or a part of one. */
const OUTSIDE = '^/$|^/(?:user|functions|model)\\?|^/(?:res|file|static|models|sms)/|^/rc\\.'

/** Serves the pages from their sources: a change shows at once, without a build. */
const port = await freePort()
const site = await startOutside({ port: 0, fresh: process.argv.includes('--fresh') }).catch(giveUp)
await makeMissingSamples()
makeMissingSiteFiles()
// The demo page talks to the stand-ins, whatever the shell says. People meet on its own server.
for (const name of Object.keys(process.env)) if (name.startsWith('VITE_VIEWER_')) delete process.env[name]
process.env.VITE_VIEWER_COLLABORATION_DEV = '/'
const demo = await createServer({
  configFile: 'vite.demo.config.ts',
  server: { host: '127.0.0.1', port: port + 1 },
})
await demo.listen()
const pages = await createServer({
  configFile: 'vite.config.ts',
  // No setting of the environment begins like this: the app talks to the stand-ins.
  envPrefix: 'DEV_ONLY_',
  server: {
    host: '127.0.0.1',
    port,
    strictPort: true,
    proxy: {
      '/demo/': { target: `http://127.0.0.1:${demo.config.server.port}`, ws: true },
      '/socket.io/': { target: site.address, ws: true },
      // They name their own files by the address that the page knows them under.
      [OUTSIDE]: { target: site.address },
    },
  },
})
await pages.listen()
followSources(site, pages)
console.log(
  `The app is at http://127.0.0.1:${port} (log in with ${site.demo.mobile} and ${site.demo.password})`,
)
console.log(`The viewer with its interface is at http://127.0.0.1:${port}/demo/`)

/** After a change in `outside/` the stand-ins begin anew, at the same address and with the records that they have. */
function followSources(running: Outside, { environments, watcher, ssrLoadModule }: ViteDevServer): void {
  const sources = resolve('outside')
  let latest = Promise.resolve(running)
  const restart = async (old: Outside): Promise<Outside> => {
    try {
      environments.ssr.moduleGraph.invalidateAll()
      const changed = (await ssrLoadModule(resolve(sources, 'server.ts'))) as {
        startOutside: typeof startOutside
      }
      await old.close()
      return await changed.startOutside({ port: Number(new URL(old.address).port) })
    } catch (error) {
      console.error('The stand-ins can’t begin anew:', (error as Error).stack)
      return old
    }
  }
  watcher.add(sources)
  watcher.on('change', (file) => {
    if (file.startsWith(sources)) latest = latest.then(restart)
  })
}
