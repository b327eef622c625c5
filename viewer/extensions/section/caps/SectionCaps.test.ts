/*
 * Runs `SectionCaps` on small models of boxes and looks at the meshes that end up in the scene
 * after the model: which objects are closed and in what order, where rays hit, how the paint looks
 * and what gets released. The engine is a stub around a real material manager and render queue.
 * The last two tests need neither and feed made-up contours to the outline code.
 */
import { expect, test, vi } from 'vitest'
import { boxAt, makeModel, makeWholeModel, type Part } from '../../../../test/fixtures/makeModel'
import { materialManager } from '../../../../test/fixtures/materialManager'
import type { Viewer3D } from '../../../core/Viewer3D'
import { type Mesh, Plane, Scene, Vector2, Vector3 } from '../../../foundation/three'
import { PhongMaterial } from '../../../render/PhongMaterial'
import { PickRay } from '../../../scene/PickRay'
import type { RenderModel } from '../../../scene/RenderModel'
import { RenderScene } from '../../../scene/RenderScene'
import { type RayHit, VBIntersector } from '../../../scene/VBIntersector'
import type { ContourSet } from './ContourSet'
import { hatchTint } from './hatchTint'
import { OutlineBuffer, outlineWidth } from './OutlineBuffer'
import { SectionCaps } from './SectionCaps'
import type { TriangulatedSurface } from './TriangulatedSurface'

type CapMesh = Mesh & { dbId: number; material: PhongMaterial }

/** Takes away all above a height. */
const at = (height: number) => new Plane(new Vector3(0, 0, 1), -height)

/**
 * Every fragment gets the same see-through paint, so that a cap has something to override and one
 * hatched material serves a whole test.
 */
function capsOf(...models: RenderModel[]) {
  const { manager, host, context } = materialManager()
  const paint = new PhongMaterial({ color: 0xff8000, transparent: true, opacity: 0.3 })
  manager.addMaterial('paint', paint)
  const queue = new RenderScene()
  for (const model of models) {
    const frags = model.getFragmentList()
    for (let fragId = 0; fragId < frags.getCount(); fragId++) frags.setMaterial(fragId, paint)
    queue.addModel(model)
  }
  const engine = {
    modelQueue: () => queue,
    matman: () => manager,
    glrenderer: host.glrenderer,
    renderer: () => context,
    sceneAfter: new Scene(),
    redraw: vi.fn(),
  }
  const caps = new SectionCaps({ engine } as unknown as Viewer3D)
  // The group of caps is the first child of the section, the outlines the second. Once the section
  // has left the scene, the list is empty.
  const shown = () => (engine.sceneAfter.getObjectByName('section')?.children[0].children ?? []) as CapMesh[]
  const closed = (plane: Plane) => {
    caps.restart(plane)
    // With no time to spend, each call still closes one object, so the ids come out in the order
    // of the work.
    while (caps.work(0)) {}
    return shown().map(({ dbId }) => dbId)
  }
  return { caps, closed, shown, engine, paint }
}

test('all that is shown and cut gets a cap, the largest objects first', () => {
  const parts: Part[] = [
    { matrix: boxAt(0, 0, 0, 1) },
    { matrix: boxAt(10, 0, 0, 3) },
    { matrix: boxAt(20, 0, 0, 2) },
    { matrix: boxAt(30, 0, 5, 1) },
    { matrix: boxAt(40, 0, 0, 9) },
    { matrix: boxAt(50, 0, 0, 9) },
  ]
  const model = makeWholeModel(parts, { 100: [5] })
  const { closed } = capsOf(model)
  const tree = model.getData().instanceTree
  tree?.setNodeHidden(5, true)
  tree?.setNodeOff(6, true)
  // Boxes 2, 3 and 1 have sizes 3, 2 and 1. Box 4 lies too high, 5 is hidden and 6 is off. At 1.2
  // only the largest still reaches the plane, with its top at 1.5.
  expect(closed(at(0))).toEqual([2, 3, 1])
  expect(closed(at(1.2))).toEqual([2])
  // Exploded and animated parts are closed where they are.
  const frags = model.getFragmentList()
  // Fragments count from 0, objects from 1: object 2 leaves the plane and object 4 comes down into
  // it.
  frags.updateAnimTransform(1, null, null, new Vector3(0, 0, 9))
  frags.updateAnimTransform(3, null, null, new Vector3(0, 0, -5))
  expect(closed(at(0))).toEqual([3, 4, 1])
})

test('a cap lies in the plane, and is hit from the open side in place of its object', () => {
  const first = makeWholeModel([{ matrix: boxAt(0, 0, 0, 4) }])
  const second = makeWholeModel([{ matrix: boxAt(0, 10, 0, 4), dbId: 7 }])
  const loading = makeModel([{ matrix: boxAt(0, 20, 0, 4) }])
  loading.giveGeometry(0)
  const { closed, engine } = capsOf(first, second, loading.model)
  // The normal has length 1 (0.36 + 0.64), so the 5 units between eye and plane come back as the
  // distance of the hit.
  const plane = new Plane(new Vector3(0.6, 0, 0.8), -0.5)
  expect(closed(plane)).toHaveLength(2)
  const hit = (x: number, side: number) => {
    const hits: RayHit[] = []
    const eye = plane
      .projectPoint(new Vector3(x, 1, 0), new Vector3())
      .addScaledVector(plane.normal, side * 5)
    const ray = new PickRay(eye, plane.normal.clone().multiplyScalar(-side))
    VBIntersector.intersectObject(engine.sceneAfter, ray, hits, true)
    return hits.map(({ distance, dbId, model }) => [Math.round(distance * 1e4) / 1e4, dbId, model])
  }
  // From behind there is no hit, since caps show only their front. The point at -9 lies beside the
  // box.
  expect(hit(0, 1)).toEqual([[5, 1, first]])
  expect(hit(0, -1)).toEqual([])
  expect(hit(-9, 1)).toEqual([])
})

test('hatched in the colour of the object, with the tint of the moment', () => {
  const { caps, closed, shown, engine, paint } = capsOf(makeWholeModel([{ matrix: boxAt(0, 0, 0) }]))
  closed(at(0))
  const [{ material }] = shown()
  const { color, transparent, cutplanes, hatchParams } = material
  expect([color, transparent, cutplanes]).toEqual([paint.color, false, null])
  expect(hatchParams).toEqual(new Vector2(Math.tan(((paint.id + 2) * Math.PI) / 8), 10))

  const { tintColor, tintIntensity } = hatchTint
  // The tint is shared by the whole module, so it is put back at once. The material keeps what it
  // copied during the restart.
  Object.assign(hatchTint, { tintColor: { r: 0, g: 0, b: 1 }, tintIntensity: 0.5 })
  closed(at(0.1))
  Object.assign(hatchTint, { tintColor, tintIntensity })
  expect(shown()[0].material).toBe(material)
  expect([material.hatchTintColor.getHex(), material.hatchTintIntensity]).toEqual([0x0000ff, 0.5])
  expect(engine.renderer().applyMRTFlags).toHaveBeenLastCalledWith(material)
  caps.clear()
})

test('nothing is left behind', () => {
  const { caps, closed, shown, engine } = capsOf(makeWholeModel([{ matrix: boxAt(0, 0, 0) }]))
  const disposed = vi.fn()
  closed(at(0))
  expect(engine.redraw).not.toHaveBeenCalled()
  const [{ geometry, material }] = shown()
  geometry.addEventListener('dispose', () => disposed('geometry'))
  material.addEventListener('dispose', () => disposed('material'))
  // Here the old cap goes and its geometry with it. The material outlives the cut and is released
  // only by `clear`, hence the order below.
  expect(closed(at(99))).toEqual([])
  expect(engine.redraw).toHaveBeenCalledOnce()
  caps.clear()
  expect(disposed.mock.calls).toEqual([['geometry'], ['material']])
  expect([engine.sceneAfter.children.length, caps.work(10)]).toEqual([0, false])
})

test('outlines go on in a new buffer when one is full', () => {
  const pts = Array.from({ length: 20_001 }, (_, i) => new Vector2(i, 0))
  const buffer = new OutlineBuffer()
  buffer.add({ pts, contours: [pts.map((_, i) => i)] } as unknown as ContourSet, 0, 1)
  const geometries = buffer.takeGeometries()
  // A buffer takes 8191 lines of 4 vertices, just below 0x8000, so 20,000 lines need three. The
  // last vertex holds the start of its line, hence the + 1. The next buffer goes on from the point
  // where the one before ended.
  const ends = geometries.flatMap(({ ib, vb, vbstride }) => {
    expect(Math.max(...ib)).toBe(vb.length / vbstride - 1)
    return [vb[0], vb[vb.length - vbstride] + 1]
  })
  expect(ends).toEqual([0, 8191, 8191, 16_382, 16_382, 20_000])
  expect(buffer.takeGeometries()).toEqual([])
})

test.each([
  ['a wall', 5, 0.3, 0.02],
  ['a small element', 0.02, 0.005, 0.0004],
])('the outline of %s leaves most of it free', (_name, width, height, wanted) => {
  const pts = [new Vector2(), new Vector2(width, 0), new Vector2(width, height), new Vector2(0, height)]
  const set = { pts, contours: [[0, 1, 2, 3, 0]] } as unknown as ContourSet
  expect(outlineWidth(set, { indices: [0, 1, 2, 0, 2, 3] } as TriangulatedSurface)).toBeCloseTo(wanted, 5)
})
