/*
 * Opens two buildings and two drawings whose objects share the ids 2 and 3 in one viewer, and
 * checks that marking and isolating reach only what was meant. `places` projects the middle of
 * each thing onto the canvas and `picture` reads rendered pixels back, so that frames from before
 * and after an action can be compared. The tests share the viewer, and visibility, selection and
 * camera are put back before each one.
 */
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { keepModel, type OpenedModel, openGuiViewer } from '../../../test/fixtures/guiViewer'
import { keepDrawing } from '../../../test/fixtures/keepDrawing'
import { COARSE, heard, setPixelRatio, settled } from '../../../test/fixtures/pageViewer'
import { box } from '../../../test/fixtures/tinyPackage'
import type { DrawingDescription } from '../../../tools/modelFiles/drawing'
import type { TriangleMesh } from '../../../tools/modelFiles/meshes'
import type { ModelDescription } from '../../../tools/modelFiles/model'
import { Vector3 } from '../../foundation/three'
import { ViewerModelStructurePanel } from './ViewerModelStructurePanel'

/** Two buildings and two drawings in four rows, each with an object 2 on the left and an object 3 on the right. */
const ROWS = [0, 6, 12, 18]
const OBJECTS = [2, 3]
const SIZE = 3
const leftOf = (dbId: number) => 5 * (dbId - 2)
const things = ROWS.flatMap((y, row) => OBJECTS.map((dbId) => ({ row, dbId, x: leftOf(dbId), y })))

let opened: OpenedModel

/** As many solids in real buildings. */
function insideOut({ normals = [], indices, ...mesh }: TriangleMesh): TriangleMesh {
  // Reversing the whole list turns the winding of each triangle: 0, 1, 2, 0, 2, 3 becomes 3, 2, 0,
  // 2, 1, 0. The normals have to turn along with it.
  return {
    ...mesh,
    normals: Array.from(normals, (number) => -number),
    indices: Array.from(indices).reverse(),
  }
}

function building(y: number): ModelDescription {
  const solid = box([SIZE, SIZE, 1])
  // The position in `OBJECTS` picks the mesh: object 2 gets the plain box, object 3 the one turned
  // inside out.
  const parts = OBJECTS.map((dbId, mesh) => ({
    mesh,
    material: 0,
    place: { at: [leftOf(dbId), y, 0] as const },
  }))
  return {
    meshes: [solid, insideOut(solid)],
    materials: [{ color: [0.5, 0.3, 0.2], doubleSided: true }],
    objects: [{ name: 'Building' }, ...parts.map((part) => ({ name: 'Box', parent: 1, parts: [part] }))],
  }
}

function drawing(y: number): DrawingDescription {
  const squares = OBJECTS.flatMap((dbId) => {
    const [left, right, top] = [leftOf(dbId), leftOf(dbId) + SIZE, y + SIZE]
    const places = [left, y, right, y, right, top, left, top]
    return [{ objectId: dbId }, { polytriangle: { places, indices: [0, 1, 2, 0, 2, 3] } }]
  })
  return { ops: [{ color: 0xff305080 }, ...squares], metadata: {} }
}

beforeAll(async () => {
  opened = await openGuiViewer('first', building(ROWS[0]), COARSE)
  const { page, viewer } = opened
  // Large enough to tell the things apart.
  Object.assign(page.style, { width: '500px', height: '350px' })
  const urls = [
    await keepModel('second', building(ROWS[1])),
    await keepDrawing(drawing(ROWS[2]), 'third'),
    await keepDrawing(drawing(ROWS[3]), 'fourth'),
  ]
  for (const url of urls) {
    // Listening starts before loading, so the event can't be missed. Loading one at a time keeps
    // the models in the order of `ROWS`, which `getModels()[row]` counts on.
    const complete = heard(viewer, 'geometryLoaded')
    viewer.loadModel(url)
    await complete
  }
  setPixelRatio(viewer, 1)
})

beforeEach(async () => {
  const { viewer } = opened
  viewer.showAll()
  viewer.clearSelection()
  viewer.navigation.setView(new Vector3(4, 10, 40), new Vector3(4, 10.5, 0))
  await settled(viewer)
})

afterAll(() => opened.close())

/** Where the middle of each thing is on the canvas. */
function places() {
  const { viewer } = opened
  return things.map(({ x, y, row }) => {
    const top = new Vector3(x + SIZE / 2, y + SIZE / 2, row < 2 ? 1 : 0)
    // The middle of the first building lies in the origin.
    return viewer.worldToClient(row < 2 ? top.sub(viewer.impl.model!.getData().globalOffset) : top)
  })
}

/** The red of each pixel, from the bottom row up. */
async function picture(): Promise<Uint8Array> {
  const { viewer } = opened
  await settled(viewer)
  // Nothing may be awaited between this and `readPixels`: unless told to preserve it, the browser
  // may clear the drawing buffer once the frame is shown.
  viewer.impl.renderer().presentBuffer()
  const { context: gl } = viewer.impl.glrenderer()
  const { drawingBufferWidth: width, drawingBufferHeight: height } = gl
  const pixels = new Uint8Array(4 * width * height)
  gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, pixels)
  return pixels.filter((_, i) => i % 4 === 0)
}

const isOther = (one: number, other: number) => Math.abs(one - other) > 5

test('of four things with the same number, only the one that is meant is marked', async () => {
  const { viewer } = opened
  const { impl } = viewer
  const { drawingBufferWidth: width, drawingBufferHeight: height } = impl.glrenderer().context
  // Client y runs down while the rows of `picture` run up. In a buffer 500 wide and 350 high, x
  // 200 and y 100 give 250 * 500 + 200 = 125200.
  const pixels = places().map(({ x, y }) => (height - Math.round(y)) * width + Math.round(x))
  const plain = await picture()
  const marked = async () => {
    const now = await picture()
    return things.filter((_, i) => isOther(now[pixels[i]], plain[pixels[i]]))
  }
  const { uniforms } = impl.renderer().getBlendPass()
  // Only the clock of `performance` is faked, to drive the highlight's fade. Promises and real
  // timers go on, which `settled` and `expect.poll` may wait for.
  vi.useFakeTimers({ toFake: ['performance'] })
  onTestFinished(() => void vi.useRealTimers())
  for (const [i, { x, y }] of places().entries()) {
    impl.rolloverObject(x, y)
    // It has grown as bright as it gets.
    vi.advanceTimersByTime(250)
    await expect.poll(() => uniforms.highlightIntensity.value).toBe(1)
    expect(await marked()).toEqual([things[i]])
  }
  // Without this the last thing would stay lit and be counted along with the first selected one.
  impl.rolloverObjectNode(-1)

  for (const [i, { dbId, row }] of things.entries()) {
    viewer.select(dbId, impl.modelQueue().getModels()[row])
    expect(await marked()).toEqual([things[i]])
    viewer.clearSelection()
  }
  // Pages know the objects of the main model.
  const onPage = places().map(({ x, y }) => {
    const point = impl.clientToViewport(x, y)
    return impl.renderer().idAtPixel(point.x, point.y)
  })
  expect(onPage).toEqual([2, 3, 0, 0, 0, 0, 0, 0])
})

test('a solid that is inside out is marked all over, like any other', async () => {
  const { viewer } = opened
  viewer.navigation.setView(new Vector3(0, -15, 12), new Vector3())
  const { drawingBufferWidth: width } = viewer.impl.glrenderer().context
  // The plain picture for ghosts must lack both objects entirely, so that ghosting alone makes the
  // difference. This way comes last, as nothing in the loop shows them again.
  const hideAll = () => {
    viewer.setGhosting(false)
    viewer.hide(OBJECTS)
  }
  const ways: [() => void, () => void][] = [
    [() => viewer.clearSelection(), () => viewer.select(OBJECTS)],
    [() => viewer.clearSelection(), () => viewer.select(1)],
    [hideAll, () => viewer.setGhosting(true)],
  ]
  for (const [prepare, mark] of ways) {
    prepare()
    const plain = await picture()
    mark()
    const now = await picture()
    // The other one stands on the left, and is its mirror image.
    const marked = [...now.keys()].filter((i) => isOther(now[i], plain[i]))
    // The index is that of the same row with the column mirrored: with a width of 500, pixel 1010
    // is column 10 of row 2, and its partner is 1010 - 20 + 499 = 1489, column 489.
    const alike = marked.filter((i) => !isOther(now[i], now[i - 2 * (i % width) + width - 1]))
    expect(marked.length).toBeGreaterThan(2_500)
    expect(alike.length / marked.length).toBeGreaterThan(0.96)
  }
})

test('whoever isolates an object sees it alone, by its row as by the menu', async () => {
  const { viewer } = opened
  const panel = new ViewerModelStructurePanel(viewer, 'Objects')
  const shown = () =>
    places().flatMap(({ x, y }, i) => (viewer.impl.castRay(x, y)?.model && things[i].row < 2 ? i : []))
  const isolate = (dbId: number) => {
    panel.handleAction(['isolate'], dbId)
    return shown()
  }
  // The calls run from left to right, each on what the one before has left. Isolating 3 or 2 also
  // hides the second building, though it has the same ids; isolating the root, 1, brings back the
  // boxes of both.
  expect([isolate(3), isolate(2), isolate(1)]).toEqual([[1], [0], [0, 1, 2, 3]])
  panel.uninitialize()
})
