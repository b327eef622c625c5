/*
 * Writes nodes with `InstanceTreeStorage`, flattens them and reads them through
 * `InstanceTreeAccess`, expecting the same names, parents, flags, children and fragments. Names
 * are a case of their own, since a trailing number is stored apart from the text.
 */
import { expect, test } from 'vitest'
import { InstanceTreeAccess } from './InstanceTreeAccess'
import { InstanceTreeStorage, splitName } from './InstanceTreeStorage'

// A number is split off only if the same name can be put together again. Leading zeros, a plus
// sign or a value beyond 32 bits keep the name whole. A suffix of 0 means none, so "Level:0" stays
// whole too.
test.each([
  ['Stair [4471]', 'Stair [', 4471],
  ['Bolt:3', 'Bolt:', 3],
  ['Pipe:-12', 'Pipe:', -12],
  ['Level:0', 'Level:0', 0],
  ['Door [007]', 'Door [007]', 0],
  ['Beam:+5', 'Beam:+5', 0],
  ['Bolt [3000000000]', 'Bolt [3000000000]', 0],
  ['Door [7] left', 'Door [7] left', 0],
  ['Type [a]:3', 'Type [a]:3', 0],
  ['', '', 0],
])('%s is stored as %s and %d, and reads back the same', (name, base, suffix) => {
  expect(splitName(name)).toEqual([base, suffix])
  const storage = new InstanceTreeStorage(2, 1)
  storage.setNode(1, 0, name, 6, [0], true)
  expect(new InstanceTreeAccess(storage.flatten(), 1).name(1)).toBe(name)
})

test('random trees read back as they were stored', () => {
  // Each parent has a smaller id than its child, which rules out cycles: node 5 gets one of 1 to
  // 4.
  const parents = Array.from({ length: 500 }, (_, i) => (i < 2 ? 0 : 1 + Math.floor(Math.random() * (i - 1))))
  const childrenOf = (id: number) =>
    parents.flatMap((parent, child) => (child > 1 && parent === id ? [child] : []))
  const storage = new InstanceTreeStorage(500, 500)
  // Children come before their parents, as the database stores them.
  for (let id = 499; id > 0; id--) {
    const children = childrenOf(id)
    const isLeaf = children.length === 0
    // The same argument carries fragments for a leaf and child ids otherwise. The id also serves
    // as flags, so a mix-up of nodes would show.
    storage.setNode(id, parents[id], `Part:${id}`, id, isLeaf ? [id, id + 1000] : children, isLeaf)
  }
  const tree = new InstanceTreeAccess(storage.flatten(), 1)

  for (let id = 1; id < 500; id++) {
    const children: number[] = []
    const fragments: number[] = []
    tree.enumNodeChildren(id, (child) => children.push(child))
    tree.enumNodeFragments(id, (fragment) => fragments.push(fragment))
    expect(children).toEqual(childrenOf(id))
    expect(fragments).toEqual(children.length ? [] : [id, id + 1000])
    expect([tree.name(id), tree.getParentId(id), tree.getNodeFlags(id)]).toEqual([
      `Part:${id}`,
      parents[id],
      id,
    ])
  }
  expect(tree.getVisibleIds()).toEqual(Array.from({ length: 500 }, (_, id) => id))
})

test('an id without a record finds nothing', () => {
  const storage = new InstanceTreeStorage(9, 1)
  storage.setNode(3, 0, undefined, 6, [7], true)
  const tree = new InstanceTreeAccess(storage.flatten(), 3)
  // Setting flags on a missing record must do nothing, least of all change node 3.
  tree.setNodeFlags(5, 1)
  expect([tree.name(5), tree.getNodeFlags(5), tree.getNumFragments(5)]).toEqual([undefined, 0, 0])
  // A node stored without a name answers undefined as well, but its fragment and flags are there.
  expect([tree.name(3), tree.getNumFragments(3), tree.getNodeFlags(3)]).toEqual([undefined, 1, 6])
})
