/*
 * Drives a context menu with a real mouse in a small viewer of 375 by 400 pixels, so that there is
 * too little room for it. It follows one menu from opening near the corner, through its sub-menus,
 * to a command, and then a second one through a change of size to a press beside it.
 */
import { expect, test, vi } from 'vitest'
import { mouse } from '../../../test/hands'
import type { Viewer3D } from '../../core/Viewer3D'
import { ContextMenu } from './ContextMenu'

test('a menu stays in its viewer, opens one sub-menu beside it, and closes with a press elsewhere', async () => {
  document.body.style.margin = '0'
  document.body.innerHTML =
    '<div class="kelv-viewing-viewer" style="position:relative;width:375px;height:400px"></div>'
  const container = document.body.firstElementChild as HTMLElement
  const menu = new ContextMenu({ container } as unknown as Viewer3D)
  const act = vi.fn()
  const items = Array.from({ length: 30 }, (_, at) => ({ title: `Item ${at}`, target: act }))
  // The place is 5 pixels from the right edge and 10 from the bottom, so the menu has to be pushed
  // back inside.
  const show = () =>
    menu.show(new MouseEvent('mouseup', { clientX: 370, clientY: 390 }), [
      { title: 'Short', target: items.slice(0, 2) },
      { title: 'Long', target: items },
    ])
  const click = async (element: Element | undefined) => {
    const { left, top } = (element as Element).getBoundingClientRect()
    await mouse.press(left + 20, top + 10)
    await mouse.release(left + 20, top + 10)
  }
  const sidesOf = (box: HTMLElement | undefined) => {
    const { left, top, right, bottom } = (box as HTMLElement).getBoundingClientRect()
    return [left, top, right, bottom].map(Math.round)
  }

  show()
  await click(menu.menus[0]?.children[0])
  // Opening the long sub-menu closes the short one, which leaves two boxes and not three.
  await click(menu.menus[0]?.children[1])
  const [left, , ...corner] = sidesOf(menu.menus[0])
  expect(corner).toEqual([375, 400])
  // There is no room on the right, so the sub-menu ends where its parent begins. Its 30 items fill
  // the whole height, from 0 to 400.
  expect(sidesOf(menu.menus[1]).slice(1)).toEqual([0, left, 400])
  expect(menu.menus).toHaveLength(2)

  await click(menu.menus[1]?.children[3])
  expect(act).toHaveBeenCalledOnce()
  expect(container.childElementCount).toBe(0)

  show()
  container.style.height = '300px'
  // Changing an element's style fires no resize on the window, so the test sends one.
  dispatchEvent(new Event('resize'))
  expect(sidesOf(menu.menus[0]).slice(2)).toEqual([375, 300])
  await mouse.press(10, 10)
  await mouse.release(10, 10)
  // The press has closed the menu already, hence false.
  expect(menu.hide()).toBe(false)
  expect(act).toHaveBeenCalledOnce()
})
