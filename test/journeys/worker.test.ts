/*
 * Loads sample models with the built worker inside a browser page and compares the result with the
 * descriptions they were made from. `readModel` runs in the page: it asks for the model file, then
 * for its packs one after the other, and returns a small extract. The test then sets objects,
 * materials, boxes and cameras beside the description, fragment by fragment in the same order.
 */
import { isDeepStrictEqual } from 'node:util'
import { expect, test } from 'vitest'
import { house } from '../../tools/buildings/house/house'
import { office } from '../../tools/buildings/office/office'
import { tower } from '../../tools/buildings/tower/tower'
import { fragmentsOf } from '../../tools/modelFiles/model'
import { boxAround } from '../../tools/modelFiles/transforms'
import type { MeshData } from '../../viewer/shared/meshData'
import type { Package } from '../../viewer/shared/modelPackage'
import type { MeshMessage, WorkerReply, WorkerRequest } from '../../viewer/shared/protocol'
import { openPhone } from './phone'

interface Reading {
  /** What of it is looked at: the way out of the page is long for more. */
  vkt: Pick<Package, 'globalOffset' | 'cameras'> & {
    fragments: Pick<Package['fragments'], 'fragId2dbId' | 'materials' | 'packIds' | 'entityIndexes' | 'boxes'>
  }
  /**
   * `box` holds the least x, y, z and then the greatest.
   */
  meshes: { packId: number; entry: number; box: number[] }[]
  /** For each pack, how often it ended. */
  endings: number[]
}

/** Runs in the page: loads a model with the built worker, as the viewer does. */
async function readModel(name: string): Promise<Reading> {
  // `evaluate` sends this function as text, so it can use nothing from the module but types.
  const worker = new Worker('/src/workers/MainWorker-web.js')
  const url = new URL(`/models/${name}.vkt`, location.href).href
  const settings = { headers: {}, auth: false, viewing_url: '', vlt_url: '', queryParams: '' }
  // Collects replies up to the last one, and fails on null or an error. It takes over the worker's
  // handlers, so one request must be finished before the next is made.
  const ask = (request: object, isLast: (reply: WorkerReply) => boolean) =>
    new Promise<WorkerReply[]>((resolve, reject) => {
      const replies: WorkerReply[] = []
      worker.onerror = reject
      worker.onmessage = ({ data }: MessageEvent<WorkerReply>) => {
        replies.push(data)
        if (data === null || 'error' in data) reject(new Error(JSON.stringify(data)))
        else if (isLast(data)) resolve(replies)
      }
      // `request` is spread last, so its own `url` replaces that of the model.
      worker.postMessage({ url, ...settings, ...request } as WorkerRequest)
    })

  const isDone = (reply: WorkerReply) => JSON.stringify(reply) === '{"progress":1}'
  const [vkt] = (await ask({ operation: 'LOAD_VKT' }, isDone)).flatMap((reply) =>
    reply && 'vkt' in reply ? reply.vkt : [],
  )
  const meshes: Reading['meshes'] = []
  const endings: number[] = []
  for (const [packId, { uri }] of vkt.geompacks.entries()) {
    const request = { operation: 'LOAD_GEOMETRY', url: new URL(uri, url).href, packId, workerId: 0 }
    const replies = await ask(request, (reply) => reply !== null && 'ended' in reply)
    endings.push(replies.filter((reply) => reply && 'ended' in reply).length)
    for (const { mesh, meshIndex } of replies.filter((reply) => reply && 'mesh' in reply) as MeshMessage[]) {
      const { min, max } = (mesh as MeshData).boundingBox
      meshes.push({ packId, entry: meshIndex, box: [min.x, min.y, min.z, max.x, max.y, max.z] })
    }
  }
  worker.terminate()
  const { globalOffset, cameras } = vkt
  const { fragId2dbId, materials, packIds, entityIndexes, boxes } = vkt.fragments
  const fragments = { fragId2dbId, materials, packIds, entityIndexes, boxes }
  return { vkt: { fragments, globalOffset, cameras }, meshes, endings }
}

test.each([
  ['house', house],
  ['office', office],
  ['tower', tower],
])('the built worker reads the %s as it was made', async (name, describeModel) => {
  const page = await openPhone()
  // Any address of the site will do, and a picture is quick.
  await page.goto('/icon.png')
  const { vkt, meshes, endings } = await page.evaluate(readModel, name)
  // This fails without packs, too, as the set would be empty.
  expect(new Set(endings)).toEqual(new Set([1]))

  const model = describeModel()
  const described = fragmentsOf(model)
  const { fragments, globalOffset, cameras } = vkt
  // For arrays this long, the comparison of `toEqual` takes seconds.
  const dbIds = Int32Array.from(described, ({ dbId }) => dbId)
  // The strict comparison wants an Int32Array, not just equal numbers.
  expect(isDeepStrictEqual(fragments.fragId2dbId, dbIds), 'objects').toBe(true)
  const materials = Int32Array.from(described, ({ material }) => material)
  expect(isDeepStrictEqual(fragments.materials, materials), 'materials').toBe(true)

  const offset = [globalOffset.x, globalOffset.y, globalOffset.z]
  // Fragments name their mesh by pack and entry, so both make the key.
  const meshBoxes = new Map(meshes.map(({ packId, entry, box }) => [`${packId}:${entry}`, box]))
  const describedBoxes = model.meshes.map(({ positions }) => boxAround(positions))
  let farthest = 0
  described.forEach(({ box, mesh }, fragment) => {
    // A mesh that wasn't read gives an empty box. Its differences are NaN, which `Math.max` passes
    // on, and the check after the loop fails.
    const meshBox = meshBoxes.get(`${fragments.packIds[fragment]}:${fragments.entityIndexes[fragment]}`) ?? []
    for (let i = 0; i < 6; i++) {
      // Six numbers for each fragment: number 2 has the indexes 12 to 17. They are stored without
      // the global offset, which is added back by axis; i = 4, the greatest y, takes `offset[1]`.
      const placed = fragments.boxes[fragment * 6 + i] + offset[i % 3] - box[i]
      farthest = Math.max(farthest, Math.abs(placed), Math.abs(meshBox[i] - describedBoxes[mesh][i]))
    }
  })
  expect(farthest).toBeLessThan(0.001)
  model.cameras?.forEach(({ position }, i) => {
    expect(cameras[i].position.x + globalOffset.x).toBeCloseTo(position.x, 3)
  })
})
