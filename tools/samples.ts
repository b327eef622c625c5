import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { removeUnfinished, writeWhole } from '../outside/writeWhole'
import { type ModelDescription, writeModel } from '../test/fixtures/model'
import { changedAt, newestIn } from './build/changes'
import { house } from './buildings/house/house'
import { office } from './buildings/office/office'
import { tower } from './buildings/tower/tower'

const FOLDER = 'data/models'
const SOURCES = ['tools/samples.ts', 'tools/buildings', 'test/fixtures']

const SAMPLES: Record<string, () => ModelDescription> = { house, office, tower }

/** Makes the sample buildings that are not there yet, or older than what makes them. */
export async function makeMissingSamples(): Promise<void> {
  removeUnfinished(FOLDER)
  const changed = Math.max(...SOURCES.map(newestIn))
  for (const [name, describe] of Object.entries(SAMPLES)) {
    if (changedAt(join(FOLDER, `${name}.vkt`)) > changed) continue
    console.log(`Making the sample building "${name}" …`)
    const { vkt, beside } = writeModel(describe(), { folder: `${name}/` })
    mkdirSync(join(FOLDER, name), { recursive: true })
    for (const [path, bytes] of beside) writeWhole(join(FOLDER, path), bytes)
    writeWhole(join(FOLDER, `${name}.vkt`), vkt)
  }
}
