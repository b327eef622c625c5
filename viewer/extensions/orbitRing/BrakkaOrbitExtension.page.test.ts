/*
 * Checks the orbit ring in a page: how its tools and the toolbar follow each other, how its marks
 * turn the camera, how a click centres a point, and that unloading removes it even under a pressed
 * mouse. The viewer is shared, while the camera is put back before each test, so the expected
 * angles and distances start from known numbers. Tests that start the ring's tool also have to end
 * it, for the active tool is not reset between them.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { contentsOf, ONE_BLOCK, type OpenedModel, openGuiViewer } from '../../../test/fixtures/guiViewer'
import { COARSE, settled } from '../../../test/fixtures/pageViewer'
import { mouse, touch } from '../../../test/hands'
import { Vector3 } from '../../foundation/three'
import type { GuiViewer3D } from '../../full'

const ID = 'Kelvoran.Viewing.BrakkaOrbit'

let opened: OpenedModel
let page: HTMLElement
let viewer: GuiViewer3D

beforeAll(async () => {
  vi.spyOn(navigator, 'maxTouchPoints', 'get').mockReturnValue(5)
  opened = await openGuiViewer('ring', ONE_BLOCK, COARSE)
  ;({ page, viewer } = opened)
})
beforeEach(async () => {
  // The eye stands 20 in front of the origin, with Z up and the pivot in the origin. That makes
  // the starting angle 0 and the distance 20 in the tests below.
  viewer.navigation.setView(new Vector3(0, -20, 0), new Vector3())
  viewer.navigation.setCameraUpVector(new Vector3(0, 0, 1))
  viewer.navigation.setPivotPoint(new Vector3())
  await settled(viewer)
})
afterAll(() => opened.close())

const click = (name: string) => (page.querySelector(`#toolbar-${name}`) as HTMLElement).click()
const ring = () => page.querySelector('.orbit-gizmo') as HTMLElement

/** The lit buttons of the group, what moves the camera, what does by default, and whether there is a ring. */
function state(): string {
  // Cuts off the eight characters of 'toolbar-'.
  const lit = [...page.querySelectorAll('#navTools > .kelv-button.active')].map(({ id }) => id.slice(8))
  const names = [viewer.getActiveNavigationTool(), viewer.getDefaultNavigationToolName()]
  // Without a ring the width is undefined, and undefined > 0 is false, so a missing ring and a
  // hidden one read alike.
  return [lit.join(), ...names, ring()?.offsetWidth > 0 ? 'ring' : ''].join(' | ')
}

test('what each click lights and starts', () => {
  // Nothing lit, the active tool, the default tool, and no ring.
  const REST = ' | orbit | orbit | '
  const FREE_REST = ' | freeorbit | freeorbit | '
  const SHOWN = 'orbitTools | brakka orbit constrained | orbit | ring'
  const FREE = 'orbitTools | brakka orbit | freeorbit | ring'
  const chooseFree = () => {
    click('orbitToolsarrow')
    click('freeOrbitTool')
  }
  // Each step goes on from the one before. Choosing free orbit also makes it the default, which
  // outlasts Escape, pan and even the unloading of the extension. The constrained tool is started
  // by code near the end, so no button is lit: the slice drops the ten characters of 'orbitTools'.
  const steps: [what: string, act: () => unknown, state: string][] = [
    ['at first', () => {}, REST],
    ['orbit', () => click('orbitTools'), SHOWN],
    ['orbit again', () => click('orbitTools'), REST],
    ['free orbit', chooseFree, FREE],
    ['Escape', () => viewer.fireEvent('escape'), FREE_REST],
    ['its button', () => click('orbitTools'), FREE],
    ['pan', () => click('panTool'), 'panTool | pan | freeorbit | '],
    ['pan again', () => click('panTool'), FREE_REST],
    ['free orbit once more', () => click('orbitTools'), FREE],
    ['no ring any more', () => viewer.unloadExtension(ID), 'orbitTools | orbit | orbit | '],
    ['the ring is back, as it was', () => viewer.loadExtension(ID), FREE_REST],
    ['constrained', () => viewer.setActiveNavigationTool('brakka orbit constrained'), SHOWN.slice(10)],
    ['its end', () => viewer.setActiveNavigationTool(), REST],
  ]
  for (const [what, act, expected] of steps) {
    act()
    // No polling here: the buttons, the tools and the ring have to agree as soon as the action
    // returns.
    expect(state(), what).toBe(expected)
  }
})

/** Middle of a part on the page. */
function middleOf(selector: string): [number, number] {
  const { x, y, width, height } = (ring().querySelector(selector) as Element).getBoundingClientRect()
  return [x + width / 2, y + height / 2]
}
const eye = () => viewer.navigation.getPosition()

test('mouse and finger turn the building by a mark, time and again, until something interrupts them', async () => {
  viewer.setActiveNavigationTool('brakka orbit constrained')
  const [x, y] = middleOf('.layout-ver .edgemark-area')
  // The angle around Z, counted from the start: an eye at (0, -20) gives 0, and one that moves
  // towards negative x gives a negative angle.
  const turnOf = () => Math.atan2(eye().x, -eye().y)
  // A pull of 100 pixels to the right turns by half a radian, so the rounds end at -0.5 and -1.
  // The second one shows that the first drag has ended properly.
  for (let round = 1; round <= 2; round++) {
    await mouse.move(x, y)
    await mouse.press(x, y)
    await mouse.move(x, y, { button: 'left' })
    await mouse.move(x + 100, y, { button: 'left' })
    await mouse.release(x + 100, y)
    // Moving on without the button must not turn any further.
    await mouse.move(x + 50, y)
    await expect.poll(turnOf).toBeCloseTo(-0.5 * round)
  }
  // From x + 1 to x - 99 the finger goes 100 pixels to the left, which takes back half a radian a
  // round: from -1 to -0.5, then to 0.
  for (let round = 1; round <= 2; round++) {
    await touch(`${x},${y} | ${x + 1},${y} | ${x - 99},${y} | up`)
    await expect.poll(turnOf).toBeCloseTo(-1 + 0.5 * round)
  }
  // A cancelled touch, and below it a press that the window's blur cuts off. The mouse then moves
  // 100 pixels with its button down, and the angle must still be 0.
  await touch(`${x},${y} | ${x + 1},${y} | cancel`)
  await mouse.move(x, y)
  await mouse.press(x, y)
  await mouse.move(x, y, { button: 'left' })
  window.dispatchEvent(new Event('blur'))
  await mouse.move(x + 100, y, { button: 'left' })
  await mouse.release(x + 100, y)
  await settled(viewer)
  expect(turnOf()).toBeCloseTo(0)
  // Turning goes around the pivot and keeps the distance.
  expect(eye().length()).toBeCloseTo(20)
  viewer.setActiveNavigationTool()
})

test.each(['toOrthographic', 'toPerspective'] as const)(
  '%s: a click brings a point into the middle, as large as it was, and a press far outside leaves',
  async (project) => {
    viewer.setActiveNavigationTool('brakka orbit constrained')
    viewer.navigation[project]()
    await settled(viewer)
    const distance = () => eye().distanceTo(viewer.navigation.getTarget())
    const before = distance()
    const at: [number, number] = [560, 350]
    // Taken before the click, since the same pixel shows another point once the camera has moved.
    const clicked = viewer.impl.clientToWorld(...at)?.point
    await mouse.move(...at)
    await mouse.press(...at)
    await mouse.release(...at)
    // The camera looks along Y, so it has to slide sideways to the x of the point.
    await expect.poll(() => eye().x).toBeCloseTo(clicked?.x ?? 0, 1)
    // The click belongs to the ring and must not select the block as well.
    expect(viewer.getSelection()).toEqual([])
    // With perspective the eye keeps its depth of 20, while the target comes forward from the
    // origin to a face 2 nearer, which leaves 18.
    await settled(viewer)
    // The target is on the block's face now. Without perspective that would be another size.
    expect(distance()).toBeCloseTo(viewer.getCamera().isPerspective ? before - 2 : before)
    // Far outside the ring a click ends the tool, so the default orbit is back with nothing lit.
    await mouse.move(20, 340)
    await mouse.press(20, 340)
    await mouse.release(20, 340)
    expect(state()).toBe(' | orbit | orbit | ')
  },
)

test('unloading leaves nothing in the viewer', async () => {
  viewer.unloadExtension(ID)
  await settled(viewer)
  // What the viewer holds without the extension, for the comparison at the end.
  const before = contentsOf(opened)
  viewer.loadExtension(ID)
  click('orbitTools')
  const at = middleOf('.layout-hor .edgemark-area')
  await mouse.move(...at)
  await mouse.press(...at)
  // The mouse is still pressed on a mark here, so a drag that has begun must be cleared away too.
  viewer.unloadExtension(ID)
  await mouse.release(...at)
  await settled(viewer)
  expect(contentsOf(opened)).toEqual(before)
})
