import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { removeUnfinished, writeWhole } from '../outside/writeWhole'
import { writeDrawing } from '../test/fixtures/drawing'
import { type ModelDescription, writeModel } from '../test/fixtures/model'
import { changedAt, newestIn } from './build/changes'
import { house } from './buildings/house/house'
import { office } from './buildings/office/office'
import { tower } from './buildings/tower/tower'
import { officePlan } from './drawings/officePlan/officePlan'
import { drawPerspective } from './drawings/officePlan/perspective'

const FOLDER = 'data/models'
const SOURCES = ['tools/samples.ts', 'tools/buildings', 'test/fixtures']
const DRAWING_SOURCES = [...SOURCES, 'tools/drawings']

/** What to open, and how to make its files. It comes last among them, since it tells that all are there. */
const SAMPLES: Record<string, () => Map<string, Uint8Array>> = {
  'house.vkt': building('house', house),
  'office.vkt': building('office', office),
  'tower.vkt': building('tower', tower),
  'officePlan/floor.q2d': () => {
    const { drawing } = officePlan()
    const images = new Map([['office.png', drawPerspective()]])
    const files = writeDrawing({ ...drawing, images }, { name: 'floor.q2d' })
    return new Map([...files].map(([path, bytes]) => [`officePlan/${path}`, bytes]))
  },
}

/** Makes the sample models that are not there yet, or older than what makes them. */
export async function makeMissingSamples(): Promise<void> {
  removeUnfinished(FOLDER)
  for (const [name, make] of Object.entries(SAMPLES)) {
    const sources = name.endsWith('.q2d') ? DRAWING_SOURCES : SOURCES
    if (changedAt(join(FOLDER, name)) > Math.max(...sources.map(newestIn))) continue
    console.log(`Making the sample "${name}" …`)
    for (const [path, bytes] of make()) {
      mkdirSync(dirname(join(FOLDER, path)), { recursive: true })
      writeWhole(join(FOLDER, path), bytes)
    }
  }
}

function building(name: string, describe: () => ModelDescription): () => Map<string, Uint8Array> {
  return () => {
    const { vkt, beside } = writeModel(describe(), { folder: `${name}/` })
    return new Map([...beside, [`${name}.vkt`, vkt]])
  }
}
