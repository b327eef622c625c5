/*
 * Drives a whole viewer through its controller with made-up mouse, touch, wheel and key input, and
 * runs the frames by hand. Most tests note a world point or the camera before the input, let
 * frames pass, and then check where that point is drawn or where the camera stands. Events alone
 * rarely move the camera, so a check that comes before a frame looks at the state from before the
 * input. Tests of views that move by themselves also replace the clock, so that their progress
 * doesn't depend on the machine.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { BoxViewer } from '../../../test/boxes/BoxViewer'
import { randomNumber } from '../../../test/fixtures/randomCamera'
import { MathUtils, Vector3 } from '../../foundation/three'
import { convertCoordsToWindow } from '../../navigation/convertCoordsToWindow'
import { ESCAPE_EVENT } from '../../shared/eventNames'
import { KeyCode } from '../../shared/keyCodes'
import { locate } from '../locate'
import type { InputOperation } from '../ToolInterface'

/** Client pixels. */
type Place = [x: number, y: number]

let viewer: BoxViewer

beforeEach(() => {
  // The helpers below divide client pixels by the size of the window, which is right only while
  // the viewer fills it from corner to corner.
  document.body.style.cssText = 'margin:0;height:100vh'
  viewer = new BoxViewer(document.body, { draws: false })
})

afterEach(() => {
  vi.useRealTimers()
  viewer.dispose()
})

function frames(count = 1): void {
  for (let i = 0; i < count; i++) viewer.frame(0)
}

/** `rotation` as the browser's gestures have it, in degrees. */
function fingers(type: string, a: Place, b: Place): void {
  // `scale` stays 1 and the deltas stay 0 whatever the fingers do. What differs from call to call
  // is the pointers, their middle and the rotation, so spread and way must come from those.
  const center = { x: (a[0] + b[0]) / 2, y: (a[1] + b[1]) / 2 }
  const pointers = [a, b].map(([clientX, clientY]) => ({ clientX, clientY }))
  // With y pointing down, a positive angle is a clockwise turn on the page, and level fingers with
  // `a` on the left give 0.
  const rotation = MathUtils.radToDeg(Math.atan2(b[1] - a[1], b[0] - a[0]))
  const event = {
    type,
    target: document.body,
    center,
    start: center,
    pointers,
    pointerType: 'touch' as const,
    rotation,
    deltaX: 0,
    deltaY: 0,
    scale: 1,
    preventDefault() {},
  }
  viewer.controller.distributeEvent('handleGesture', locate(event, center, viewer.canvas))
}

function mouse(operation: InputOperation, [x, y]: Place, button = 0, keys: MouseEventInit = {}): void {
  // The event is a "mousemove" for presses and releases too, since `operation` chooses the
  // handler. `locate` gets the place itself, so fractions of a pixel reach the canvas position.
  const event = new MouseEvent('mousemove', { clientX: x, clientY: y, ...keys })
  viewer.controller.distributeEvent(
    operation,
    locate(event, { x, y }, viewer.canvas) as never,
    button as never,
  )
}

function drag(places: Place[], button = 0, keys: MouseEventInit = {}): void {
  mouse('handleButtonDown', places[0] as Place, button, keys)
  // Each move gets a frame of its own, but none comes between the press and the first move. The
  // last frame lets the release take effect.
  for (const place of places.slice(1)) {
    mouse('handleMouseMove', place, button, keys)
    frames()
  }
  mouse('handleButtonUp', places.at(-1) as Place, button, keys)
  frames()
}

function key(
  operation: 'handleKeyDown' | 'handleKeyUp',
  keyCode: number,
  keys: KeyboardEventInit = {},
): void {
  viewer.controller.distributeEvent(operation, new KeyboardEvent('keydown', keys), keyCode)
}

/** What is drawn at a place, on the plane that faces the camera through what the place shows. */
function pointsUnder(places: Place[], middle: Place): Vector3[] {
  const { camera } = viewer
  const view = new Vector3().subVectors(camera.target, camera.position).normalize()
  // Over empty space the pivot gives the depth, as it does in `CameraMoves.takeHold` for a
  // perspective camera with an active pivot. With another depth the expected points would drift
  // from what the tool holds.
  const hit = viewer.utilities.getHitPoint(middle[0] / innerWidth, middle[1] / innerHeight)
  const plane = hit ?? viewer.navigation.getPivotPoint()
  return places.map(([x, y]) => {
    const at = (z: number) =>
      new Vector3((x / innerWidth) * 2 - 1, 1 - (y / innerHeight) * 2, z).unproject(camera)
    // The ray runs from the near plane to the far one through the same pixel. Unprojecting both
    // ends for each place suits both projections: perspective rays fan out, orthographic ones are
    // parallel.
    const near = at(-1)
    const ray = at(1).sub(near)
    return near.addScaledVector(ray, plane.clone().sub(near).dot(view) / ray.dot(view))
  })
}

function drawnAt(point: Vector3): Place {
  const { x, y } = point.clone().project(viewer.camera)
  // Undoes the conversion in `pointsUnder`: x from -1 to 1 becomes 0 to the full width, and y is
  // flipped, so 1 is the top edge.
  return [((x + 1) / 2) * innerWidth, ((1 - y) / 2) * innerHeight]
}

function expectDrawnAt(point: Vector3 | undefined, [x, y]: Place): void {
  const [drawnX, drawnY] = drawnAt(point as Vector3)
  expect(Math.hypot(drawnX - x, drawnY - y)).toBeLessThan(0.001)
}

describe.each(['toPerspective', 'toOrthographic'] as const)('%s', (project) => {
  beforeEach(() => {
    viewer.navigation[project]()
    // Without this flag the pivot doesn't count as active, and a hold on empty space would take
    // its depth from the near and far planes instead.
    viewer.navigation.setPivotSetFlag(true)
    frames()
  })

  // The line between the fingers keeps its direction in each case: (80, 20) becomes (160, 40),
  // (40, 80) becomes (100, 200) and (220, 60) becomes (110, 30). That leaves pan and zoom alone. A
  // turn would be enlarged by `ROLL_SCALE`, and the points would slip from under the fingers.
  test.each<[string, [Place, Place], [Place, Place]]>([
    [
      'in the middle',
      [
        [150, 340],
        [230, 360],
      ],
      [
        [110, 330],
        [270, 370],
      ],
    ],
    [
      'near an edge',
      [
        [20, 300],
        [60, 380],
      ],
      [
        [60, 340],
        [160, 540],
      ],
    ],
    [
      'closing over empty space',
      [
        [80, 40],
        [300, 100],
      ],
      [
        [140, 200],
        [250, 230],
      ],
    ],
  ])('what lies under two fingers stays there, %s', (_name, from, to) => {
    const points = pointsUnder(from, [(from[0][0] + from[1][0]) / 2, (from[0][1] + from[1][1]) / 2])
    const between = (i: 0 | 1, share: number): Place => [
      MathUtils.lerp(from[i][0], to[i][0], share),
      MathUtils.lerp(from[i][1], to[i][1], share),
    ]
    fingers('pinchstart', ...from)
    for (const share of [0.3, 0.5, 1]) {
      // The second one comes within the same frame.
      fingers('pinchmove', between(0, share - 0.1), between(1, share - 0.1))
      fingers('pinchmove', between(0, share), between(1, share))
      frames()
    }
    fingers('pinchend', ...to)
    frames()
    expectDrawnAt(points[0], to[0])
    expectDrawnAt(points[1], to[1])
  })

  test('a twist rolls the view about the middle of the fingers', () => {
    const up = viewer.navigation.getCameraUpVector()
    const [held] = pointsUnder([[100, 450]], [100, 450])
    fingers('panstart', [50, 450], [150, 450])
    // Both fingers stay 50 pixels from (100, 450), so neither spread nor middle changes and only
    // the turn is left.
    for (const degrees of [4, 10]) {
      const x = 50 * Math.cos(MathUtils.degToRad(degrees))
      const y = 50 * Math.sin(MathUtils.degToRad(degrees))
      fingers('panmove', [100 - x, 450 - y], [100 + x, 450 + y])
    }
    frames()
    expectDrawnAt(held, [100, 450])
    // The fingers turn by 10 degrees in all, which the roll scale makes 10 * 1.2 = 12.
    expect(MathUtils.radToDeg(viewer.navigation.getCameraUpVector().angleTo(up))).toBeCloseTo(12, 6)
  })

  test('the wheel zooms to what lies under the pointer', () => {
    const places: Place[] = [
      [40, 600],
      [187, 350],
      [350, 60],
    ]
    for (const place of places) {
      // Measured anew for each place, since the zoom before it has moved the camera.
      const [point] = pointsUnder([place], place)
      const distance = viewer.camera.position.distanceTo(point as Vector3)
      // The wheel input is a bare number, so the tool has to know the pointer's place from an
      // earlier move.
      mouse('handleMouseMove', place)
      viewer.controller.distributeEvent('handleWheelInput', -6)
      frames(12)
      expectDrawnAt(point, place)
      expect(viewer.camera.position.distanceTo(point as Vector3)).toBeLessThan(0.95 * distance)
      // Unlike a button or a touch, the wheel must not keep other tools from being chosen.
      expect(viewer.controller.getIsLocked()).toBe(false)
    }
  })

  test('fingers that spread on a trackpad zoom in, as far as they spread; a wheel with the control key does not', () => {
    // Browsers report a trackpad pinch as a wheel event with `ctrlKey` set, whether or not the key
    // is down. The mouse move in `scaleAfter` tells whether it really is.
    const pinch = new WheelEvent('wheel', { ctrlKey: true, deltaY: -5 })
    const scaleAfter = (keys: MouseEventInit, times = 1) => {
      const [point] = pointsUnder([[187, 350]], [187, 350]) as [Vector3]
      const { camera, navigation, controller } = viewer
      const depth = () => point.clone().sub(camera.position).dot(navigation.getEyeVector().normalize())
      const before = depth()
      mouse('handleMouseMove', [187, 350], 0, keys)
      // The wheel amount of 3 leads away and the event's `deltaY` of -5 leads nearer, so the
      // result shows which of them was used. Fifty pinches before one frame would add up to 2.5
      // times the depth at five hundredths each; `CameraMoves.dolly` lets one update cover at most
      // half the way.
      for (let i = 0; i < times; i++) controller.distributeEvent('handleWheelInput', 3, pinch)
      frames(12)
      return depth() / before
    }
    expect(scaleAfter({})).toBeCloseTo(0.95, 2)
    expect(scaleAfter({ ctrlKey: true })).toBeGreaterThan(1.05)
    // A slow frame leads past nothing.
    expect(scaleAfter({}, 50)).toBeGreaterThan(0.01)
  })

  test.each([
    ['right button', 2, {}],
    ['left button with SHIFT', 0, { shiftKey: true }],
  ])('the scene follows the %s, however slow', (_name, button, keys) => {
    // Forty steps of 0.3 pixels reach only 161.7. Fractions lost in each frame would add up and
    // leave the point behind the pointer.
    const steps = Array.from({ length: 40 }, (_, i): Place => [150 + i * 0.3, 350])
    const [point] = pointsUnder([[150, 350]], [150, 350])
    drag([...steps, [220, 420]], button, keys)
    expectDrawnAt(point, [220, 420])
  })
})

test('half the width of the window turns the view by 2.5 radians about the pivot, without a ray', () => {
  const { camera, asked } = viewer
  const pivot = new Vector3(5, 0, 5)
  viewer.navigation.setPivotPoint(pivot)
  const eye = camera.position.clone()
  const rays = asked.rays
  const width = 0.5 / convertCoordsToWindow(1, 1).x
  drag([
    [10, 300],
    [10 + width / 3, 300],
    [10 + width, 300],
  ])
  // The eye is taken relative to the pivot, turned about the upright axis and put back. The drag's
  // two unequal steps must add up to the same turn as one.
  const expected = eye
    .sub(pivot)
    .applyAxisAngle(new Vector3(0, 1, 0), -2.5)
    .add(pivot)
  expect(camera.position.distanceTo(expected)).toBeLessThan(1e-9)
  // Only panning modes look for a hit when they take hold. An orbit that asked for one would pay
  // for a ray it has no use for.
  expect(asked.rays).toBe(rays)
})

test('with the pivot behind the camera, the view turns about its target; then the pivot is back', () => {
  const { camera, navigation } = viewer
  const behind = camera.position.clone().multiplyScalar(2)
  navigation.setPivotPoint(behind)
  const distance = camera.position.distanceTo(camera.target)
  const target = camera.target.clone()
  drag([
    [100, 300],
    [180, 320],
  ])
  // A fixed target at an unchanged distance means that the turn went about the target. It served
  // as temporary pivot, and closing the interaction removes it again.
  expect(camera.target.distanceTo(target)).toBeLessThan(1e-9)
  expect(camera.position.distanceTo(target)).toBeCloseTo(distance, 9)
  expect(navigation.getPivotPoint()).toEqual(behind)
  expect(navigation.getPivotSetFlag()).toBe(false)
})

test('a free orbit from the middle of the window to its edge turns the view round', () => {
  const { camera, controller } = viewer
  // With the eye level with the pivot at the origin, half a turn about the upright axis ends
  // exactly at the opposite point, the negated eye.
  const eye = camera.position.clone().setY(0)
  viewer.navigation.setView(eye, new Vector3())
  viewer.navigation.setPivotPoint(new Vector3())
  controller.activateTool('freeorbit')
  frames()
  drag([
    [innerWidth / 2, innerHeight / 2],
    [innerWidth, innerHeight / 2],
  ])
  expect(camera.position.distanceTo(eye.negate())).toBeLessThan(1e-9)
})

test('a pinch right after a drag, before the next frame, is a pinch', () => {
  mouse('handleButtonDown', [100, 300])
  frames()
  // No frame follows the release, so the drag has ended but is not closed, and its last 20 pixels
  // are still waiting. `Interaction.start` must close it and drop them before the touch begins, or
  // they would turn the view.
  mouse('handleButtonUp', [120, 300])
  const view = viewer.navigation.getEyeVector()
  const eye = viewer.camera.position.clone()
  fingers('pinchstart', [100, 300], [200, 300])
  fingers('pinchmove', [50, 300], [250, 300])
  frames()
  expect(viewer.camera.position.distanceTo(eye)).toBeGreaterThan(1)
  expect(viewer.navigation.getEyeVector().angleTo(view)).toBeLessThan(1e-6)
})

test.each([
  ['lost focus', {}],
  ['lost focus', { shiftKey: true }],
  ['escape', {}],
])('%s ends a drag with %o', (how, keys) => {
  const { controller, camera } = viewer
  mouse('handleButtonDown', [100, 300], 0, keys)
  mouse('handleMouseMove', [140, 300], 0, keys)
  frames()
  // The frame before has locked the controller for the held button, so another tool is refused
  // until the interaction is closed.
  expect(controller.activateTool('pan')).toBe(false)
  if (how === 'escape') viewer.fireEvent({ type: ESCAPE_EVENT })
  else controller.distributeEvent('handleBlur', new Event('blur'))
  frames()
  expect(controller.activateTool('pan')).toBe(true)
  const eye = camera.position.clone()
  // No release was ever sent. A drag that had survived would follow this move.
  mouse('handleMouseMove', [300, 500], 0, keys)
  frames()
  expect(camera.position).toEqual(eye)
})

test('a drawing is panned by one finger, and the wheel zooms on its ground', () => {
  const { navigation, camera } = viewer
  navigation.toOrthographic()
  navigation.setIs2D(true)
  navigation.setView(new Vector3(0, 0, 50), new Vector3())
  frames()
  const [point] = pointsUnder([[100, 300]], [100, 300])
  drag([
    [100, 300],
    [200, 400],
  ])
  expectDrawnAt(point, [200, 400])
  // Panning keeps the height above the drawing, and so the size at which it is shown.
  expect(camera.position.z).toBe(50)

  viewer.controller.distributeEvent('handleWheelInput', -3)
  // No frame has run since the wheel input, so the event itself must have set the pivot.
  expect(navigation.getPivotSetFlag()).toBe(true)
})

test('move keys act while they are held, speed keys change how fast', () => {
  const { camera, gyrel } = viewer
  const eye = () => camera.position.clone()
  mouse('handleMouseMove', [187, 350])
  // DOWN fills the slot that `MoveKeys` reads as `near`. Unless zoom is reversed, that gives a
  // depth of 0 - 1 = -1, which is a move towards the scene.
  key('handleKeyDown', KeyCode.DOWN)
  const start = eye()
  frames(3)
  key('handleKeyUp', KeyCode.DOWN)
  // Movement may run on a little after the key is up. Once these frames are over, one more must
  // leave the camera exactly where it is.
  frames(20)
  const end = eye()
  expect(end.length()).toBeLessThan(start.length())
  frames()
  expect(eye()).toEqual(end)

  for (let i = 0; i < 3; i++) key('handleKeyDown', KeyCode.EQUALS)
  // Each press makes it a tenth faster, and 1.1 cubed is 1.331.
  expect(gyrel.orbitMultiplier).toBeCloseTo(5 * 1.331, 9)
  key('handleKeyDown', KeyCode.ZERO)
  expect(gyrel.orbitMultiplier).toBe(5)
})

test('the end of a drag that another tool has taken moves nothing', () => {
  drag([
    [100, 200],
    [130, 210],
  ])
  const before = viewer.camera.position.clone()
  // This release has no press of its own. `Interaction.end` ignores a trigger that isn't the
  // running one, so the long way from (130, 210) must not count as movement.
  mouse('handleButtonUp', [300, 500])
  frames()
  expect(viewer.camera.position).toEqual(before)
})

test('many mouse moves highlight once a frame', () => {
  for (let x = 0; x < 50; x++) mouse('handleMouseMove', [x, 300])
  frames(3)
  // The count covers all three frames, so those without a new move must not ask again.
  expect(viewer.asked).toMatchObject({ rollovers: 1 })
})

test('nothing stays highlighted once the mouse has left the canvas', () => {
  const highlight = vi.spyOn(viewer, 'rolloverObjectNode')
  mouse('handleMouseMove', [20, 300])
  // No frame has come since the move, so its highlight is still due. Leaving must cancel it, or
  // the next frame would light up an object after the clearing call with -1.
  viewer.canvasWrap.dispatchEvent(new MouseEvent('mouseleave'))
  frames()
  expect(highlight).toHaveBeenCalledExactlyOnceWith(-1)
  expect(viewer.asked).toMatchObject({ rollovers: 0 })
})

describe('while the view goes somewhere by itself', () => {
  /** Asks for a view, and shows the frames of its way there on a slow machine. */
  function goHome(meanwhile: () => void): void {
    viewer.navigation.setRequestHomeView(true)
    // This frame starts the journey, so `meanwhile` acts while the camera is on its way. The four
    // steps below then take it through one second.
    frames()
    meanwhile()
    for (let i = 0; i < 4; i++) {
      vi.advanceTimersByTime(250)
      frames()
    }
  }

  beforeEach(() => {
    // The clock stands still until a test advances it, so how far a journey has come depends on
    // the steps alone.
    vi.useFakeTimers({ toFake: ['performance', 'requestAnimationFrame', 'cancelAnimationFrame'] })
  })

  test('the wheel that still turns does not carry it past', () => {
    const home = viewer.camera.position.clone()
    mouse('handleMouseMove', [187, 350])
    viewer.controller.distributeEvent('handleWheelInput', 9)
    // One turn of the wheel comes before the request and one during the journey. Neither may leave
    // a remainder that moves the camera after its arrival.
    goHome(() => viewer.controller.distributeEvent('handleWheelInput', 9))
    frames(12)
    expect(viewer.camera.position).toEqual(home)
  })

  test('fingers hold what lies between them when it has arrived', () => {
    const { navigation } = viewer
    navigation.setView(navigation.getPosition().multiplyScalar(5), navigation.getTarget())
    frames()
    goHome(() => {
      fingers('pinchstart', [150, 350], [220, 350])
      fingers('pinchmove', [140, 350], [230, 350])
    })
    // Measured only after the arrival, when `Interaction` takes hold anew. The middle, 185, moves
    // to (210, 400) while the spread doubles from 90 to 180.
    const [point] = pointsUnder([[185, 350]], [185, 350])
    fingers('pinchmove', [120, 400], [300, 400])
    frames()
    expectDrawnAt(point, [210, 400])
  })

  test('a drag that begins on its way leaves it the new pivot', () => {
    const { camera, navigation, gyrel } = viewer
    const { pivot } = gyrel.homeVector
    // This old pivot lies behind the camera, where a drag would normally borrow the target and put
    // the old pivot back at its end. During a journey the hold has to wait, or that would
    // overwrite the pivot which the home view brings.
    navigation.setPivotPoint(camera.position.clone().multiplyScalar(2))
    frames()
    goHome(() => mouse('handleButtonDown', [100, 300]))
    const distance = camera.position.distanceTo(pivot)
    const eye = camera.position.clone()
    mouse('handleMouseMove', [180, 300])
    frames()
    expect(camera.position.distanceTo(eye)).toBeGreaterThan(1)
    mouse('handleButtonUp', [180, 300])
    frames()
    expect(navigation.getPivotPoint()).toEqual(pivot)
    expect(camera.position.distanceTo(pivot)).toBeCloseTo(distance, 9)
  })
})

test('whatever the user does, both cameras agree after each frame', () => {
  vi.useFakeTimers({ toFake: ['performance', 'requestAnimationFrame', 'cancelAnimationFrame'] })
  const { camera, gyrel, navigation } = viewer
  const place = (): Place => [Math.abs(randomNumber()) * innerWidth, Math.abs(randomNumber()) * innerHeight]
  const moves: Record<string, () => void> = {
    orbit: () => drag([place(), place(), place()]),
    pan: () => drag([place(), place()], 2),
    dolly: () => drag([place(), place()], 2, { altKey: true }),
    wheel: () => viewer.controller.distributeEvent('handleWheelInput', 6 * randomNumber()),
    pinch: () => {
      fingers('pinchstart', place(), place())
      fingers('pinchmove', place(), place())
      frames()
      fingers('pinchend', place(), place())
    },
    fit: () => navigation.setRequestFitToView(true),
    home: () => navigation.setRequestHomeView(true),
    keys: () => {
      key('handleKeyDown', KeyCode.LEFT)
      frames()
      key('handleKeyUp', KeyCode.LEFT)
    },
    flat: () => navigation.toOrthographic(),
    deep: () => navigation.toPerspective(),
  }
  const names = Object.keys(moves)
  const done: string[] = []
  // A fit or a journey home may still be under way when the next move begins, as only one
  // animation frame passes in between. Such overlaps are what the random order is there to find.
  for (let i = 0; i < 400; i++) {
    const name = names[Math.floor(Math.abs(randomNumber()) * names.length)] as string
    done.push(name)
    moves[name]?.()
    vi.advanceTimersToNextFrame()
    frames()
    // The last six moves go into the message, since a failure may stem from an earlier move than
    // the latest.
    const after = `after ${done.slice(-6)}`
    expect(gyrel.camera.isPerspective, after).toBe(camera.isPerspective)
    for (const field of ['position', 'target', 'pivot'] as const) {
      expect(gyrel.camera[field]?.distanceTo(camera[field] as Vector3), `${field} ${after}`).toBeLessThan(
        1e-9,
      )
    }
    // Coarser than the limit for positions, because the angle comes from an arc cosine near 1,
    // where a rounding error of 1e-16 already shows as about 1e-8.
    expect(gyrel.camera.quaternion.angleTo(camera.quaternion), after).toBeLessThan(1e-6)
  }
})
