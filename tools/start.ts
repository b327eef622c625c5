import { makeMissingSiteFiles } from '../outside/seed/siteFiles'
import { startOutside } from '../outside/server'
import { ensureBuilt } from './build/ensureBuilt'
import { freePort, giveUp } from './hindrances.mjs'
import { makeMissingSamples } from './samples'

// Before minutes of building, since the port or the data may be taken. It answers as soon as all that is there.
const site = await startOutside({ port: await freePort(), fresh: process.argv.includes('--fresh') }).catch(
  giveUp,
)
ensureBuilt()
await makeMissingSamples()
makeMissingSiteFiles()
console.log(`The app is at ${site.address} (log in with ${site.demo.mobile} and ${site.demo.password})`)
console.log(`The viewer with its interface is at ${site.address}/demo/`)
