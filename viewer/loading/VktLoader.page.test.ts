/*
 * Loads three generated buildings through VktLoader with running workers and compares each model
 * with the description it was made from. `load` fills the shared `loader`, waits until both
 * geometry and properties have come, and hands back the first model with the steps that ended the
 * load. Workers are counted in `alive`, so that the hook after each test can check that `dtor`
 * leaves none behind. For picking, `stockParts` builds the same building from plain meshes, and
 * Raycaster's hits serve as the reference for `model.rayIntersect`.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { recordingHost } from '../../test/fixtures/recordingHost'
import { RecordingScene } from '../../test/fixtures/recordingScene'
import { house } from '../../tools/buildings/house/house'
import { office } from '../../tools/buildings/office/office'
import { tower } from '../../tools/buildings/tower/tower'
import { isLineSet } from '../../tools/modelFiles/meshes'
import { fragmentsOf, type ModelDescription, placedObjects } from '../../tools/modelFiles/model'
import { matrixOf } from '../../tools/modelFiles/transforms'
import {
  BufferGeometry,
  type Camera,
  Float32BufferAttribute,
  Matrix4,
  Mesh,
  Raycaster,
  Vector3,
} from '../foundation/three'
import { FrustumIntersector } from '../scene/FrustumIntersector'
import { RENDER_NORMAL } from '../scene/flags'
import { MultiModelVisibilityManager } from '../scene/MultiModelVisibilityManager'
import { PickRay } from '../scene/PickRay'
import type { RenderModel } from '../scene/RenderModel'
import { VktLoader } from './VktLoader'

// The test's server has no built worker: the library's own copy is used.
Object.assign(globalThis, { ENABLE_INLINE_WORKER: true, ENABLE_TRACE: false })

/**
 * A worker counts from its construction until `terminate` is called on it, even if it has closed
 * itself before.
 */
const alive = new Set<Worker>()
vi.stubGlobal(
  'Worker',
  class extends Worker {
    constructor(url: string) {
      super(url)
      alive.add(this)
    }

    override terminate() {
      alive.delete(this)
      super.terminate()
    }
  },
)

/**
 * Replaced by `load`, so a test may call that once: a second call would lose the first loader
 * before it is released.
 */
let loader: VktLoader

afterEach(() => {
  loader.dtor()
  expect(alive.size).toBe(0)
})

/** Resolves when geometry and object tree are there. */
async function load(
  name: string,
  onSuccess?: (model: RenderModel) => void,
  hook?: VktLoader['interceptManifest'],
) {
  const { loaded, heard, ...host } = recordingHost()
  loader = new VktLoader(host)
  loader.interceptManifest = hook
  // Errors go into the same list as the host's steps, so their order relative to "complete" can be
  // checked.
  const onError = (code: number) => heard.push(`error ${code}`)
  expect(loader.loadFile(`/data/models/${name}.vkt`, {}, onSuccess, onError)).toBe(true)
  await vi.waitFor(() => expect(heard).toEqual(expect.arrayContaining(['complete', 'propertyDbLoaded'])))
  // A copy made at this moment: what is heard later is not in `ending`.
  return { model: loaded[0], ending: heard.filter((step) => /complete|error/.test(step)) }
}

test.each<[string, () => ModelDescription]>([
  ['house', house],
  ['office', office],
  ['tower', tower],
])('the %s stands as it was made', async (name, describe) => {
  const { model, ending } = await load(name)
  expect(ending).toEqual(['complete'])
  // That of the properties.
  expect(alive.size).toBe(1)

  const description = describe()
  const frags = model.getFragmentList()
  const objects = placedObjects(description)
  expect(frags.getCount()).toBe(objects.reduce((sum, { fragments }) => sum + fragments.length, 0))
  // A fragment whose mesh never arrived has an id of 0 or less.
  expect(frags.geomids.every((id) => id > 0)).toBe(true)

  const { instanceTree: tree, globalOffset } = model.getData()
  const offset = [globalOffset.x, globalOffset.y, globalOffset.z]
  const nodeBox = new Float64Array(6)
  const differing = objects.filter(({ dbId, name, box, fragments }) => {
    tree?.getNodeBox(dbId, nodeBox)
    // The model is kept relative to its global offset, so that is added back first. A box is two
    // corners of x, y, z: for i = 4, 4 % 3 = 1 picks the y offset for the second corner.
    const isInPlace = box.every((n, i) => Math.abs(nodeBox[i] + offset[i % 3] - n) < 1e-3)
    const isWhole = tree?.nodeAccess.getNumFragments(dbId) === fragments.length
    return tree?.getNodeName(dbId) !== name || !isWhole || !isInPlace
  })
  // Comparing names instead of a count makes a failure say which objects differ.
  expect(differing.map(({ name }) => name)).toEqual([])
})

/** The library's own meshes, as the maker placed them. */
function stockParts({ meshes, ...description }: ModelDescription): Mesh[] {
  // Line sets get a geometry too, although they are filtered out below: fragments refer to meshes
  // by index, so no place may be skipped.
  const geometries = meshes.map((mesh) => {
    const geometry = new BufferGeometry()
    geometry.setAttribute('position', new Float32BufferAttribute(Array.from(mesh.positions), 3))
    return isLineSet(mesh) ? geometry : geometry.setIndex(Array.from(mesh.indices))
  })
  return fragmentsOf({ meshes, ...description })
    .filter(({ mesh }) => !isLineSet(meshes[mesh]))
    .map(({ dbId, mesh, transform }) => {
      const part = new Mesh(geometries[mesh])
      // The nine numbers come column by column while `set` takes rows, hence a, d, g in the first
      // row. The raycaster reads `matrixWorld` as it is, so nothing has to be updated afterwards.
      const [a, b, c, d, e, f, g, h, i] = matrixOf(transform)
      part.matrixWorld.set(a, d, g, 0, b, e, h, 0, c, f, i, 0, 0, 0, 0, 1)
      part.matrixWorld.setPosition(...(transform.at ?? [0, 0, 0]))
      part.userData = { dbId }
      return part
    })
}

test('rays at the office name the objects that stand there, and a search finds them', async () => {
  const { model } = await load('office')
  const description = office()
  const found = new Promise<number[]>((resolve, reject) => model.search('墙', resolve, reject))
  const named = placedObjects(description).flatMap(({ dbId, name }) => (name?.includes('墙') ? dbId : []))
  expect(named.length).toBeGreaterThan(10)
  expect(await found).toEqual(expect.arrayContaining(named))

  // The reference parts hold no line sets, so lines must not be hit in the model either.
  model.hideLines(true)
  const { globalOffset } = model.getData()
  const parts = stockParts(description)
  const rays = Array.from({ length: 40 }, (_, i) => {
    // Spreads 40 targets evenly over the parts: with 80 parts, ray 3 aims at part 6. The target is
    // a part's origin, which need not lie on its surface, so some rays may miss.
    const target = new Vector3().setFromMatrixPosition(parts[Math.floor((i * parts.length) / 40)].matrixWorld)
    const eye = new Vector3().setFromSphericalCoords(120, i + 1, 2.4 * i).add(target)
    // This overwrites `target`, which is fine only because `eye` has already been computed from
    // it.
    const direction = target.sub(eye).normalize()
    const hits = new Raycaster(eye, direction).intersectObjects(parts)
    return { ray: new PickRay(eye.clone().sub(globalOffset), direction), hits }
  })
  expect(rays.filter(({ hits }) => hits.length > 0).length).toBeGreaterThan(20)
  const check = () => {
    for (const { ray, hits } of rays) {
      const hit = model.rayIntersect(ray)
      // A miss counts as distance 0 on both sides, so a ray that hits in just one of the two fails
      // here.
      expect(hit?.distance ?? 0).toBeCloseTo(hits[0]?.distance ?? 0, 2)
      // Two may touch each other there.
      const nearest = hits.filter(({ distance }) => distance < hits[0].distance + 0.01)
      if (hit) expect(nearest.map(({ object }) => object.userData.dbId)).toContain(hit.dbId)
    }
  }
  check()
  // With a part more than its package had, a model leaves its hierarchy of boxes.
  const frags = model.getFragmentList()
  const [geometry, material] = [frags.getGeometry(0)!, frags.getMaterial(0)!]
  // The reference parts don't know this extra fragment, so it is put far away and the same hits
  // are expected again.
  model.setFragment(undefined, { geometry, material, matrix: new Matrix4().makeTranslation(0, 0, 1e4) })
  model.resetIterator({} as Camera, new FrustumIntersector(), RENDER_NORMAL)
  check()
})

test('with a pack missing, the rest is there; what was hidden meanwhile stays hidden', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { dbId } = placedObjects(house()).find(({ name }) => name?.includes('墙'))!
  // Runs as the success callback, when the model exists but its packs are still to come. The
  // fragments get their meshes after they were hidden.
  const hide = (model: RenderModel) => {
    const visibility = new MultiModelVisibilityManager(new RecordingScene())
    visibility.addModel(model)
    visibility.hide(dbId)
  }
  const { model, ending } = await load('house', hide, ({ assets }) => {
    // Only packs that lie beside the package can go missing; embedded ones are left out. The
    // second of them is pointed at a file that doesn't exist.
    const packs = assets.filter(({ URI }) => URI.endsWith('.pf') && !URI.startsWith('embed'))
    packs[1].URI = 'house/none.pf'
  })
  expect(ending).toEqual(['complete', 'error 5'])
  const frags = model.getFragmentList()
  const missing = frags.geomids.filter((id) => id <= 0).length
  expect(missing).toBeGreaterThan(0)
  expect(missing).toBeLessThan(frags.getCount() / 2)
  model.enumObjectFragments(dbId, true, (fragId) => expect(frags.isFragVisible(fragId)).toBe(false))
})
