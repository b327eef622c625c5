/*
 * Drives the structure and property panels in a real browser with mouse, touch and text input, on
 * one viewer and one model that all tests share. Loading happens once; before each test the view
 * and selection are cleared and fresh panels are made, and afterwards these are taken down. Much
 * of what the panels do follows later than the input, so the tests poll for a result instead of
 * reading it at once.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { cdp, page } from 'vitest/browser'
import { COARSE, loadSample, openViewer, setPixelRatio, settled } from '../../../test/fixtures/pageViewer'
import { shownRows } from '../../../test/fixtures/shownRows'
import { mouse, touch } from '../../../test/hands'
import type { Viewer3D } from '../../core/Viewer3D'
import { setLanguage } from '../../foundation/i18n'
import { MathUtils } from '../../foundation/three'
import '../../full'
import { ViewerModelStructurePanel } from './ViewerModelStructurePanel'
import { ViewerPropertyPanel } from './ViewerPropertyPanel'

/** The pictures stay here, to be looked at. */
const PICTURES = '../../../data/pictures'

let viewer: Viewer3D
let structure: ViewerModelStructurePanel
let properties: ViewerPropertyPanel

beforeAll(async () => {
  // Comes before openViewer, so that anything asking for touch points during the set-up already
  // gets five.
  vi.spyOn(navigator, 'maxTouchPoints', 'get').mockReturnValue(5)
  await setLanguage('zh-HANS')
  viewer = openViewer()
  viewer.setDefaultContextMenu()
  // What counts here lies over the picture.
  viewer.setQualityLevel(false, false)
  viewer.setGroundShadow(false)
  setPixelRatio(viewer, COARSE)
  await loadSample(viewer, 'office')
})

afterAll(async () => {
  viewer.finish()
  await setLanguage('en')
})

beforeEach(() => {
  // A photograph in an earlier test leaves the pixel ratio at 1, which would slow down the next
  // one.
  setPixelRatio(viewer, COARSE)
  viewer.showAll()
  viewer.clearSelection()
  structure = new ViewerModelStructurePanel(viewer, 'Browser')
  structure.setModel(viewer.model!.getData().instanceTree!)
  properties = new ViewerPropertyPanel(viewer)
})

afterEach(() => {
  viewer.contextMenu?.hide()
  structure.uninitialize()
  properties.uninitialize()
})

/**
 * The container gets its width by hand and the viewer is told, so both agree with the new page
 * size before anything is measured or tapped.
 */
async function resizeTo(width: number): Promise<void> {
  await page.viewport(width, 700)
  viewer.clientContainer.style.width = `${width}px`
  viewer.resize()
}

/** With a sharp model, which takes its time. */
async function photograph(name: string): Promise<void> {
  setPixelRatio(viewer, 1)
  // The picture is taken only once the viewer has come to rest at the new ratio; otherwise it
  // could show a half-drawn model.
  await settled(viewer)
  await page.screenshot({ path: `${PICTURES}/${name}.png` })
}

const nameOf = (dbId: number) => structure.getNodeLabel(dbId)

function middleOf(shown: Element | null | undefined): [number, number] {
  const { left, top, width, height } = shown!.getBoundingClientRect()
  return [left + width / 2, top + height / 2]
}

async function click(shown: Element | null | undefined, button: 'left' | 'right' = 'left'): Promise<void> {
  // The middle is measured again for the release, so a row that moves on the press is still the
  // one let go.
  await mouse.press(...middleOf(shown), { button })
  await mouse.release(...middleOf(shown), { button })
}

const menuItem = (key: string) => viewer.container.querySelector(`.menuItem[data-i18n="${key}"]`)

test('walls are found by name, looked at and hidden', async () => {
  await resizeTo(1100)
  structure.setVisible(true)
  properties.setVisible(true)
  const isolated = vi.fn()
  viewer.addEventListener('isolate', isolated)

  await click(structure.searchbox)
  // Leaves a composition open, as an input method does while syllables are typed. For 700 ms the
  // unfinished "qiang" must not start a search; the text inserted afterwards ends the composition
  // and does.
  await cdp().send('Input.imeSetComposition', { text: 'qiang', selectionStart: 5, selectionEnd: 5 })
  await new Promise((done) => setTimeout(done, 700))
  expect(isolated).not.toHaveBeenCalled()
  await cdp().send('Input.insertText', { text: '墙' })
  await expect.poll(() => viewer.getIsolatedNodes().length).toBeGreaterThan(10)
  expect(viewer.getIsolatedNodes().filter((dbId) => !nameOf(dbId).includes('墙'))).toEqual([])

  // Groups can match the search too, so a single object is picked for the click.
  const wall = viewer.getIsolatedNodes().find((dbId) => !structure.isGroupNode(dbId))!
  const row = structure.tree!.getElementForNode(wall)!
  await click(row.querySelector('label'))
  await expect.poll(() => viewer.getIsolatedNodes()).toEqual([wall])
  // One isolation came from the search and one from the click. Emptying the search box must not
  // add a third.
  expect(isolated).toHaveBeenCalledTimes(2)
  expect(structure.searchbox.value).toBe('')
  await expect.poll(() => properties.title.textContent).toBe(nameOf(wall))
  await expect.poll(() => row.nextElementSibling?.classList.contains('dim')).toBe(true)

  // Ends the isolation, so that the row dimmed further down can only be dimmed by hiding.
  viewer.showAll()
  await click(row.querySelector('label'), 'right')
  expect(viewer.getSelection()).toEqual([wall])
  await photograph('objects')
  await click(menuItem('Hide Selected'))
  expect(viewer.getHiddenNodes()).toEqual([wall])
  await expect.poll(() => row.classList.contains('dim')).toBe(true)
})

test('a search leaves the groups open that were open before it', async () => {
  structure.setVisible(true)
  const { tree, rootId } = structure
  const openGroups = () => tree!.myGroupNodes.filter((row) => row.classList.contains('expanded'))
  const search = (text: string) => {
    structure.searchbox.value = text
    structure.searchbox.dispatchEvent(new Event('change'))
  }
  const storeys: number[] = []
  structure.instanceTree!.enumNodeChildren(rootId!, (dbId) => storeys.push(dbId))
  // One storey is opened by hand, so there is a state of its own to come back to.
  structure.setGroupCollapsed(storeys[1]!, false)
  const before = openGroups()

  search('墙')
  // The search must really open more groups, or the comparison after the empty search would prove
  // nothing.
  await expect.poll(() => openGroups().length).toBeGreaterThan(before.length)
  search('')
  await expect.poll(openGroups).toEqual(before)
})

test('on a phone a part is seen beside its properties, wherever it is tapped', async () => {
  await resizeTo(375)
  viewer.utilities.fitToView(true)
  await settled(viewer)
  // The first point comes back at the end, so it is also tried after the panel has been shown for
  // another part.
  for (const [x, y] of [
    [190, 400],
    [170, 310],
    [190, 400],
  ]) {
    // Hidden before the tap, so that the touch lands on the canvas and not on a panel left from
    // the round before.
    properties.setVisible(false)
    await touch(`${x},${y} | up | wait 400`)
    const [selected] = viewer.getSelection()
    expect(selected, `${x},${y}`).toBeDefined()
    properties.setVisible(true)
    await expect.poll(() => properties.title.textContent).toBe(nameOf(selected!))
    // The topmost element at the tapped point is the canvas, which shows that the panel does not
    // cover the part.
    expect(document.elementFromPoint(x!, y!)).toBe(viewer.canvas)
  }
  await photograph('objectsOnPhone')

  properties.setVisible(false)
  structure.setVisible(true)
  const row = structure.tree!.getElementForNode(structure.rootId!)?.querySelector('leaf, group > group')
  const [x, y] = middleOf(row?.querySelector('label'))
  // The finger rests for 700 ms before it lifts: a long press stands in for the right button and
  // opens the menu.
  await touch(`${x},${y} | wait 700 | up`)
  expect(menuItem('Isolate')).not.toBeNull()
  await page.screenshot({ path: `${PICTURES}/structureOnPhone.png` })

  viewer.contextMenu!.hide()
  // With all groups open the list is longer than the panel, so the drag of 150 pixels has
  // something to scroll.
  structure.tree!.setAllCollapsed(false)
  await touch('200,600 | > 200,450 | up')
  await expect.poll(() => structure.scrollContainer.scrollTop).toBeGreaterThan(50)
})

// Compares two panels on one viewer: one starts with its groups open and so has a row for each
// object, the other makes rows as they are needed. After the same random acts both must show the
// same rows.
test('rows that are made as groups are opened look like those of a whole tree', async () => {
  // Its picture is no matter here, and would take most of the time.
  viewer.impl.resize(40, 40)
  const whole = new ViewerModelStructurePanel(viewer, 'Browser', { startCollapsed: false })
  const panels = [whole, structure]
  const { instanceTree } = viewer.model!.getData()
  // Selected before setModel, so that rows built from then on have to show a selection that is
  // already there.
  viewer.select(20)
  for (const panel of panels) {
    panel.setModel(instanceTree!)
    panel.setVisible(true)
  }
  whole.tree!.setAllCollapsed(true)
  whole.tree!.setCollapsed(whole.rootId!, false)
  const objects = [...whole.tree!.nodeToElement.keys()].map(Number)
  // Makes sure that the second panel really has few rows yet; otherwise two complete trees would
  // be compared.
  expect(structure.tree!.nodeToElement.size).toBeLessThan(objects.length / 10)

  // Numbers from a seeded generator instead of Math.random, so a failing run of steps can be
  // repeated.
  const random = (below: number) => Math.floor(MathUtils.seededRandom() * below)
  for (let step = 0; step < 60; step++) {
    const dbId = objects[random(objects.length)]!
    // Read from one panel and applied to both, so that they open or close together and cannot
    // drift apart.
    const isCollapsed = whole.isGroupCollapsed(dbId)
    const act = [
      () => viewer.select([dbId, objects[random(objects.length)]!]),
      () => viewer.hide(dbId),
      () => viewer.show(dbId),
      () => viewer.isolate(random(2) ? dbId : null),
      () => panels.map((panel) => panel.setGroupCollapsed(dbId, !isCollapsed)),
    ][random(5)]
    act?.()
    // Steps 0, 20 and 40 take the texts 0, 1 and 2; the last one finds nothing.
    if (step % 20 === 0) await searchInBoth(['墙', 'Tree', 'no such'][step / 20]!)
    // Compares after each fifth step, at 4, 9 and so on up to 59, which makes twelve comparisons.
    if (step % 5 < 4) continue
    // Gives changes that wait for the next frame time to reach the rows.
    await new Promise(requestAnimationFrame)
    expect(shownRows(structure.tree!)).toEqual(shownRows(whole.tree!))
  }
  whole.uninitialize()

  /** One after the other, since what one has found ends the search of the other. */
  async function searchInBoth(text: string): Promise<void> {
    for (const { searchbox } of panels) {
      // The listener stands before the change is sent, so the answer cannot be missed. Later
      // isolations call done again, which a settled promise ignores.
      const answered = new Promise((done) => viewer.addEventListener('isolate', done))
      searchbox.value = text
      searchbox.dispatchEvent(new Event('change'))
      await answered
    }
  }
})
