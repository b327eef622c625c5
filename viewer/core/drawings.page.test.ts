/*
 * Runs drawings through one real viewer in the page and judges them by pixels read back, by what a
 * hit test finds and by where the camera stands. The tests share that viewer: each loads its own
 * models, and the hook after each one takes them away and sets the pixel ratio to 1, on which the
 * pixel arithmetic rests. The generated office plan serves both as the sample that is loaded and
 * as the list of shapes that tells what should be found. The last test may put another viewer in
 * place of the shared one.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { loadBlockHouse } from '../../test/fixtures/blockHouse'
import { keepDrawing } from '../../test/fixtures/keepDrawing'
import {
  heard,
  loadSample,
  loadWhole,
  openViewer,
  setPixelRatio,
  settled,
} from '../../test/fixtures/pageViewer'
import { withoutWebGl2 } from '../../test/fixtures/withoutWebGl2'
import { letters } from '../../tools/drawings/letters'
import { LAYERS } from '../../tools/drawings/officePlan/layers'
import { officePlan } from '../../tools/drawings/officePlan/officePlan'
import { type Shape, Sheet } from '../../tools/drawings/Sheet'
import { opsOf } from '../../tools/drawings/writeSheet'
import type { DrawingOp } from '../../tools/modelFiles/drawingOps'
import { MathUtils, Vector3 } from '../foundation/three'
import { drawingOf } from '../scene/DrawingData'
import { shapesNear } from '../scene/sheetShapes'
import type { Viewer3D } from './Viewer3D'

type Point = readonly [number, number]

const plan = officePlan()

let viewer: Viewer3D
let paper: string

beforeAll(async () => {
  vi.spyOn(navigator, 'maxTouchPoints', 'get').mockReturnValue(5)
  localStorage.clear()
  viewer = openViewer()
  paper = await keepPaper()
})

afterEach(() => {
  viewer.tearDown()
  setPixelRatio(viewer, 1)
})

afterAll(() => viewer.finish())

async function loadDrawing(url: string): Promise<void> {
  // Listening starts before the load, so that the event can't pass unheard.
  const complete = heard(viewer, 'geometryLoaded')
  viewer.load(url)
  await complete
}

/** The office's plan without its views of the building, which take long to draw. */
async function keepPaper(): Promise<string> {
  const sheet = new Sheet(841, 594, LAYERS)
  sheet.shapes.push(...plan.shapes.filter(({ viewport }) => viewport === 0))
  const image = await (await fetch('/data/models/officePlan/office.png')).arrayBuffer()
  const images = new Map([['office.png', new Uint8Array(image)]])
  return keepDrawing({ ...plan.drawing, ops: opsOf(sheet), images }, 'paper')
}

const random = (below: number) => Math.floor(MathUtils.seededRandom() * below)

// --- What lies where on the paper, in millimetres ------------------------------------------------------------------

function distanceToLine([x, y]: Point, [x1, y1]: Point, [x2, y2]: Point): number {
  // The nearest point is the projection onto the line, held between its ends. From [13, 4] to the
  // line from [0, 0] to [10, 0] the share 1.3 becomes 1, which leaves 3 and 4 and so a distance of
  // 5. A line without length would divide by 0; the 1 makes it count as its first point.
  const [dx, dy] = [x2 - x1, y2 - y1]
  const along = MathUtils.clamp(((x - x1) * dx + (y - y1) * dy) / (dx * dx + dy * dy || 1), 0, 1)
  return Math.hypot(x - x1 - along * dx, y - y1 - along * dy)
}

/** How far a shape's ink is away at least. */
function distanceTo(shape: Shape, at: Point): number {
  const { kind, weight } = shape
  const areas = kind === 'text' ? shape.glyphs : kind === 'area' ? [shape] : []
  if (areas.length > 0) {
    // The box around an area never lies farther away than its ink, so it can only make a place
    // look less free than it is. Inside the box the distance is 0.
    const boxes = areas.map(({ places }) => {
      const [xs, ys] = [0, 1].map((axis) => places.map((place) => place[axis]))
      return Math.hypot(
        Math.max(0, Math.min(...xs) - at[0], at[0] - Math.max(...xs)),
        Math.max(0, Math.min(...ys) - at[1], at[1] - Math.max(...ys)),
      )
    })
    return Math.min(...boxes)
  }
  if ('places' in shape) {
    const { places } = shape
    // Without the first place, index i points at the start of the stretch that ends in "to". Half
    // the weight comes off because ink spreads to both sides of the line.
    return Math.min(...places.slice(1).map((to, i) => distanceToLine(at, places[i], to))) - weight / 2
  }
  const away = Math.hypot(at[0] - shape.at[0], at[1] - shape.at[1])
  // The whole diagonal covers the image whichever of its points the place names.
  if (kind === 'image') return away - Math.hypot(shape.width, shape.height)
  // An arc counts as its full circle, which is never farther away than the arc itself.
  if (kind === 'circle' || kind === 'arc') return Math.abs(away - shape.radius) - weight / 2
  if (kind === 'disc') return away - shape.radius
  return away - (kind === 'ellipse' ? Math.max(...shape.radii) : 0) - weight
}

/** A point of the shape that nothing else touches, if the first choice is one. */
function pointOf(shape: Shape): Point | null {
  if (shape.kind === 'line') {
    // One stretch fewer than there are places, so that a second place always follows the chosen
    // one.
    const i = random(shape.places.length - 1)
    const [[x1, y1], [x2, y2]] = shape.places.slice(i)
    return [(x1 + x2) / 2, (y1 + y2) / 2]
  }
  if (shape.kind === 'area') {
    // Corners come in threes, so the start must be a multiple of 3. The middle of a triangle lies
    // inside the area even where the area's own middle would fall into a hole.
    const i = 3 * random(shape.triangles.length / 3)
    const corners = shape.triangles.slice(i, i + 3).map((corner) => shape.places[corner])
    return [0, 1].map((axis) => corners.reduce((sum, place) => sum + place[axis] / 3, 0)) as [number, number]
  }
  // Other kinds give no point, and the search for taps passes over them.
  return shape.kind === 'circle' ? [shape.at[0] + shape.radius, shape.at[1]] : null
}

/** What the screen shows, rows from the bottom. */
function picturePixels(): Uint8Array {
  // A browser may drop the drawing buffer once it has shown it, so the picture is put there again
  // right before it is read.
  viewer.impl.renderer().presentBuffer()
  const gl = viewer.impl.glrenderer().context
  const { drawingBufferWidth: width, drawingBufferHeight: height } = gl
  const pixels = new Uint8Array(4 * width * height)
  gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, pixels)
  return pixels
}

async function settledPixels(): Promise<Uint8Array> {
  await settled(viewer)
  return picturePixels()
}

/** Channels that look different now. */
async function changesSince(before: Uint8Array): Promise<number> {
  // Differences of up to 2 in 255 pass as rounding. One pixel can count several times, once for
  // each channel.
  return (await settledPixels()).reduce(
    (count, value, i) => count + Number(Math.abs(value - before[i]) > 2),
    0,
  )
}

// Comes first, while the viewer has never shown a drawing.
test('a building looks the same before and after a drawing, and with one in it, whichever came first', async () => {
  // A quarter of the pixels are enough to compare them.
  setPixelRatio(viewer, 0.5)
  await loadSample(viewer, 'house')
  const alone = await settledPixels()
  await loadWhole(viewer, paper)
  const together = await settledPixels()
  // Takes away only the plan; the house stays and must look as it did alone.
  viewer.impl.unloadModel(viewer.impl.drawing!)
  expect(await changesSince(alone), 'after a plan beside it').toBe(0)

  viewer.tearDown()
  await loadWhole(viewer, paper)
  viewer.tearDown()
  await loadSample(viewer, 'house')
  expect(await changesSince(alone), 'after a plan').toBe(0)

  // The other order of loading, compared with the picture where the house came first.
  viewer.tearDown()
  await loadWhole(viewer, paper)
  await loadSample(viewer, 'house')
  expect(await changesSince(together), 'in a plan').toBe(0)
})

test('a plan in a building is as large as that, and hidden by what stands before it', async () => {
  await loadBlockHouse(viewer)
  const corner = viewer.model!.getBoundingBox()!.min
  // The eye is far below the building and looks up, so that the building's underside stands before
  // the plan.
  viewer.navigation.setView(new Vector3(2, -4, -60), new Vector3(2, 2, 0))
  await settled(viewer)
  const colorAt = (x: number, y: number, z: number) => {
    const place = viewer.worldToClient(new Vector3(x, y, z))
    // Client places count from the top, but pixel rows from the bottom of a picture 375 wide and
    // 700 high. The place 100, 300 is in row 400 and starts at byte 4 * (400 * 375 + 100) =
    // 600,400.
    const at = 4 * ((700 - Math.round(place.y)) * 375 + Math.round(place.x))
    return Array.from(picturePixels().subarray(at, at + 3))
  }
  const below = colorAt(2, 2, corner.z)
  await loadSample(viewer, 'officePlan/floor')
  await settled(viewer)
  expect(colorAt(2, 2, corner.z)).toEqual(below)
  const sheet = viewer.impl.modelQueue().getModels()[1].getBoundingBox()!
  // An A1 in 1:100, with its shadow.
  expect(sheet.max.x).toBeCloseTo(84.1 * 1.0075, 2)

  // A window is hit from beside its lines, though nothing is nearer than the paper.
  const window = new Vector3(45.8, 51.95, 0)
  viewer.navigation.setView(new Vector3(45.8, 45, 9), window)
  // The window is at the middle of the picture, 187.5 and 350, so this place is about a pixel
  // beside it.
  expect(viewer.impl.hitTest(189, 351)?.dbId).toBeGreaterThan(0)
})

test('a sheet lies flat when its building has gone, and its points lie on the paper', async () => {
  await loadWhole(viewer, paper)
  const { width, height } = viewer.navigation.getScreenViewport()
  expect(viewer.clientToWorld(width / 2, height / 2)?.point.z).toBe(0)
  await loadBlockHouse(viewer)
  expect(viewer.navigation.getIs2D()).toBe(false)
  const [, house] = viewer.impl.modelQueue().getModels()
  // A slanting view, so that the sheet can't end up flat merely because nothing had moved.
  viewer.navigation.setPosition(new Vector3(300, -900, 900))
  viewer.impl.unloadModel(house)
  await settled(viewer)
  expect(viewer.navigation.getIs2D()).toBe(true)
  expect(viewer.navigation.getEyeVector().normalize().z).toBeCloseTo(-1)
})

test('thin lines of a sheet stay whole when a building has joined it and it is seen aslant', async () => {
  await loadWhole(viewer, paper)
  await loadBlockHouse(viewer)
  const sheet = viewer.impl.modelQueue().getModels()[0]
  // Joined by a building, the sheet no longer lies at its own coordinates; its placement takes
  // them into the scene.
  const onSheet = (x: number, y: number, z = 0) => {
    return new Vector3(x, y, z).applyMatrix4(drawingOf(sheet).placement)
  }
  // In the sheet's coordinates the eye is 60 up and 350 away, which looks along the paper at about
  // ten degrees.
  viewer.navigation.setView(onSheet(740, -250, 60), onSheet(740, 100))
  await settled(viewer)
  viewer.impl.renderer().presentBuffer()
  const gl = viewer.impl.glrenderer().context
  const pixels = new Uint8Array(4 * 9)
  // One dark red value among the nine pixels around the place is enough, so a line may be off by a
  // pixel without counting as broken.
  const isDark = (x: number, y: number) => {
    const place = viewer.worldToClient(onSheet(x, y))
    gl.readPixels(place.x - 1, gl.drawingBufferHeight - place.y - 1, 3, 3, gl.RGBA, gl.UNSIGNED_BYTE, pixels)
    return pixels.some((value, i) => i % 4 === 0 && value < 150)
  }
  const gaps = plan.shapes.flatMap((shape) => {
    if (shape.kind !== 'line' || shape.viewport !== 0 || shape.weight > 0.25) return []
    const [[x1, y1], [x2, y2]] = shape.places
    if (x2 - x1 < 100 || x1 < 600) return []
    // Leaves out both ends: from 600 to 700 the samples run from 602 to 698 in steps of 2. Only
    // level lines can report a gap.
    return Array.from({ length: 49 }, (_, i) => [MathUtils.lerp(x1, x2, (i + 1) / 50), y1]).filter(
      ([x, y]) => y1 === y2 && !isDark(x, y),
    )
  })
  expect(gaps).toEqual([])
})

test('a plan in survey coordinates opens in view, and looks and measures as one near the origin', async () => {
  const pictures: Uint8Array[] = []
  // Near 9,000,000 a 32-bit float can hold whole numbers only, so the far plan would come out
  // coarse if its raw coordinates were drawn with such floats.
  for (const [x, y] of [
    [0, 0],
    [9_000_000, 4_000_000],
  ]) {
    // The list alternates x and y, so odd indices get the shift in y: 200, 300 becomes 9,000,200,
    // 4,000,300.
    const at = (places: number[]) => places.map((place, i) => place + (i % 2 ? y : x))
    const glyphs = letters('会议室', [20, 30], { size: 40 }).map(({ places, triangles }): DrawingOp => {
      return { polytriangle: { places: at(places.flat().map(Math.round)), indices: triangles } }
    })
    const text: DrawingOp = { text: { string: '会议室', at: [0, 0], height: 40, glyphs } }
    const walls = { polyline: at([0, 0, 200, 0, 200, 300, 0, 300, 0, 0]) }
    const url = await keepDrawing({ ops: [{ objectId: 7 }, walls, { objectId: 8 }, text], metadata: {} })
    await loadDrawing(url)
    await settled(viewer)
    pictures.push(picturePixels())
    const corner = viewer.worldToClient(new Vector3(x + 200, y + 300, 0))
    const [shape] = shapesNear(viewer.model!, [x + 200, y + 300], 0.01, () => true)
    expect(shape).toMatchObject({
      kind: 'line',
      dbId: 7,
      to: [x + 200, y + 300].map((at) => expect.closeTo(at)),
    })
    expect(corner.x).toBeGreaterThan(300)
    viewer.tearDown()
  }
  const [near, far] = pictures
  // Two empty pictures would be equal as well, so there has to be dark ink first.
  expect(near.some((value, i) => i % 4 === 0 && value < 50)).toBe(true)
  const different = near.filter((value, i) => Math.abs(value - far[i]) > 8).length
  // Of the 1,050,000 channels of a picture, fewer than 1,050 may differ by more than 8.
  expect(different / near.length).toBeLessThan(0.001)
})

test('a rounded corner goes on where its lines end, wherever they lie between two pixels', async () => {
  // Ten units of the plot make a pixel. The right-hand lines thus lie at 24, 61.6, 99.2 and so on,
  // at changing fractions of a pixel, while the left-hand ones keep to whole pixels at 6, 43, 80.
  const slots = Array.from({ length: 10 }, (_, i) => ({ x: 150 + 373 * i, radius: 90 + 3 * i }))
  const ops = slots.flatMap(({ x, radius }): DrawingOp[] => [
    { polyline: [x - radius, 0, x - radius, 4000] },
    { polyline: [x + radius, 0, x + radius, 4000] },
    { circularArc: [x, 4000, radius, 0, Math.PI] },
  ])
  const metadata = {
    page_dimensions: { page_width: 375, page_height: 700, plot_width: 3750, plot_height: 7000 },
  }
  const url = await keepDrawing({ ops: [{ lineWeight: 10 }, ...ops], paperColor: 0xffffffff, metadata })
  await loadDrawing(url)
  await settled(viewer)
  const pixels = picturePixels()
  /** Of the ink around a place, in pixels from the left. */
  const middle = (x: number, row: number) => {
    // Seven pixels hold the ink of one line only, as the nearest other line is 18 pixels away. The
    // mean is weighted by darkness: equal ink at 24 and 25 gives 24.5.
    const places = Array.from({ length: 7 }, (_, i) => Math.round(x) - 3 + i)
    const ink = places.map((place) => 255 - pixels[4 * (row * 375 + place)])
    return places.reduce((sum, place, i) => sum + place * ink[i], 0) / ink.reduce((a, b) => a + b)
  }
  for (const x of slots.flatMap(({ x, radius }) => [x - radius, x + radius])) {
    // The lines end at row 400. Row 396 crosses the straight part and row 401 the arc, which at a
    // radius of 9 pixels has bent inwards by only about 0.13 there.
    expect(Math.abs(middle(x / 10, 401) - middle(x / 10, 396)), `at ${x}`).toBeLessThan(0.25)
  }
})

test('a drawing without paper grows in view, unless somebody has asked for a part of it', async () => {
  const lines = Array.from({ length: 20_000 }, (_, i) => [i % 200, Math.floor(i / 100)]).flat()
  const url = await keepDrawing({ ops: [{ polyline: lines }], metadata: {} })
  const shownAfter = async (onSuccess: () => void) => {
    const complete = heard(viewer, 'geometryLoaded')
    viewer.load(url, undefined, onSuccess)
    await complete
    await settled(viewer)
    const camera = viewer.getCamera()
    const shown = [camera.target.x, camera.target.y, camera.orthoScale ?? 0]
    // Home must show the whole drawing again, even after a part was asked for. The camera object
    // from above is live, so its target is simply read once more.
    viewer.navigation.setRequestHomeView(true)
    await settled(viewer)
    shown.push(camera.target.x, camera.target.y)
    viewer.tearDown()
    return shown.map(Math.round)
  }
  const middle = [100, 100]
  // The drawing is 199 wide, and the picture's width decides: 199 * 700 / 375 is about 371 in
  // height. Its middle, 99.5, rounds to 100.
  const whole = Math.round((199 * 700) / 375)
  expect(await shownAfter(() => {})).toEqual([...middle, whole, ...middle])
  expect(await shownAfter(() => viewer.setViewFromFile())).toEqual([...middle, whole, ...middle])
  // The middle of the box is 25, 130. Its height of 20 decides, since its width of 10 needs only
  // 18.7.
  expect(await shownAfter(() => viewer.setViewFromViewBox([20, 120, 30, 140]))).toEqual([
    25,
    130,
    20,
    ...middle,
  ])
})

test('what is selected while a sheet loads is marked when it is there', async () => {
  const complete = heard(viewer, 'geometryLoaded')
  const { object } = plan.shapes.find(({ object }) => object > 0)!
  viewer.load('/data/models/officePlan/floor.q2d', undefined, () => viewer.select([object]))
  await complete
  expect(viewer.impl.overlayScenes.get('selection2d')?.scene.children.length).toBeGreaterThan(0)
})

/** An old phone, which draws into one target at a time. */
function reopenOnOldPhone(): void {
  viewer.finish()
  // Taken before the spy replaces it, because the spy passes all other names on to it.
  const { getExtension } = WebGLRenderingContext.prototype
  withoutWebGl2()
  vi.spyOn(WebGLRenderingContext.prototype, 'getExtension').mockImplementation(function (
    this: WebGLRenderingContext,
    name: string,
  ) {
    return name === 'WEBGL_draw_buffers' ? null : getExtension.call(this, name as never)
  })
  viewer = openViewer()
}

test.each([
  ['', () => {}],
  [', also on an old phone', reopenOnOldPhone],
])('a tap selects what was drawn there, and the pointer lights it up%s', async (_, reopen) => {
  reopen()
  await loadSample(viewer, 'officePlan/floor')
  await settled(viewer)
  // Shapes on this layer are neither tapped nor counted as covering others.
  const shown = plan.shapes.filter(({ layer }) => layer !== '家具')
  const millimetres = 841 / 375
  const taps: { at: Point; object: number }[] = []
  // A fixed seed gives both runs the same hundred taps.
  MathUtils.seededRandom(3)
  while (taps.length < 100) {
    const i = random(shown.length)
    const at = pointOf(shown[i])
    // Only later shapes are drawn over this one, so earlier ones may touch the point. Later ones
    // must keep two pixels away, about 4.5 millimetres.
    const isFree = at && shown.slice(i + 1).every((later) => distanceTo(later, at) > 2 * millimetres)
    if (at && isFree) taps.push({ at, object: shown[i].object })
  }
  const found = taps.map(({ at: [x, y] }) => {
    const place = viewer.worldToClient(new Vector3(x, y, 0))
    viewer.impl.rolloverObject(place.x, place.y)
    const lit = viewer.impl.renderer().getBlendPass().uniforms.objID.value
    return [viewer.impl.hitTest(place.x, place.y)?.dbId ?? 0, lit]
  })
  expect(found).toEqual(taps.map(({ object }) => [object, object]))
  // The same shape may be drawn by lot repeatedly, so this makes sure that the taps reached many
  // different objects.
  expect(new Set(taps.map(({ object }) => object)).size).toBeGreaterThan(20)
  const empty = viewer.worldToClient(new Vector3(300, 60, 0))
  expect(viewer.impl.hitTest(empty.x, empty.y)).toBeNull()
})
