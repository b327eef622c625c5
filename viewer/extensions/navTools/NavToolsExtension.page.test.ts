/*
 * Works the navigation toolbar as a user would, and checks which buttons are lit, which tool moves
 * the camera and what the focal length readout says. The tests share one viewer and build on its
 * state, so each has to end with the default tool active. The last one takes the extension out in
 * the middle of a drag and compares the viewer with what it held before.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { contentsOf, ONE_BLOCK, type OpenedModel, openGuiViewer } from '../../../test/fixtures/guiViewer'
import { COARSE, settled } from '../../../test/fixtures/pageViewer'
import { mouse } from '../../../test/hands'
import type { GuiViewer3D } from '../../full'

const ID = 'Kelvoran.DefaultTools.NavTools'
const MIDDLE: [number, number] = [500, 300]

let opened: OpenedModel
let page: HTMLElement
let viewer: GuiViewer3D

beforeAll(async () => {
  // Set before the viewer opens, since the choices of the camera menu are settled while the
  // toolbar is filled.
  vi.spyOn(navigator, 'maxTouchPoints', 'get').mockReturnValue(0)
  opened = await openGuiViewer('camera', ONE_BLOCK, COARSE)
  ;({ page, viewer } = opened)
  // What follows is about the plain tools.
  viewer.unloadExtension('Kelvoran.Viewing.BrakkaOrbit')
})
afterAll(() => opened.close())

const find = (selector: string) => page.querySelector(selector) as HTMLElement
const click = (name: string) => find(`#toolbar-${name}`).click()
/** As a user does: first the arrow, then what has opened. */
function choose(combo: string, item: string): void {
  click(`${combo}arrow`)
  click(item)
}
const readout = () => {
  // The box stays in the page while it is hidden, so its visibility counts and not its presence.
  // From 'Focal length50 mm' the figure '50 mm' remains.
  const box = find('.focallength')
  return box.style.visibility === 'visible' ? (box.textContent ?? '').replace('Focal length', '') : ''
}
const message = () => find('.hudTitle')?.textContent ?? ''

/** The lit buttons of the group, and what moves the camera. */
function state(): string {
  // Direct children only, which leaves out the buttons inside the menus. Measuring has a button
  // outside this group and is asked for by its id.
  const lit = [...page.querySelectorAll('#navTools > .kelv-button.active, #toolbar-measureTool.active')]
  // 'toolbar-panTool' becomes 'pan', and 'toolbar-orbitTools' becomes 'orbit'.
  const names = lit.map(({ id }) => id.replace(/^toolbar-|Tools?$/g, ''))
  return `${names.join()} | ${viewer.getActiveNavigationTool()}`
}

test('what each click lights and starts, with keys and measuring between', async () => {
  await mouse.move(...MIDDLE)
  const keys = (text: string) => userEvent.keyboard(text)
  const ORBIT = 'orbit | orbit'
  // Each step starts from the state that the one before it has left, so their order matters.
  // Borrowing the lens by keys changes the tool but not the lit button, and a click under a lock
  // changes neither.
  const steps: [what: string, act: () => unknown, state: string][] = [
    ['at first', () => {}, ORBIT],
    ['pan', () => click('panTool'), 'pan | pan'],
    ['pan again', () => click('panTool'), ORBIT],
    ['zoom', () => click('zoomTool'), 'zoom | dolly'],
    ['the lens by keys', () => keys('{Control>}{Shift>}'), 'zoom | fov'],
    ['letting go of them', () => keys('{/Shift}{/Control}'), 'zoom | dolly'],
    ['Escape', () => keys('{Escape}'), ORBIT],
    ['zoom once more', () => click('zoomTool'), 'zoom | dolly'],
    ['measuring', () => click('measureTool'), 'orbit,measure | orbit'],
    ['pan instead', () => click('panTool'), 'pan | pan'],
    ['free orbit', () => choose('orbitTools', 'freeOrbitTool'), 'orbit | freeorbit'],
    ['its button', () => click('orbitTools'), ' | orbit'],
    ['the lens', () => choose('cameraSubmenuTool', 'focalLengthTool'), 'cameraSubmenu | fov'],
    ['a locked tool', () => viewer.toolController.setIsLocked(true), 'cameraSubmenu | fov'],
    ['a click that is refused', () => click('cameraSubmenuTool'), 'cameraSubmenu | fov'],
    ['its end', () => viewer.toolController.setIsLocked(false), 'cameraSubmenu | fov'],
    ['roll instead', () => choose('cameraSubmenuTool', 'rollTool'), 'cameraSubmenu | worldup'],
    ['all of it in view', () => choose('cameraSubmenuTool', 'fitToViewTool'), ORBIT],
  ]
  for (const [what, act, expected] of steps) {
    await act()
    await expect.poll(state, { message: what }).toBe(expected)
  }
  // Fitting to view has given the camera button its own role back, so a click opens the menu
  // instead of starting the roll that was chosen before.
  click('cameraSubmenuTool')
  expect(find('#toolbar-cameraSubmenuToolSubMenu').classList.contains('kelv-hidden')).toBe(false)
  click('cameraSubmenuTool')
})

test('the focal length shows while it can change, and a view without one says so', async () => {
  const setLens = (millimetres: number) => viewer.setFocalLength(millimetres)
  await settled(viewer)
  // Set while the readout is hidden: showing it must fetch the present figure without waiting for
  // the camera to change.
  setLens(50)
  viewer.setActiveNavigationTool('fov')
  expect(readout()).toBe('50 mm')
  // Measuring lies above the lens.
  viewer.toolController.activateTool('measure')
  // This figure arrives through the camera's change event, hence the polling.
  setLens(35)
  await expect.poll(readout).toBe('35 mm')
  viewer.navigation.toOrthographic()
  await expect.poll(() => [readout(), message()]).toEqual(['', 'Orthographic View Set'])
  viewer.navigation.toPerspective()
  await expect.poll(() => [readout(), message()]).toEqual(['35 mm', ''])
  viewer.toolController.deactivateTool('measure')
  viewer.setActiveNavigationTool()
  expect(readout()).toBe('')
})

test('unloading leaves nothing in the viewer, also in the middle of a drag', async () => {
  // The comparison needs the contents of the viewer without the extension, so it is unloaded
  // first.
  viewer.unloadExtension(ID)
  await settled(viewer)
  const before = contentsOf(opened)
  // The mode has to be given, because the focal length is offered in 3D alone.
  viewer.loadExtension(ID, { mode: '3d' })
  choose('cameraSubmenuTool', 'focalLengthTool')
  await mouse.press(...MIDDLE)
  await mouse.move(600, 300, { button: 'left' })
  // Dragging locks the tool. Unloading has to lift that lock before it can go back to orbit, as a
  // locked controller refuses another tool.
  await expect.poll(() => viewer.toolController.getIsLocked()).toBe(true)
  viewer.unloadExtension(ID)
  // The button comes up after the tool has gone, and that must not bring anything back.
  await mouse.release(600, 300)
  await settled(viewer)
  expect(contentsOf(opened)).toEqual(before)
  expect([viewer.getActiveNavigationTool(), viewer.toolController.getIsLocked()]).toEqual(['orbit', false])
  viewer.loadExtension(ID, { mode: '3d' })
})
