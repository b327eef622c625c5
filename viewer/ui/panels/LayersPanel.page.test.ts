import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Viewer3D } from '../../core/Viewer3D'
import { EventDispatcher } from '../../foundation/EventDispatcher'
import type { LayerTreeNode } from '../../shared/drawing'
import { ViewerLayersPanel } from './ViewerLayersPanel'

const layer = (id: number, name: string): LayerTreeNode => ({ id, name, isLayer: true, index: id })
const walls = {
  id: 'group-1',
  name: 'A',
  isLayer: false,
  childCount: 2,
  children: [layer(1, 'Wall'), layer(2, '墙')],
}
/**
 * Layer 3 lies directly under the root, layers 1 and 2 in a group, so group and root can be mixed
 * independently.
 */
const root = { id: 'root', name: 'root', isLayer: false, childCount: 3, children: [layer(3, '12'), walls] }

/** A viewer with a drawing, as far as layers go. */
class Drawing extends EventDispatcher {
  readonly container = document.body
  readonly config = {}
  readonly engine = { model: {}, drawing: { getLayersRoot: () => root } }
  readonly visible = new Set([1, 2, 3])

  /**
   * Takes a node, a list of nodes or null for the whole tree. With `isolate` the set is emptied
   * first and the given layers are added whatever `visible` says.
   */
  readonly setLayerVisible = vi.fn((nodes: unknown, visible: boolean, isolate = false) => {
    if (isolate) this.visible.clear()
    const set = (node: LayerTreeNode) => {
      if (!node.isLayer) for (const child of node.children ?? []) set(child)
      else if (visible || isolate) this.visible.add(node.index as number)
      else this.visible.delete(node.index as number)
    }
    for (const node of [nodes ?? root].flat()) set(node as LayerTreeNode)
    this.fireEvent('layerVisibility')
  })
  isLayerVisible({ index = 0 }: LayerTreeNode): boolean {
    return this.visible.has(index)
  }
}

let drawing: Drawing
let panel: ViewerLayersPanel

beforeEach(() => {
  drawing = new Drawing()
  panel = new ViewerLayersPanel(drawing as unknown as Viewer3D)
  panel.setVisible(true)
})
afterEach(() => {
  vi.useRealTimers()
  panel.uninitialize()
})

const image = (id: string) => panel.visibilityImages.get(id) as HTMLElement
const rowOf = (id: string) => panel.tree?.getElementForNode(id) as HTMLElement
const labelOf = (id: string) => rowOf(id).querySelector('label') as HTMLElement

test('a click shows a layer alone, with a key or on its mark it is shown or hidden', () => {
  expect(labelOf('group-1').textContent).toBe('A (2)')
  labelOf('1').click()
  expect([...drawing.visible]).toEqual([1])
  // The first class says what kind of mark it is, the second its state. With layer 1 alone
  // visible, both the group and the root are mixed.
  expect(['root', 'group-1', '1', '2', '3'].map((id) => image(id).classList[1])).toEqual([
    'layerMixed',
    'layerMixed',
    'layerVisible',
    'layerHidden',
    'layerHidden',
  ])
  // Only what is wholly hidden is dimmed, so the mixed group is not.
  expect([rowOf('2'), rowOf('group-1')].map(({ classList }) => classList.contains('dim'))).toEqual([
    true,
    false,
  ])
  labelOf('1').dispatchEvent(new MouseEvent('click', { bubbles: true, shiftKey: true }))
  expect([...drawing.visible]).toEqual([])
  image('group-1').click()
  expect([...drawing.visible]).toEqual([1, 2])
  // Layer 3 is still hidden, so the mark for all is mixed and the click shows everything; the next
  // click finds all visible and hides them.
  image(panel.filterImageId).click()
  expect([...drawing.visible].sort()).toEqual([1, 2, 3])
  image(panel.filterImageId).click()
  expect(drawing.visible.size).toBe(0)
  panel.title.click()
  expect(drawing.visible.size).toBe(3)
})

test('a search shows what it finds and goes there, unless a click comes first', () => {
  // Must come before the first input, or the search would wait on the real clock.
  vi.useFakeTimers()
  const search = (text: string) => {
    panel.filterField.value = text
    panel.filterField.dispatchEvent(new InputEvent('input'))
  }
  // Too low for all rows, so the hit has to be scrolled to; `important` holds against the panel's
  // own sizing.
  panel.container.style.setProperty('height', '120px', 'important')
  search('墙')
  // The search runs 500 milliseconds after the input: nothing at 499, the result one later.
  vi.advanceTimersByTime(499)
  expect(drawing.visible.size).toBe(3)
  vi.advanceTimersByTime(1)
  expect([...drawing.visible]).toEqual([2])
  const list = panel.scrollContainer.getBoundingClientRect()
  expect(rowOf('2').getBoundingClientRect().top).toBeLessThan(list.bottom)
  search('x')
  // The click comes before the search for `x` has run, and must drop it along with the text in the
  // field.
  labelOf('1').click()
  vi.runAllTimers()
  expect([[...drawing.visible], panel.filterField.value]).toEqual([[1], ''])
  panel.filterField.click()
  expect(drawing.visible.size).toBe(3)
})
