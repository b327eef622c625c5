/*
 * Drives an engine from the fixtures through what can happen to its view: a model arrives, a file
 * or a script asks for a view, the screen is turned, a number is none. The tests then read the
 * camera, ray hits, overlay marks or recorded events. Each test makes an engine of its own if it
 * needs one, so no state passes between them. A frame is asked for with `engine.loop.tick`; tests
 * without it check what holds right after a call.
 */
import { expect, test, vi } from 'vitest'
import { boxAt, makeWholeModel } from '../../test/fixtures/makeModel'
import { recordingEngine } from '../../test/fixtures/recordingEngine'
import { Box3, Color, Mesh, PlaneGeometry, Vector3 } from '../foundation/three'
import { eyeInNewView } from './FileView'

vi.stubGlobal('ENABLE_TRACE', false)

/**
 * Three boxes in a row along z. From a camera that looks down from above, the last one, with dbId
 * 3, hides the others, which the hit tests below rely on.
 */
const PARTS = [0, 5, 10].map((z) => ({ matrix: boxAt(0, 0, z) }))

/**
 * The metadata has to be there before `addModel`, which may choose a view by it.
 */
function engineWithModel(metadata = {}) {
  const made = recordingEngine()
  const model = makeWholeModel(PARTS)
  Object.assign(model.getData(), { metadata })
  made.engine.addModel(model)
  made.engine.onLoadComplete(model)
  return { ...made, model }
}

test('a model that comes while the view is locked stands on its feet', () => {
  const { engine } = recordingEngine()
  engine.api.navigation.setIsLocked(true)
  const model = makeWholeModel(PARTS)
  Object.assign(model.getData(), { metadata: { 'world up vector': { XYZ: [0, 0, 1] } } })
  engine.addModel(model)
  expect([engine.worldUpName(), engine.camera.worldup.toArray()]).toEqual(['z', [0, 0, 1]])
})

test('"Home" leads to the view that a model opens with', () => {
  const { engine } = recordingEngine()
  // Starts at the origin, so a length above 0 shows that the replaced `recordHomeView` has run. It
  // copies the position at that moment: a camera that moved afterwards would fail the comparison.
  const home = new Vector3()
  engine.controls.recordHomeView = () => home.copy(engine.camera.position)
  engine.addModel(makeWholeModel(PARTS))
  expect(home.length()).toBeGreaterThan(0)
  expect(home).toEqual(engine.camera.position)
})

test('who taps the face of a cut hits nothing behind it', () => {
  const { engine } = engineWithModel()
  const middle = { x: 0, y: 0 }
  expect(engine.castRayViewport(middle)?.dbId).toBe(3)
  // The plane at z = 12 lies between the eye and the topmost box. It belongs to no model, so its
  // hit has a point but no dbId. Its matrix is updated by hand because no frame is drawn before
  // the ray is cast.
  const cut = new Mesh(new PlaneGeometry(9, 9))
  cut.position.z = 12
  cut.updateMatrixWorld()
  engine.sceneAfter.add(cut)
  const hit = engine.castRayViewport(middle)
  expect([hit?.dbId, hit?.intersectPoint.z]).toEqual([undefined, expect.closeTo(12)])
})

test.each([
  // [shape of the file's picture, distance]
  [4, 20],
  [1, 10],
])('a screen twice as wide as high shows a picture of shape %f from %f away', (aspect, distance) => {
  const { engine, model } = engineWithModel()
  const view = { position: new Vector3(0, 0, 10), target: new Vector3(), up: new Vector3(0, 1, 0), fov: 45 }
  // The file's eye is 10 away. A picture of shape 4 on a screen of shape 2 needs twice the width,
  // so the distance becomes 10 * 4 / 2 = 20. One of shape 1 fits by its height and stays at 10.
  vi.spyOn(model, 'getDefaultCamera').mockReturnValue({ ...view, aspect, orthoScale: 1, isPerspective: true })
  engine.setViewFromFile(model, true)
  expect(engine.camera.position.toArray()).toEqual([0, 0, distance])
})

test.each([
  // [what the eye has done since the model was opened, where, half the side of the model, where it stands then]
  ['nothing', [0, 0, 30], 12, [0, 0, 10]],
  ['a turn', [30, 0, 0], 2, [10, 0, 0]],
  ['a turn, with a wall between here and there', [30, 0, 0], 12, undefined],
  ['a step', [29, 0, 0], 2, undefined],
])('after %s the eye goes with a first view that comes nearer', (_, at, half, wanted) => {
  const view = (...place: number[]) => ({ position: new Vector3().fromArray(place), target: new Vector3() })
  const visible = new Box3(new Vector3(-half, -half, -half), new Vector3(half, half, half))
  // The arguments are the eye now, the view at opening, the new first view and the visible box.
  // From [30, 0, 0] the distance is still 30, so only the direction has changed and the eye goes
  // to 10 along it. With half a side of 12 the box's face at x = 12 would be crossed; at 29 the
  // distance differs, and the eye stays.
  const eye = eyeInNewView(view(...at), view(0, 0, 30), view(0, 0, 10), visible)
  expect(eye?.toArray()).toEqual(wanted)
})

test('who looks at a model as it was opened sees all of it when the phone is turned, and others stay', () => {
  const { engine } = engineWithModel()
  const { camera, api } = engine
  const turn = (width: number, height: number) => {
    engine.resize(width, height)
    engine.loop.tick(16)
    return camera.position.distanceTo(camera.target)
  }
  const far = turn(200, 400)
  // Upright, the width is half the height and decides the distance; lying, the height does. That
  // halves the distance.
  expect(turn(400, 200)).toBeCloseTo(far / 2)
  api.navigation.setView(new Vector3(7, 8, 9), new Vector3())
  turn(200, 400)
  expect(camera.position.toArray()).toEqual([7, 8, 9])
})

test('a view with a number that is none changes nothing', () => {
  const { engine } = engineWithModel()
  const before = engine.camera.clone()
  for (const wrong of ['position', 'target', 'up']) {
    const view = { position: new Vector3(9, 9, 9), target: new Vector3(), up: new Vector3(0, 1, 0), fov: 45 }
    // Spoils one vector at a time. The others stay valid and differ from the camera's own, so a
    // view that was taken over in part would show.
    const description = { ...view, isPerspective: true, [wrong]: new Vector3(0, Number.NaN, 0) }
    engine.setViewFromCamera(description, true)
    engine.setViewFromCamera(description)
  }
  expect(engine.camera.position).toEqual(before.position)
  expect(engine.api.navigation.getRequestTransition()).toBeNull()
})

test('places on the screen are those of the camera as it stands, also before the next picture', () => {
  const { engine, events } = engineWithModel()
  const { navigation } = engine.api
  const point = new Vector3(1, 2, 3)
  navigation.setView(new Vector3(1, 2, 30), point)
  const { x, y } = engine.worldToClient(point)
  expect([x, y]).toEqual([expect.closeTo(99.5), expect.closeTo(49.5)])
  expect(engine.hitTest(99.5, 49.5)).toBeNull()
  navigation.setView(new Vector3(0, 0, 30), new Vector3())
  expect(engine.hitTest(99.5, 49.5)?.dbId).toBe(3)
  // Whoever follows the camera hears of it, as of a new size.
  for (const change of [() => {}, () => engine.resize(300, 100)]) {
    change()
    // Emptied after the change, so only what the tick itself reports counts. The hit tests above
    // have already used the new camera, and that must not swallow the event.
    events.length = 0
    engine.loop.tick(16)
    expect(events.map(({ type }) => type)).toContain('cameraChanged')
  }
})

test('marks of a selection and marks in place leave each other alone, and all have the colour', () => {
  const { engine, model } = engineWithModel()
  const proxies = () => engine.overlayScenes.get('selection')?.scene.children.length
  engine.highlightFragment(model, 1, true)
  engine.highlightFragment(model, 1, true, true)
  engine.highlightFragment(model, 1, false, true)
  // The fourth argument marks in place. Taking that mark away leaves the one proxy of the
  // selection.
  expect([proxies(), model.hasHighlighted()]).toEqual([1, false])
  engine.highlightFragment(model, 1, false)
  expect(proxies()).toBe(0)

  engine.setSelectionColor(new Color(1, 0, 0))
  for (const material of [
    engine.selectionMaterialBase,
    engine.selectionMaterialTop,
    engine.highlightMaterial,
  ]) {
    expect([material.color.toArray(), material.emissive.toArray()]).toEqual([
      [1, 0, 0],
      [0.5, 0, 0],
    ])
  }
})
