import { makeMissingSiteFiles } from '../outside/seed/siteFiles'
import { startOutside } from '../outside/server'
import { ensureBuilt } from './build/ensureBuilt'
import { makeMissingSamples } from './samples'

const port = Number(process.env.PORT ?? 8080)

ensureBuilt()
await makeMissingSamples()
makeMissingSiteFiles()
const site = await startOutside({ port, fresh: process.argv.includes('--fresh') })
console.log(`The app is at ${site.address} (log in with ${site.demo.mobile} and ${site.demo.password})`)
console.log(`The viewer with its interface is at ${site.address}/demo/`)
