/*
 * Drives TransformControls with made-up pointer events before random cameras. stage attaches a
 * gizmo to a turned square and returns inWorld, which leads from the gizmo's coordinates to the
 * world, and over, which leads from there to the pointer. The tests chain the two to put the
 * pointer on a handle, then compare where the square or its normal ends up. As handles may hide
 * one another from a random camera, some rounds are skipped, and a count or a set at the end makes
 * sure that enough were left.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { randomCamera, randomVector } from '../../../../test/fixtures/randomCamera'
import type { Viewer3D } from '../../../core/Viewer3D'
import { clientToViewport, viewportToRay } from '../../../engine/Picking'
import { Euler, Mesh, PlaneGeometry, type Ray, Scene, Vector3 } from '../../../foundation/three'
import type { ViewportPoint } from '../../../shared/screenSpaces'
import { snapAngle } from './drags'
import { TransformControls, type TransformMode } from './TransformControls'

beforeAll(() => {
  // Pictures are left out.
  vi.stubGlobal('Image', class {})
  // Vitest runs what beforeAll returns once the tests of the file are done.
  return () => vi.unstubAllGlobals()
})

const DEGREE = Math.PI / 180
type Triple = [number, number, number]

/** A gizmo at a turned square, before a random camera. Every second one is orthographic. */
function stage(mode: TransformMode, round: number) {
  const { camera, navigation } = randomCamera()
  if (round % 2) navigation.toOrthographic()
  navigation.updateCamera()
  const rect = navigation.getScreenViewport()
  const canvas = { getBoundingClientRect: () => rect } as HTMLCanvasElement
  const engine = {
    clientToViewport: (x: number, y: number) => clientToViewport(canvas, { x, y }),
    viewportToRay: (point: ViewportPoint, ray?: Ray) => viewportToRay(camera, point, ray),
  }
  const controls = new TransformControls(
    { engine, navigation, canvas, getCamera: () => camera } as unknown as Viewer3D,
    mode,
  )
  const scene = new Scene().add(controls)

  const square = new Mesh(new PlaneGeometry(4, 2))
  const parent = new Mesh().add(square)
  for (const { rotation } of [parent, square]) rotation.copy(new Euler(...randomVector(3)))
  parent.position.copy(randomVector(20))
  // A sixth of the viewing distance keeps the gizmo near what the camera looks at.
  const middle = randomVector(camera.position.distanceTo(camera.target) / 6).add(camera.target)
  // The parent has to be turned and placed before this, since the square's position is given in
  // its coordinates.
  square.position.copy(parent.worldToLocal(middle.clone()))
  controls.attach(square)

  // Follows the gizmo: the same place gives another point of the world once the gizmo has moved or
  // turned.
  const inWorld = (...place: Triple) => controls.localToWorld(new Vector3(...place))
  /** Where the pointer is over a point of the world. */
  const over = (point: Vector3) => {
    const { x, y } = point.clone().project(camera)
    const { left, top, width, height } = rect
    // project gives -1 to 1 with y upwards, while client coordinates grow downwards. An x of 0
    // becomes left + width / 2 - 0.5.
    return { clientX: left + ((x + 1) * width) / 2 - 0.5, clientY: top + ((1 - y) * height) / 2 - 0.5 }
  }
  // The direction to the viewer. With perspective it starts at the gizmo, and without it is the
  // same for the whole view.
  const eye = camera.position
    .clone()
    .sub(camera.isPerspective ? middle : camera.target)
    .normalize()
  return { camera, controls, square, scene, inWorld, over, eye }
}

const rounds = Array.from({ length: 60 }, (_, round) => round)

type Row = [reach: (t: number) => number, place: (t: number, u: number) => Triple]
/**
 * Sine and cosine of an angle from -27 to 27 degrees.
 */
const tilted = (t: number) => [Math.sin((t - 0.5) * 54 * DEGREE), Math.cos((t - 0.5) * 54 * DEGREE)]
const slim = () => 0.15
/**
 * 0.05 at the near end and 0.25 at the far one, which the factor of 130 below turns into 6.5 and
 * 32.5 pixels.
 */
const wide = (t: number) => 0.05 + 0.2 * t

/** Where handles are, along them and across from 0 to 1, and from how far they catch the pointer. 1 is 100 pixels, and a little more nearer to the eye. */
const HANDLES: Partial<Record<TransformMode, Record<string, Row>>> = {
  transrotate: {
    Z: [slim, (t) => [0, 0, 0.2 + 0.6 * t]],
    RX: [slim, (t) => [0, tilted(t)[0], tilted(t)[1]]],
    RY: [slim, (t) => [tilted(t)[0], 0, tilted(t)[1]]],
  },
  translate: {
    X: [wide, (t) => [0.2 + 0.9 * t, 0, 0]],
    Y: [wide, (t) => [0, 0.2 + 0.9 * t, 0]],
    Z: [wide, (t) => [0, 0, 0.2 + 0.9 * t]],
    XY: [slim, (t, u) => [0.1 + 0.19 * t, 0.1 + 0.19 * u, 0]],
    YZ: [slim, (t, u) => [0, 0.1 + 0.19 * t, 0.1 + 0.19 * u]],
    XZ: [slim, (t, u) => [0.1 + 0.19 * t, 0, 0.1 + 0.19 * u]],
    XYZ: [() => 0.2, () => [0, 0, 0]],
  },
}
/** Squares are seen from one side only. */
const FRONTS: Record<string, Triple> = { XY: [0, 0, 1], YZ: [1, 0, 0], XZ: [0, 1, 0] }

test.each(Object.entries(HANDLES))('%s: the pointer names the handle that it is over', (mode, handles) => {
  const seen = new Set<string>()
  const steps = Array.from({ length: 11 }, (_, step) => step / 10)
  for (const round of rounds) {
    const { controls, inWorld, over, eye } = stage(mode as TransformMode, round)
    const spots = Object.entries(handles).flatMap(([name, [reach, place]]) =>
      steps.flatMap((t) =>
        steps.map((u) => ({ name, reach: 130 * reach(t), ...over(inWorld(...place(t, u))) })),
      ),
    )
    // Only one spot in seven is checked, but all of them count as neighbours.
    for (const spot of spots.filter((_, i) => i % 7 === 0)) {
      const isNear = (other: (typeof spots)[0]) =>
        Math.hypot(other.clientX - spot.clientX, other.clientY - spot.clientY) < other.reach
      // Where another handle may catch the pointer as well, the answer isn't certain.
      if (spots.some((other) => other.name !== spot.name && isNear(other))) continue
      // Only the three squares have an entry. A spot on one that is seen from behind is skipped.
      const front = FRONTS[spot.name]
      if (
        front &&
        inWorld(...front)
          .sub(controls.position)
          .dot(eye) < 0
      )
        continue
      expect([controls.onPointerHover(spot), controls.axis]).toEqual([true, spot.name])
      seen.add(spot.name)
    }
  }
  // Around the middle there is always something near.
  seen.add('XYZ')
  // Fails if the skips above have left a handle without a single check.
  expect([...seen]).toEqual(expect.arrayContaining(Object.keys(handles)))
})

/** Handles with a place on each, and the axes along which they move. */
const PUSHES: [TransformMode, string, Triple, Triple][] = [
  ['transrotate', 'Z', [0, 0, 0.5], [0, 0, 1]],
  ['translate', 'X', [0.8, 0, 0], [1, 0, 0]],
  ['translate', 'Y', [0, 0.8, 0], [0, 1, 0]],
  ['translate', 'Z', [0, 0, 0.8], [0, 0, 1]],
  ['translate', 'XY', [0.2, 0.2, 0], [1, 1, 0]],
  ['translate', 'YZ', [0, 0.2, 0.2], [0, 1, 1]],
  ['translate', 'XZ', [0.2, 0, 0.2], [1, 0, 1]],
  ['translate', 'XYZ', [0, 0, 0], [1, 1, 1]],
]

test.each(PUSHES)('%s %s keeps to its axes, and under the pointer', (mode, handle, place, axes) => {
  let count = 0
  for (const round of rounds) {
    const { controls, square, inWorld, over, eye } = stage(mode, round)
    const held = inWorld(...place)
    controls.onPointerHover(over(held))
    if (controls.axis !== handle) continue
    // A 0 among the axes takes that direction out of the push, so the square is only asked to go
    // where the handle lets it.
    const way = randomVector(1).multiply(new Vector3(...axes))
    // The difference of two points, so it has the turn and the size of the gizmo in it, but not
    // its place.
    const to = inWorld(...way.toArray()).sub(controls.position)
    // What moves freely stays as far from the eye.
    if (handle === 'XYZ') to.projectOnPlane(eye)
    // Seen from the end, an arrow doesn't move.
    if (Math.abs(to.clone().normalize().dot(eye)) > 0.9) continue
    // A copy, since the drag changes the position itself.
    const before = controls.position.clone()
    controls.onPointerDown(over(held))
    if (!controls.onPointerMove(over(held.clone().add(to)))) continue
    // The allowance grows with the distance from the origin, as rounding does.
    expect(square.getWorldPosition(new Vector3()).sub(before).distanceTo(to)).toBeLessThan(
      1e-6 * before.length(),
    )
    count++
  }
  expect(count).toBeGreaterThan(5)
})

test('a unit of the gizmo is 100 pixels high', () => {
  for (const round of rounds) {
    const { camera, controls, over } = stage('translate', round)
    // A unit of the gizmo in the world, laid along the camera's own up, so that no part of it is
    // lost to the view's depth.
    const up = new Vector3(0, controls.scale.y, 0).applyQuaternion(camera.quaternion)
    const [low, high] = [over(controls.position), over(up.add(controls.position))]
    expect(low.clientY - high.clientY).toBeCloseTo(100, 4)
  }
})

test.each([
  [87, 90],
  [84, 84],
  [-3, 0],
  [176, 180],
  [135, 135],
])('a turn of %i degrees becomes %i', (turn, shown) => {
  // 87 is 3 away from a right angle and is caught within 5, while 84 is 6 away and stays.
  expect(snapAngle(turn * DEGREE, 90 * DEGREE, 5 * DEGREE) / DEGREE).toBeCloseTo(shown)
  // Without a step to catch at, the angle comes back exactly as it was.
  expect(snapAngle(turn * DEGREE, null, 5 * DEGREE)).toBe(turn * DEGREE)
})

test.each(['RX', 'RY'])('%s turns the square with the pointer, and catches at a right angle', (handle) => {
  let count = 0
  const place = (angle: number): Triple => {
    const [out, up] = [Math.sin(angle * DEGREE), Math.cos(angle * DEGREE)]
    return handle === 'RX' ? [0, out, up] : [out, 0, up]
  }
  for (const round of rounds) {
    const { controls, inWorld, over } = stage('transrotate', round)
    controls.setSnap(90 * DEGREE, 5 * DEGREE)
    // The press is at 20 degrees, so 60 makes a turn of 40, and 107 one of 87, which is caught at
    // 90. The points are worked out before the press, because inWorld turns along with the gizmo.
    const [from, free, caught, right] = [20, 60, 107, 90].map((angle) => inWorld(...place(angle)))
    const middle = controls.position.clone()
    const normalAt = (angle: number) =>
      inWorld(...place(angle))
        .sub(middle)
        .normalize()
    const [normalOfFree, normalOfRight] = [normalAt(40), right.sub(middle).normalize()]
    controls.onPointerDown(over(from))
    // No hover goes before, so the press itself has chosen the handle.
    if (controls.axis !== handle) continue
    controls.onPointerMove(over(free))
    expect(controls.normal.distanceTo(normalOfFree)).toBeLessThan(1e-6)
    controls.onPointerMove(over(caught))
    expect(controls.normal.distanceTo(normalOfRight)).toBeLessThan(1e-6)
    count++
  }
  expect(count).toBeGreaterThan(20)
})

/** With the arrow across the view, and the middle of it. */
function arrowAcross(round: number) {
  const set = stage('transrotate', round)
  const { camera, controls, square, inWorld, over } = set
  // lookAt turns the square's +Z, along which the arrow points, to the right of the view.
  square.lookAt(new Vector3(1, 0, 0).applyQuaternion(camera.quaternion).add(controls.position))
  // inWorld goes by the gizmo, which has to follow the square before the arrow's place is read.
  controls.update()
  return { ...set, arrow: over(inWorld(0, 0, 0.5)) }
}

test.each(rounds.slice(0, 4))('only what has been grasped moves (%i)', (round) => {
  const { controls, square, arrow, eye, inWorld, over } = arrowAcross(round)
  const before = square.position.clone()
  const beside = { clientX: arrow.clientX, clientY: arrow.clientY + 18 }
  // Gives the answers to the press and the move, and whether the square has left its place. The
  // arrow is hovered over first each time, so a refused press beside it shows that the hover alone
  // doesn't count.
  const drag = (...press: Parameters<TransformControls['onPointerDown']>) => {
    controls.onPointerHover(arrow)
    const answers = [controls.onPointerDown(...press), controls.onPointerMove({ clientX: 300, clientY: 200 })]
    controls.onPointerUp()
    return [...answers, square.position.distanceTo(before) > 0]
  }
  expect(drag({ ...arrow, button: 2 })).toEqual([false, false, false])
  expect(drag(arrow, 2)).toEqual([false, false, false])
  expect(drag(beside)).toEqual([false, false, false])
  // Towards the eye, a pixel would stand for metres. The arcs would be before the arrow.
  controls.showRotationGizmos(false)
  // This only turns the square, so its position can still be compared with the one from the start.
  square.lookAt(controls.position.clone().add(eye))
  controls.update()
  // The arrow is grasped, but the move is refused.
  expect(drag(over(inWorld(0, 0, 0.5)))).toEqual([true, false, false])

  // The 18 pixels that put a mouse press beside the arrow are still within reach of a touch, which
  // comes as a list of pointers.
  const again = arrowAcross(round + 4)
  const { clientX, clientY } = again.arrow
  // A finger has left its place before it drags.
  expect(again.controls.onPointerDown({ pointers: [{ clientX, clientY: clientY + 18 }] })).toBe(true)
  expect(again.controls.axis).toBe('Z')
})

test('a turn that is cut short leaves nothing behind', () => {
  const { controls, square, scene, inWorld, over, arrow } = arrowAcross(0)
  // 0.3 radians are about 17 degrees, which is on the arc of RX. Moving from there to the arrow
  // turns the square back by as much.
  const place = over(inWorld(0, Math.sin(0.3), Math.cos(0.3)))
  const heard: string[] = []
  for (const type of ['mouseDown', 'mouseUp', 'change', 'objectChange'] as const) {
    controls.addEventListener(type, () => heard.push(type))
  }
  controls.onPointerHover(place)
  controls.onPointerDown(place)
  controls.onPointerMove(arrow)
  // During a turn, RotationMarks has one group beside the gizmo and another inside it, hence 2 and
  // 2.
  expect([scene.children.length, controls.children.length]).toEqual([2, 2])
  // Comes in the middle of the drag, with no release of the pointer before it.
  controls.detach()
  expect([scene.children, controls.children]).toEqual([[controls], [controls.gizmo]])
  // The first change belongs to the hover. mouseUp comes from detach, so whoever heard mouseDown
  // hears the end of the drag too.
  expect(heard).toEqual(['change', 'mouseDown', 'change', 'objectChange', 'mouseUp'])
  controls.attach(square)
  // A new press is accepted, so the drag that was cut short doesn't stand in its way.
  expect(controls.onPointerDown(over(inWorld(0, 0, 0.5)))).toBe(true)
})
