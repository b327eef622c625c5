/*
 * Drags, docks and closes panels with a real mouse and compares where they end up. Places are
 * offsets within the parent, while the mouse works in window coordinates, 50 pixels further right
 * and down because of the parent's margin. Each test opens its own parent and panel, and removing
 * the parent afterwards takes along the panels inside it. The later tests look at what is easily
 * missed: clicks after a drag, a lost release, cut-off names, and an end in the middle of a drag.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { mouse } from '../../../test/hands'
import { DockingPanel } from './DockingPanel'
import { Tree } from './Tree'
import { TreeDelegate } from './TreeDelegate'

let parent: HTMLElement

async function openPanel(): Promise<DockingPanel> {
  await page.viewport(1000, 700)
  document.body.style.margin = '0'
  parent = document.createElement('div')
  parent.style.cssText = 'position:relative;width:800px;height:600px;margin:50px'
  document.body.append(parent)
  const panel = new DockingPanel(parent, 'panel', 'Settings')
  panel.setVisible(true)
  return panel
}

/** Drags the title by that way. */
async function drag(panel: DockingPanel, x: number, y: number): Promise<void> {
  // Measured anew each time, since the panel may have moved. The press lands on the title, 50
  // pixels in and 20 down.
  const { left, top } = panel.title.getBoundingClientRect()
  await mouse.drag([left + 50, top + 20], [left + 50 + x, top + 20 + y])
}

const placeOf = ({ container }: DockingPanel) => [container.offsetLeft, container.offsetTop]

afterEach(() => parent.remove())

test('a panel sticks to the edges, and finds the right one again when its parent has changed', async () => {
  const panel = await openPanel()
  await drag(panel, 203, 104)
  expect(placeOf(panel)).toEqual([203, 104])
  // From 203, 104 this leads to 3, -196. The left side is close enough to stick to the edge, and
  // the top can't leave the parent.
  await drag(panel, -200, -300)
  expect(placeOf(panel)).toEqual([0, 0])
  // The right and bottom edges are reached at 500, 350. The drag stops 3 and 4 pixels short of
  // them, and the panel covers the rest.
  await drag(panel, 497, 346)
  expect(placeOf(panel)).toEqual([500, 350])
  expect(panel.container).toMatchObject({ dockRight: true, dockBottom: true })

  panel.setVisible(false)
  parent.style.width = '600px'
  panel.setVisible(true)
  // The panel is 300 wide (800 - 500), so in a parent of 600 the right edge is now at 300. Its old
  // place would be outside.
  expect(placeOf(panel)).toEqual([300, 300])
  // Twenty pixels are enough to leave the edge, and the panel then no longer counts as docked
  // there.
  await drag(panel, -20, 0)
  expect(panel.container).toMatchObject({ dockRight: false })
})

test('the next panel opens at the other edge, beside the first one or in the other half of a phone, and alone at its own', async () => {
  const first = await openPanel()
  const second = new DockingPanel(parent, 'second', 'Measure')
  // Both want the right edge, so the one shown second has to give way.
  for (const { container } of [first, second]) container.dockRight = true
  const reopen = () => {
    for (const panel of [first, second]) panel.setVisible(false)
    for (const panel of [first, second]) panel.setVisible(true)
    return [first, second].map(placeOf)
  }
  expect(reopen()).toEqual([
    [500, 0],
    [0, 0],
  ])
  const left = new DockingPanel(parent, 'left', 'Structure')
  left.setVisible(true)
  // With the left edge taken too, the second panel stands beside the first: 500 less its width of
  // 300 and a gap of 10 makes 190.
  expect(reopen()[1]).toEqual([190, 0])
  left.uninitialize()
  first.setVisible(false)
  second.setVisible(false)
  second.setVisible(true)
  expect(placeOf(second)).toEqual([500, 0])

  parent.style.cssText = 'position:relative;width:375px;height:600px;container-type:inline-size'
  const [[, lower], [, upper]] = reopen()
  expect([lower > 200, upper]).toEqual([true, 0])
  first.setVisible(false)
  // The second panel is still open here. Showing it again, now that the first is gone, moves it to
  // the lower half.
  second.setVisible(true)
  expect(placeOf(second)).toEqual([0, lower])
})

test('the title hears clicks, but not those that end a drag', async () => {
  const panel = await openPanel()
  const clicked = vi.spyOn(panel, 'onTitleClick')
  await drag(panel, 100, 100)
  expect(clicked).not.toHaveBeenCalled()
  // A drag of no distance is a press and release on one spot, which has to count as a click.
  await drag(panel, 0, 0)
  expect(clicked).toHaveBeenCalledOnce()
})

test('a panel stays where the button went up, also when the page didn’t hear of it', async () => {
  const panel = await openPanel()
  await mouse.press(100, 70)
  await mouse.move(110, 80, { button: 'left' })
  const place = placeOf(panel)
  // No button is held in this move, as if it had been let go outside the page. The panel must take
  // that for the end of the drag and stay at its place.
  await mouse.move(200, 170)
  await mouse.move(210, 180)
  expect(placeOf(panel)).toEqual(place)
  await mouse.release(210, 180)
})

test('names that don’t fit are told in full to a pointer that rests on them', async () => {
  const panel = await openPanel()
  const names = ['Wall', 'Basic wall of brick, 36.5 cm, with plaster on both sides: 482913']
  const delegate = Object.assign(new TreeDelegate<string>(), {
    getTreeNodeId: (name: string) => name,
    getTreeNodeLabel: (name: string) => name,
    isTreeNodeGroup: () => false,
  })
  for (const name of names) new Tree(delegate, name, panel.createScrollContainer())
  const told = (box: Element) => {
    // The event bubbles, so a listener further up can hear it too. The full name is then expected
    // as the box's title, and an empty one where the text fits.
    box.dispatchEvent(new PointerEvent('pointerover', { bubbles: true }))
    return (box as HTMLElement).title
  }
  expect(Array.from(panel.container.querySelectorAll('.treeview label'), told)).toEqual(['', names[1]])
  expect(told(panel.title)).toBe('')
  panel.setTitle(names[1])
  expect(told(panel.title)).toBe(names[1])
})

test('a panel that ends in the middle of a drag leaves nothing behind', async () => {
  const panel = await openPanel()
  const moved = vi.spyOn(panel, 'onMove')
  // Kept from before the end, so the test can still click the title once the panel has left the
  // page.
  const { title } = panel
  await mouse.press(100, 70)
  panel.uninitialize()
  // The button is still down, so a listener left on the page would go on moving the panel.
  await mouse.move(200, 170, { button: 'left' })
  await mouse.release(200, 170)
  title.click()
  expect(moved).not.toHaveBeenCalled()
  expect(parent.childElementCount).toBe(0)
})
