/*
 * Keeps the sample models in data/models current. A table pairs each sample with the file to open
 * and a function that builds its files in memory. makeMissingSamples compares the time of that
 * file with the sources, calls the function only where needed and writes the bytes. The same table
 * goes out as samples.json and supplies the file names for bubble.json.
 */
import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { removeUnfinished, writeWhole } from '../outside/writeWhole'
import { changedAt, newestIn } from './build/changes'
import { house } from './buildings/house/house'
import { office } from './buildings/office/office'
import { tower } from './buildings/tower/tower'
import { officeDesign } from './design'
import { officePlan } from './drawings/officePlan/officePlan'
import { drawPerspective } from './drawings/officePlan/perspective'
import { writeDrawing } from './modelFiles/drawing'
import { type ModelDescription, writeModel } from './modelFiles/model'
import { milledPart } from './workpieces/milledPart/milledPart'
import { modalStudy } from './workpieces/studies/modalStudy'
import { staticStudy } from './workpieces/studies/staticStudy'

const FOLDER = 'data/models'
const SOURCES = ['tools/samples.ts', 'tools/buildings', 'tools/workpieces', 'tools/modelFiles']
/**
 * A change in either list makes the plan again, while one under tools/drawings leaves the other
 * samples as they are.
 */
const DRAWING_SOURCES = [...SOURCES, 'tools/drawings']
const SIMULATION = 'Kelvoran.Vendrix.Simulation'

interface Sample {
  id: string
  /** As the demo page calls it. */
  name: string
  /** What to open. It comes last among the files, since it tells that all are there. */
  file: string
  /** Of the viewer, without which there would be less to see. */
  extensions?: string[]
  make(): Map<string, Uint8Array>
}

const SAMPLES: Sample[] = [
  {
    id: 'house',
    name: 'House',
    file: 'house.vkt',
    extensions: ['Kelvoran.Viewing.Collaboration', 'Kelvoran.VR', 'Kelvoran.Viewing.RemoteControl'],
    make: packaged('house', house),
  },
  {
    id: 'office',
    name: 'Office block',
    file: 'office.vkt',
    extensions: ['Kelvoran.Vendrix.Animation'],
    make: packaged('office', office),
  },
  { id: 'tower', name: 'Tower', file: 'tower.vkt', make: packaged('tower', tower) },
  {
    id: 'milledPart',
    name: 'Milled part',
    file: 'milledPart.vkt',
    extensions: ['Kelvoran.Mirelo'],
    make: packaged('milledPart', milledPart),
  },
  {
    id: 'plan',
    name: 'Floor plan',
    file: 'officePlan/floor.q2d',
    make() {
      const { drawing } = officePlan()
      const images = new Map([['office.png', drawPerspective()]])
      const files = writeDrawing({ ...drawing, images }, { name: 'floor.q2d' })
      // The prefix turns floor.q2d into officePlan/floor.q2d, the path given as `file`, whose time
      // decides whether the plan is made again.
      return new Map([...files].map(([path, bytes]) => [`officePlan/${path}`, bytes]))
    },
  },
  {
    id: 'static',
    name: 'Static study',
    file: 'static.vkt',
    extensions: [SIMULATION],
    make: packaged('static', staticStudy),
  },
  {
    id: 'modal',
    name: 'Modal study',
    file: 'modal.vkt',
    extensions: [SIMULATION],
    make: packaged('modal', modalStudy),
  },
]

/** Makes the sample models that are not there yet, or older than what makes them. */
export async function makeMissingSamples(): Promise<void> {
  removeUnfinished(FOLDER)
  for (const { name, file, make } of SAMPLES) {
    const sources = file.endsWith('.q2d') ? DRAWING_SOURCES : SOURCES
    // Only the time of the file to open counts, against the newest of all the sources. An equal
    // time isn't enough: the sample is made again.
    if (changedAt(join(FOLDER, file)) > Math.max(...sources.map(newestIn))) continue
    console.log(`Making the sample "${name}" …`)
    // Written in the order of the map. Were the file to open written before the rest, a run broken
    // off in between would look complete, and the next would skip the sample.
    for (const [path, bytes] of make()) {
      mkdirSync(dirname(join(FOLDER, path)), { recursive: true })
      writeWhole(join(FOLDER, path), bytes)
    }
  }
  // The functions that make them stay out of the text.
  writeWhole(join(FOLDER, 'samples.json'), JSON.stringify(SAMPLES))
  const fileOf = (wanted: string) => SAMPLES.find(({ id }) => id === wanted)?.file as string
  // Written on each call, even when all samples were skipped, so a changed design needs no entry
  // among the sources.
  writeWhole(join(FOLDER, 'bubble.json'), JSON.stringify(officeDesign(fileOf)))
}

function packaged(name: string, describe: () => ModelDescription): () => Map<string, Uint8Array> {
  return () => {
    const { vkt, beside } = writeModel(describe(), { folder: `${name}/` })
    // A Map keeps the order of insertion, so house.vkt follows all that lies beside it.
    return new Map([...beside, [`${name}.vkt`, vkt]])
  }
}
