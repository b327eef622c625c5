/*
 * Fills the static folder with the pictures and documents that the sample projects refer to. The
 * wanted paths come from PHOTOS and from the projects' own tables, and a file already there is
 * kept, so one has to be deleted to be drawn anew.
 */
import { existsSync, mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { SITE_FILES } from '../staticFiles'
import { removeUnfinished, writeWhole } from '../writeWhole'
import { makeDocument } from './documents'
import { drawPhoto, PHOTOS } from './photos'
import { PROJECTS } from './seed'
import { rows } from './tables'

/** Makes the photos and documents that the sample projects show, as far as they are not there yet. */
export function makeMissingSiteFiles(): void {
  removeUnfinished(SITE_FILES)
  // Contracts and drawings both begin with day, who and path, so one pattern fits both.
  const documents = PROJECTS.flatMap(({ contracts, drawings }) => [
    ...rows(contracts),
    ...rows(drawings),
  ]).map(([, , path]) => path)
  const missing = [
    ...PHOTOS.map((name) => ({ path: `site/${name}.png`, make: () => drawPhoto(name) })),
    ...documents.map((path) => ({ path, make: () => makeDocument(path) })),
  ].filter(({ path }) => !existsSync(join(SITE_FILES, path)))
  if (missing.length > 0) console.log('Drawing the photos of the sample projects …')
  for (const { path, make } of missing) {
    const file = join(SITE_FILES, path)
    mkdirSync(dirname(file), { recursive: true })
    writeWhole(file, make())
  }
}
