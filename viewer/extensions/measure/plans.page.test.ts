/*
 * Loads a drawing into a page viewer, measures it with mouse and finger and compares the distances
 * with what the drawing's scale demands. The test cases draw the same rectangle and differ in the
 * transform of its viewport, so equal gestures must give different lengths. One viewer serves them
 * all: it is torn down after a case, loaded afresh by the next, and finished at the end.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { keepDrawing } from '../../../test/fixtures/keepDrawing'
import { COARSE, heard, openViewer, setPixelRatio, settled } from '../../../test/fixtures/pageViewer'
import { mouse, touch } from '../../../test/hands'
import type { Viewer3D } from '../../core/Viewer3D'
import { Matrix4, Vector3 } from '../../foundation/three'
import '../../full'
import type { MeasureExtension } from './MeasureExtension'

const ID = 'Kelvoran.Measure'
/** Stream units in a millimetre of paper. */
const FINE = 100
const [WIDTH, HEIGHT] = [60, 80]

let viewer: Viewer3D

beforeAll(() => {
  vi.spyOn(navigator, 'maxTouchPoints', 'get').mockReturnValue(5)
  localStorage.clear()
  viewer = openViewer()
  setPixelRatio(viewer, COARSE)
})

afterEach(() => viewer.tearDown())

afterAll(() => viewer.finish())

/** A rectangle of 60 x 80 mm on an A3, with a dashed axis on both sides. */
async function open(toSheet: Matrix4): Promise<MeasureExtension> {
  // Moves a place 100 mm into the sheet and turns it into stream units: 0 becomes 10000 and 60
  // becomes 16000. The helper for pointer places adds the same 100, so both have to change
  // together.
  const places = (...all: number[]) => all.map((place) => (100 + place) * FINE)
  // Ten dashes of 10 mm with gaps of 2 mm, from -20 up to 98.
  const axis = (x: number) =>
    Array.from({ length: 10 }, (_, i) => ({ polyline: places(x, 12 * i - 20, x, 12 * i - 10) }))
  const url = await keepDrawing({
    ops: [
      { viewport: { units: 'mm', transform: toSheet.toArray() } },
      { objectId: 1 },
      { polyline: places(0, 0, WIDTH, 0, WIDTH, HEIGHT, 0, HEIGHT, 0, 0) },
      { objectId: 2 },
      ...axis(-15),
      { objectId: 3 },
      ...axis(WIDTH + 15),
    ],
    paperColor: 0xffffffff,
    metadata: {
      page_dimensions: {
        page_width: 420,
        page_height: 297,
        plot_width: 420 * FINE,
        plot_height: 297 * FINE,
        logical_width: 420,
        logical_height: 297,
        page_units: 'mm',
        model_units: 'm',
      },
    },
  })
  // Listening starts before the load, so the event cannot pass unheard.
  const complete = heard(viewer, 'geometryLoaded')
  viewer.load(url)
  await complete
  // The axes stand at 85 and 175 on the paper, so a view from 80 to 180 holds both.
  viewer.setViewFromViewBox([80, 60, 180, 220])
  viewer.loadExtension(ID)
  const measuring = viewer.getExtension(ID) as MeasureExtension
  measuring.setActive(true)
  await settled(viewer)
  return measuring
}

/** On the page, so many pixels beside a point of the paper. */
function beside(x: number, y: number, dx = 0, dy = 0): [number, number] {
  const place = viewer.worldToClient(new Vector3(100 + x, 100 + y, 0))
  return [Math.round(place.x + dx), Math.round(place.y + dy)]
}

const scaled = (scale: number) => new Matrix4().makeScale(scale, scale, scale)
/**
 * The rightmost matrix acts first: a turn by 30 degrees, a tilt by 90, then the scale. Turns keep
 * lengths, so 60 mm at 1:100 must still give 6 m.
 */
const section = scaled(1 / 100)
  .multiply(new Matrix4().makeRotationX(-Math.PI / 2))
  .multiply(new Matrix4().makeRotationZ(Math.PI / 6))

test.each([
  ['a site plan in 1:2000', scaled(1 / 2000), ['120.000 m', '200.000 m', '180.000 m']],
  ['a detail in 1:5', scaled(1 / 5), ['0.300 m', '0.500 m', '0.450 m']],
  ['a section at 30 degrees', section, ['6.000 m', '10.000 m', '9.000 m']],
])('%s is measured by mouse and by finger', async (_name, toSheet, [side, diagonal, axes]) => {
  const measuring = await open(toSheet)
  const distance = () => measuring.getMeasurement()?.distance
  const click = async (...place: [number, number]) => {
    await mouse.move(...place)
    await mouse.press(...place)
    // A hand is never quite still.
    await mouse.move(place[0] + 1, place[1], { button: 'left' })
    await mouse.release(place[0] + 1, place[1])
  }
  // A few pixels off the corners, so the exact length comes out only if the picks snap to them.
  await click(...beside(0, 0, 3, 2))
  await click(...beside(WIDTH, 0, -2, 3))
  await expect.poll(distance).toBe(side)

  // One that aims for long, and at once the next one.
  await touch(`${beside(0, 0, 6, -7)} | wait 300 | up | ${beside(WIDTH, HEIGHT, -7, 5)} | up`)
  // The diagonal of 60 x 80 mm is 100 mm, which makes 200 m in 1:2000.
  await expect.poll(distance).toBe(diagonal)
  // Both places, 27 and 51, lie in gaps between dashes (26 to 28 and 50 to 52), so the axis has to
  // be found as a whole. Their heights differ, yet 90 mm is expected: the distance between
  // parallel lines, not between the two touches.
  await touch(`${beside(-15, 27, 2, 0)} | up | ${beside(WIDTH + 15, 51, -2, 0)} | up`)
  await expect.poll(distance).toBe(axes)
})
