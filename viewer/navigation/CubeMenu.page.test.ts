/*
 * Opens the cube's menu through the engine on a real page and measures where it lands, how large
 * it is and which radio control is checked. The canvas bounds the menu, and the container holds
 * its element.
 */
import { expect, test } from 'vitest'
import { Gyrel } from './Gyrel'
import { Navigation } from './Navigation'
import { UnifiedCamera } from './UnifiedCamera'

/**
 * Runs parallel to the lists of enabled flags and states: one index means one row, separators
 * included.
 */
const TEXTS = ['Go Home', null, 'Orthographic', 'Perspective', null, 'Reset orientation']

/**
 * Fixed placement makes the numbers in the style equal to page coordinates.
 */
function place(element: HTMLElement, css: string): HTMLElement {
  element.style.cssText = `position: fixed; ${css}`
  return document.body.appendChild(element)
}

test('the menu of the cube opens beside the click and shows the present state', () => {
  const camera = new UnifiedCamera(360, 600)
  const gyrel = new Gyrel(camera, new Navigation(camera))
  gyrel.canvas = place(document.createElement('canvas'), 'left: 0; top: 0; width: 360px; height: 600px')
  const container = place(
    document.createElement('div'),
    'left: 200px; top: 10px; width: 150px; height: 150px',
  )
  const states = [null, null, () => !camera.isPerspective, () => camera.isPerspective, null, null]
  // The click is given in page coordinates, not relative to the container.
  const open = (x: number, y: number) => {
    const { left, top, width, height } = container.getBoundingClientRect()
    const enabled = TEXTS.map(() => true)
    gyrel.drawDropdownMenu(TEXTS, enabled, states, x, y, container, { x: left, y: top, w: width, h: height })
    return container.querySelector<HTMLElement>('.dropDownMenu')!.getBoundingClientRect()
  }
  const checked = () => [...container.querySelectorAll('input')].map((radio) => radio.checked)

  const menu = open(50, 100)
  const row = matchMedia('(hover: none)').matches ? 39 : 25
  // The click at 50, 100 gives 50 + 1 and 100 - 15. Four text rows of 25 make a height of 102, the
  // separators included.
  expect(menu).toMatchObject({ left: 51, top: 85, width: gyrel.menuSize.x, height: 4 * row + 2 })
  expect(gyrel.menuSize).toMatchObject({ x: 256, y: menu.height })
  expect(gyrel.menuOrigin).toMatchObject({ x: 51 - 200, y: 85 - 10 })
  expect(checked()).toEqual([false, true])
  expect(container.textContent).toBe(TEXTS.join(''))

  gyrel.removeDropdownMenu(container)
  expect(container.children).toHaveLength(0)

  // Kept on the canvas, and the same element again.
  camera.toOrthographic()
  // To the right, 341 + 256 would pass the canvas edge at 360, so the menu flips to the left of
  // the click and ends at 340 - 1. Its bottom is held at 600.
  expect(open(340, 590)).toMatchObject({ right: 339, bottom: 600 })
  // The radio controls are read again on opening, so the change of projection shows.
  expect(checked()).toEqual([true, false])
})
