import { rmSync } from 'node:fs'
import type { TestProject } from 'vitest/node'
import { makeMissingSiteFiles } from '../../outside/seed/siteFiles'
import { startOutside } from '../../outside/server'
import { ensureBuilt } from '../../tools/build/ensureBuilt'
import { makeMissingSamples } from '../../tools/samples'

declare module 'vitest' {
  interface ProvidedContext {
    /** Address of the served app, its stand-in servers included; `controlOf` takes it to look into them. */
    site: string
  }
}

/** Serves the built app with fresh data on a free port for as long as the tests run. */
export default async function serveApp(project: TestProject): Promise<() => Promise<void>> {
  ensureBuilt()
  await makeMissingSamples()
  makeMissingSiteFiles()
  const dataFolder = `data/test-${process.pid}`
  const site = await startOutside({ port: 0, fresh: true, dataFolder, forTests: true })
  project.provide('site', site.address)
  return async () => {
    await site.close()
    rmSync(dataFolder, { recursive: true })
  }
}
