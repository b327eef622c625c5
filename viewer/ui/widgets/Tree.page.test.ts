/*
 * Checks `Tree` in a real page with a small tree of numbers, whose delegate computes parents and
 * children and notes the gestures it hears. One test puts the same random changes to a tree built
 * whole and to one that makes rows on demand, and compares them after each step. The others reach
 * a row that was not yet made, and play touches on a row.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { shownRows } from '../../../test/fixtures/shownRows'
import { touch } from '../../../test/hands'
import { MathUtils } from '../../foundation/three'
import { Tree } from './Tree'
import { TreeDelegate } from './TreeDelegate'

/** Node 0 is the root; each node has the three after three times its own number. */
const NODES = 80

class Numbers extends TreeDelegate<number> {
  heard: string[] = []
  override getTreeNodeId = (node: number) => node
  override getTreeNodeLabel = (node: number) => `Node ${node}`
  /**
   * The search for missing rows climbs from parent to parent and ends at undefined.
   */
  override getTreeNodeParent = (node: number) => (node === 0 ? undefined : Math.floor((node - 1) / 3))
  /**
   * Has to agree with `forEachChild`: node 26 is the last group, with 79 as its only child, since
   * 27 would start at 82.
   */
  override isTreeNodeGroup = (node: number) => node * 3 + 1 < NODES
  override forEachChild(node: number, callback: (child: number) => void): void {
    for (let child = node * 3 + 1; child <= node * 3 + 3 && child < NODES; child++) callback(child)
  }
  override onTreeNodeClick = (_tree: unknown, node: number) => this.heard.push(`click ${node}`)
  override onTreeNodeDoubleClick = (_tree: unknown, node: number) => this.heard.push(`double ${node}`)
  override onTreeNodeRightClick = (_tree: unknown, node: number) => this.heard.push(`right ${node}`)
}

beforeEach(() => {
  document.body.replaceChildren()
  document.body.style.margin = '0'
})

test.each([false, true])(
  'a tree that makes its rows as they are opened looks like a whole one (without root: %s)',
  (excludeRoot) => {
    const whole = new Tree(new Numbers(), 0, document.body, { excludeRoot })
    const lazy = new Tree(new Numbers(), 0, document.body, { excludeRoot, startCollapsed: true })
    // Brings the whole tree to the state in which the lazy one starts.
    whole.setAllCollapsed(true)
    const act = (change: (tree: Tree<number>) => void) => [whole, lazy].forEach(change)
    act((tree) => tree.setCollapsed(0, false))
    // The root and its children 1, 2 and 3; a hidden root has an element too.
    expect(lazy.nodeToElement.size).toBe(4)

    const random = (below: number) => Math.floor(MathUtils.seededRandom() * below)
    for (let step = 0; step < 400; step++) {
      // Node and direction are drawn once for each step, outside the changes, so that both trees
      // get the same ones.
      const node = random(NODES)
      const yes = random(2) === 1
      const change = [
        (tree: Tree<number>) => tree.setCollapsed(node, yes),
        (tree: Tree<number>) => tree.setCollapsed(node, yes, true),
        (tree: Tree<number>) => tree.setSelection(yes ? [node, node + 1] : []),
        (tree: Tree<number>) => tree.removeFromSelection([node]),
        (tree: Tree<number>) => (yes ? tree.addClass(node, 'dim') : tree.removeClass(node, 'dim')),
        (tree: Tree<number>) =>
          yes ? tree.addClass(node, 'above', true) : tree.removeClass(node, 'above', true),
      ][random(6)]
      if (change) act(change)
      expect(shownRows(lazy)).toEqual(shownRows(whole))
      // Also asks about nodes that have no row yet in the lazy tree, which the comparison of shown
      // rows can't reach.
      expect(lazy.isSelected(node)).toBe(whole.isSelected(node))
    }
  },
)

test('a row is found by a text, and scrolled to, before it was ever shown', () => {
  document.body.innerHTML = '<div style="height:100px;overflow:auto;position:relative"></div>'
  const area = document.body.firstElementChild as HTMLElement
  const tree = new Tree(new Numbers(), 0, area, { startCollapsed: true })
  // Makes and opens the way down through 0, 2, 7 and 23, the nodes above 70.
  tree.setCollapsed(70, false, true)
  tree.scrollTo(70)
  const row = tree.getElementForNode('70')
  expect(row?.getBoundingClientRect().top).toBe(area.getBoundingClientRect().top)
})

test('each gesture of a finger is heard once', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Set before the tree is made, since its constructor asks just once whether it runs on a touch
  // device.
  vi.spyOn(navigator, 'maxTouchPoints', 'get').mockReturnValue(5)
  const delegate = new Numbers()
  const tree = new Tree(delegate, 0, document.body)
  const { left, top } = (tree.getElementForNode(5) as HTMLElement).getBoundingClientRect()
  // Far enough into the row to miss the icon, whose clicks go to a delegate method that notes
  // nothing here.
  const place = `${left + 40},${top + 10}`
  await touch(`${place} | up | wait 600`)
  await touch(`${place} | up | ${place} | up | wait 600`)
  await touch(`${place} | wait 700 | up | wait 600`)
  // One tap, then a double tap, whose second click follows the "double", then a long press, which
  // brings no click.
  expect(delegate.heard).toEqual(['click 5', 'click 5', 'double 5', 'click 5', 'right 5'])
})
