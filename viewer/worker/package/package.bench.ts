/*
 * Times how long a package takes from bytes in memory to the reply that carries its record, as a
 * multiple of the time that pako needs to inflate four of its files. The ratio depends less on the
 * speed of the machine than milliseconds would.
 */
import { readFileSync } from 'node:fs'
import { deflateRaw, inflateRaw } from 'pako'
import { test } from 'vitest'
import { fastest, figure } from '../../../test/figure'
import { FETCHING } from '../../../test/fixtures/askWorker'
import { doLoadVkt } from './doLoadVkt'
import { ZipArchive } from './ZipArchive'

const FILES = ['FragmentList.pack', 'GeometryMetadata.pf', 'Materials.json', 'CameraList.bin']

test('the package of a tower with 300,000 parts', async () => {
  const bytes = readFileSync('data/models/tower.vkt')
  const archive = new ZipArchive(bytes)
  const packed = FILES.map((name) => deflateRaw(archive.read(name)))
  const inflate = fastest(() => packed.map((file) => inflateRaw(file)))

  const request = { operation: 'LOAD_VKT', url: 'tower.vkt', ...FETCHING } as const
  // The best of five runs counts, so a single slow run doesn't spoil the figure.
  let read = Infinity
  for (let run = 0; run < 5; run++) {
    const start = performance.now()
    await doLoadVkt(request, {
      post: (reply) => {
        // The clock stops at the record; building a hierarchy that is posted after it isn't
        // counted.
        if (reply && 'vkt' in reply) read = Math.min(read, performance.now() - start)
      },
      fetch: async () => bytes,
    })
  }
  figure('package bytes to record ÷ inflating its files', read / inflate, 3)
})
