/*
 * Drives the navigation cube in a real page with mouse and finger events, and checks what comes of
 * it: the face clicked last, the direction and up vector of the view, the menu commands run, and
 * the pixels drawn. The shared setup makes a new viewer and cube for each test and then moves the
 * cube's element. Places are given in the units of the controls' plane, and `at` turns them into
 * page pixels. Since a click starts a transition over several frames, tests await `settled` before
 * they measure the view. The menu tests replace the commands by spies, so there only the calls
 * count.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { BoxViewer } from '../../../test/boxes/BoxViewer'
import { mouse, touch } from '../../../test/hands'
import { setLanguage } from '../../foundation/i18n'
import { runtime } from '../../foundation/runtime'
import { DDSLoader, Vector3 } from '../../foundation/three'
import type { GlimmetWebGLRenderer } from '../../render/GlimmetWebGLRenderer'
import { Cubrix } from './Cubrix'

const SIZE = 150
/**
 * The cube is made while its element is still at 0, 0. If `CubeInput` remembered that first
 * rectangle, clicks would miss by 150 and 80 pixels.
 */
const LEFT = 150
const TOP = 80
/** In the plane of the controls, half the cube's element is 350 high. */
const UNIT = SIZE / 2 / 350.1

let viewer: BoxViewer
let place: HTMLElement
let cube: Cubrix

beforeEach(() => {
  vi.spyOn(navigator, 'maxTouchPoints', 'get').mockReturnValue(5)
  runtime.JOV_RESOURCE_ROOT = '/'
  document.body.style.cssText = 'margin:0;height:100vh'
  viewer = new BoxViewer(document.body, { draws: false })
  viewer.run()
  place = document.createElement('div')
  place.style.cssText = `position:absolute;left:0;top:0;width:${SIZE}px;height:${SIZE}px`
  viewer.container.append(place)
  cube = new Cubrix('', viewer.gyrel, place, 'res/locales/en/')
  // As when the page has scrolled since.
  Object.assign(place.style, { left: `${LEFT}px`, top: `${TOP}px` })
})

afterEach(() => {
  cube.dtor()
  viewer.dispose()
  runtime.logger = null
})

/** A place on the page for one beside the cube's middle; y counts up. */
function at(x: number, y: number): [number, number] {
  // The right arrow at (180, 0) lies 38.6 pixels from the middle, so it becomes (264, 155) on the
  // page.
  return [Math.round(LEFT + SIZE / 2 + x * UNIT), Math.round(TOP + SIZE / 2 - y * UNIT)]
}

const click = async (x: number, y: number, button: 'left' | 'right' = 'left') => {
  await mouse.move(x, y)
  await mouse.press(x, y, { button })
  await mouse.release(x, y, { button })
}

const frame = () => new Promise((done) => requestAnimationFrame(done))

/**
 * At least three frames pass even if nothing moves yet, so a transition that begins a little late
 * is still caught. Setting the elapsed time to the full duration lets the next step finish the
 * turn.
 */
async function settled(): Promise<void> {
  const { navigation, gyrel } = viewer
  do {
    // The last step of a transition leads all the way.
    if (gyrel.currentlyAnimating) gyrel.elapsedTime = gyrel.shotParams.duration
    for (let i = 0; i < 3; i++) await frame()
  } while (navigation.getTransitionActive() || navigation.getRequestHomeView() || gyrel.currentlyAnimating)
}

/** At once, without a transition. */
function show(region: string): void {
  // Goes past the cube's input, so `currentFace` stays as it was and a test can tell a real click
  // from this preparation.
  const { gyrel } = viewer
  gyrel.calculateCubeTransform(region)
  gyrel.elapsedTime = 1
  gyrel.sphericallyInterpolateTransition()
}

const ahead = () => viewer.navigation.getEyeVector().normalize()
const FRONT = new Vector3(0, 0, -1)
const FROM_RIGHT = new Vector3(-1, 0, 0)

describe('mouse and fingers', () => {
  beforeEach(async () => {
    show('front')
    await settled()
    // Neither the face in view nor the target of any case below. If it is still 'back' afterwards,
    // no click was carried out; and an arrow that started from it, not from the view, would lead
    // elsewhere.
    cube.currentFace = 'back'
  })

  // The expected directions need no unit length, since only the angle to them is measured: (-1, 0,
  // -1) is the look at the edge between front and right.
  test.each<[string, act: () => Promise<void>, region: string, ahead: Vector3]>([
    ['a click on the edge to the right', () => click(...at(120, 0)), 'front,right', new Vector3(-1, 0, -1)],
    [
      'a click on the right arrow, whatever was clicked before',
      () => click(...at(180, 0)),
      'right',
      FROM_RIGHT,
    ],
    ['a tap on a hidden arrow', () => touch(`${at(0, 180)} | up`), 'top', new Vector3(0, -1, 0)],
    [
      'a tap that trembles',
      async () => {
        const [x, y] = at(0, 0)
        // Both moves are measured from the press, 2.8 and 1.4 pixels away. That is below the 6 a
        // finger may slip, so the release still clicks.
        await touch(`${x},${y} | ${x + 2},${y - 2} | ${x - 1},${y + 1} | up`)
      },
      'front',
      FRONT,
    ],
    ['a click beside all controls', () => click(...at(-180, -180)), 'back', FRONT],
    ['a touch that the phone takes over', () => touch(`${at(0, 180)} | cancel`), 'back', FRONT],
  ])('%s', async (_, act, region, direction) => {
    await act()
    await settled()
    expect(cube.currentFace).toBe(region)
    expect(ahead().angleTo(direction)).toBeLessThan(1e-3)
    // Nothing goes on after the release.
    await mouse.move(20, 400, { button: 'left' })
    await settled()
    expect(ahead().angleTo(direction)).toBeLessThan(1e-3)
  })

  test('a drag turns the building all over the page, and clicks nothing', async () => {
    const [x, y] = at(0, 0)
    // Ends far outside the cube's element; the turn goes on because the moves are heard on the
    // document.
    await mouse.drag([x, y], [40, 300])
    await settled()
    expect(ahead().angleTo(FRONT)).toBeGreaterThan(0.3)
    expect(cube.currentFace).toBe('back')

    show('front')
    await settled()
    // Five pixels are still a slip. Without "up" the finger stays down, and the next two calls
    // continue the same gesture.
    await touch(`${x},${y} | ${x + 5},${y}`)
    expect(ahead().angleTo(FRONT)).toBeLessThan(1e-3)
    // At 7 pixels the drag is recognised and only its starting place is set, so the step to 8
    // turns the view by one pixel, not by eight.
    await touch(`${x + 7},${y} | ${x + 8},${y}`)
    // Begins where it was recognised: no jump.
    expect(ahead().angleTo(FRONT)).toBeLessThan(0.02)
    await touch('> 60,300 | up')
    expect(ahead().angleTo(FRONT)).toBeGreaterThan(0.3)
    expect(cube.currentFace).toBe('back')

    // A release in another window is never heard.
    await mouse.press(x, y)
    await mouse.move(x - 20, y, { button: 'left' })
    // No button is held in this move, which ends the gesture; the later moves must then leave the
    // view alone.
    await mouse.move(x - 20, y)
    const turned = ahead()
    await mouse.move(40, 300)
    expect(ahead()).toEqual(turned)
    await mouse.release(40, 300)
  })

  test('a roll arrow turns the picture by a quarter, and a click on the face levels it', async () => {
    await click(...at(220, 120))
    await settled()
    // With up at (0, 1, 0) and the view along (0, 0, -1), up × ahead is (-1, 0, 0): the world's
    // left is now at the top, a clockwise turn.
    expect(viewer.navigation.getCameraUpVector().angleTo(new Vector3(-1, 0, 0))).toBeLessThan(1e-3)
    await click(...at(0, 0))
    await settled()
    expect(viewer.navigation.getCameraUpVector().angleTo(new Vector3(0, 1, 0))).toBeLessThan(1e-3)
  })

  test('a click counts before the first drawing, too', async () => {
    cube.dtor()
    show('right')
    await settled()
    cube = new Cubrix('', viewer.gyrel, place, '')
    const [clientX, clientY] = at(0, 0)
    const event = { clientX, clientY, bubbles: true }
    // Both events are dispatched without an await, so no frame can be drawn between the new cube
    // and its click. `currentFace` is set at the release, before the turn has run.
    place.dispatchEvent(new MouseEvent('mousedown', event))
    document.dispatchEvent(new MouseEvent('mouseup', event))
    expect(cube.currentFace).toBe('right')
  })

  test('a locked view is not turned', async () => {
    viewer.navigation.setIsLocked(true)
    await click(...at(180, 0))
    await mouse.drag(at(0, 0), [40, 300])
    await settled()
    expect(ahead().angleTo(FRONT)).toBeLessThan(1e-6)
  })
})

describe('the menu', () => {
  const COMMANDS = ['goHome', 'toOrthographic', 'toPerspective', 'setCurrentViewAsHome', 'resetHome'] as const
  const FRAMES = ['setCurrentViewAsFront', 'setCurrentViewAsTop', 'resetOrientation'] as const
  // By index of the menu's children. An empty string is a row that runs nothing but still closes
  // the menu.
  const ROWS = [
    'goHome()',
    '',
    'toOrthographic()',
    'toPerspective()',
    'toPerspective()',
    '',
    'setCurrentViewAsHome(false)',
    'setCurrentViewAsHome(true)',
    'resetHome()',
    '',
    'setCurrentViewAsFront()',
    'setCurrentViewAsTop()',
    'resetOrientation()',
  ]
  let ran: string[]

  beforeEach(() => {
    ran = []
    for (const name of [...COMMANDS, ...FRAMES]) {
      vi.spyOn(viewer.gyrel, name).mockImplementation((...given: unknown[]) => {
        ran.push(`${name}(${given})`)
      })
    }
  })

  const menu = () => place.querySelector('.dropDownMenu')
  const row = (index: number) => (menu() as Element).children[index].getBoundingClientRect()

  test('the first and the last pixel of a row run its command', async () => {
    for (const [i, command] of ROWS.entries()) {
      for (const edge of ['first', 'last']) {
        await click(...at(0, 0), 'right')
        const { left, top, bottom } = row(i)
        // Forgets what opening the menu may have called, so that only the chosen row counts.
        ran = []
        await click(left + 5, edge === 'first' ? top : bottom - 1)
        expect(ran, `${edge} pixel of row ${i}`).toEqual(command ? [command] : [])
        expect(menu()).toBeNull()
      }
    }
  })

  test('a tap on its icon opens it, opaque, and one on the model closes it', async () => {
    const before = place.style.opacity
    await touch(`${at(200, -200)} | up`)
    expect(menu()).not.toBeNull()
    expect([before, place.style.opacity]).toEqual(['0.5', '1'])
    // Lies outside the cube's element, so closing the menu there must also bring back the faded
    // state.
    await touch('30,600 | up')
    expect(menu()).toBeNull()
    expect(place.style.opacity).toBe(before)
    expect(ran).toEqual([])
  })

  test('a press on a row that trembles doesn’t turn the building', async () => {
    await click(...at(0, 0), 'right')
    const { left, top } = row(6)
    const before = ahead()
    // A mouse has no slip allowance and would drag from the first pixel. Only the refusal of a
    // press while the menu is open keeps the view still.
    await mouse.drag([left + 10, top + 10], [left + 12, top + 11])
    expect(ran).toEqual(['setCurrentViewAsHome(false)'])
    expect(ahead()).toEqual(before)
    expect(menu()).toBeNull()
  })
})

test('a host page may hand its drawing to the browser', async () => {
  await frame()
  const draw = vi.spyOn(cube.renderer as GlimmetWebGLRenderer, 'render')
  // Handed over bare, `render` is called without its cube as `this` and with a timestamp as
  // argument; it must cope with both.
  requestAnimationFrame(cube.render)
  await vi.waitFor(() => expect(draw).toHaveBeenCalled())
})

test('each face shows its word, upright, in the language of the moment', async () => {
  // A texel of the labels is one pixel wide then.
  const side = 318
  Object.assign(place.style, { left: '0', top: '0', width: `${side}px`, height: `${side}px` })
  cube.useTransparency(false)
  cube.refreshCube()
  // English comes twice, to show that the labels are replaced again when the language changes
  // back.
  for (const language of ['en', 'zh-HANS', 'en']) {
    await setLanguage(language)
    const file = await fetch(`/res/locales/${language}/CXcrossRGBA8small.dds`)
    const { mipmaps } = new DDSLoader().parse(await file.arrayBuffer(), true)
    for (const [i, face] of ['right', 'left', 'top', 'bottom', 'front', 'back'].entries()) {
      // From the front, the top and the bottom are upright.
      show('front')
      show(face)
      // The parser lists the faces one after another in the order +x, -x, +y, -y, +z, -z, so index
      // i is face i as long as each has a single level.
      const texels = mipmaps[i]?.data as Uint8Array
      // The labels arrive some time after the language is set, so the comparison is repeated until
      // the picture fits.
      await vi.waitFor(() => expect(difference(texels), `${face} in ${language}`).toBeLessThan(4))
    }
  }
})

/** Mean difference of the middle 100 x 100 pixels from a label of 128 texels, of 255. */
function difference(label: Uint8Array): number {
  const canvas = cube.renderer?.domElement as HTMLCanvasElement
  const copy = new OffscreenCanvas(100, 100).getContext('2d') as OffscreenCanvasRenderingContext2D
  // Puts the canvas's middle on the copy's middle; a width of 318 gives -109. Whole numbers keep
  // the pixels from being blended.
  copy.drawImage(canvas, (50 - canvas.width / 2) | 0, (50 - canvas.height / 2) | 0)
  const { data } = copy.getImageData(0, 0, 100, 100)
  let sum = 0
  for (let y = 0; y < 100; y++) {
    for (let x = 0; x < 100; x++) {
      // Compares the red channel only. The 14 is the margin (128 - 100) / 2 that centres the
      // window in the label.
      sum += Math.abs((data[4 * (100 * y + x)] ?? 0) - (label[4 * (128 * (y + 14) + x + 14)] ?? 0))
    }
  }
  return sum / 10_000
}
