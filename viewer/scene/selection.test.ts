/*
 * Drives the selector and the visibility manager through a scene that records highlights and
 * events. The random test gives the same calls to a complete model and to one that is still
 * loading, and keeps plain sets of fragment ids to compare both with. The fixed tests after it
 * trace single cases with known ids. A late tree is announced by an event on the scene, so the
 * model must have its tree before that event is fired.
 */
import { describe, expect, test, vi } from 'vitest'
import { boxAt, makeModel, makeWholeModel } from '../../test/fixtures/makeModel'
import { RecordingScene } from '../../test/fixtures/recordingScene'
import { Vector3 } from '../foundation/three'
import { OBJECT_TREE_CREATED_EVENT } from '../shared/eventNames'
import { SelectionMode } from './flags'
import { MultiModelSelector } from './MultiModelSelector'
import { MultiModelVisibilityManager } from './MultiModelVisibilityManager'
import { PickRay } from './PickRay'

/**
 * Box i has its centre at x = i and sides of 0.5, so neighbours leave a gap of 0.5. Fragment i
 * belongs to object i + 1 unless a test gives other ids.
 */
const PARTS = Array.from({ length: 30 }, (_, i) => ({ matrix: boxAt(i, 0, 0, 0.5) }))
/** Objects 1 to 30 in groups of ten; with or without a building over them. */
const GROUPS = Object.fromEntries(
  [40, 41, 42].map((id, i) => [id, Array.from({ length: 10 }, (_, k) => i * 10 + k + 1)]),
)
const TREES = { 'one root': { ...GROUPS, 50: [40, 41, 42] }, 'three roots': GROUPS }

/**
 * Finds an object's fragments without the code under test. 41 holds objects 11 to 20 and so gives
 * fragments 10 to 19; 12 is no group and gives fragment 11.
 */
function below(dbId: number): number[] {
  return dbId === 50 ? PARTS.map((_, i) => i) : (GROUPS[dbId]?.map((id) => id - 1) ?? [dbId - 1])
}

const pick = <T>(list: T[]): T => list[Math.floor(Math.random() * list.length)]

/**
 * The same random calls to a model that has everything and to one whose geometry, tree and hierarchy arrive in
 * between must end with the same picture, and that of a few plain sets.
 */
test.each(Object.entries(TREES))('random calls during a load end as after it: %s', (_, groups) => {
  for (let round = 0; round < 150; round++) {
    const made = makeModel(PARTS)
    const loading = new RecordingScene()
    const giveTree = () => {
      made.giveTree(groups)
      loading.api.fireEvent({ type: OBJECT_TREE_CREATED_EVENT, vkt: made.model.getData(), model: made.model })
    }
    const arrivals = [
      ...PARTS.map((_, fragId) => () => made.giveGeometry(fragId)),
      () => made.giveBvh(),
      giveTree,
    ].sort(() => Math.random() - 0.5)
    // The whole model stands first and the loading one second, as the comparisons at the end
    // expect. The loading one must sit in `loading`, where the tree event is fired.
    const sides = [makeWholeModel(PARTS, groups), made.model].map((model) => {
      const host = model === made.model ? loading : new RecordingScene()
      const selector = new MultiModelSelector(host)
      const visibility = new MultiModelVisibilityManager(host)
      selector.addModel(model)
      visibility.addModel(model)
      return { model, host, selector, visibility }
    })
    // Two sets, because switching a part off is kept apart from hiding it: showing or isolating
    // leaves `off` as it is.
    const visible = new Set(PARTS.keys())
    const off = new Set<number>()
    // Arrivals make up three of the nine choices, so about eight of the 32 come within these steps
    // and the others after them.
    for (let step = 0; step < 25; step++) {
      const dbId = pick([1, 2, 3, 11, 12, 25, 40, 41])
      const value = Math.random() < 0.5
      // Without a tree nothing counts as hidden, so that hidden objects stay selected.
      const select = made.model.isObjectTreeCreated() ? 'select' : 'hide'
      const action = pick(['hide', 'show', 'isolate', 'all', 'off', select, 'arrive', 'arrive', 'arrive'])
      for (const { visibility, selector } of sides) {
        if (action === 'hide') visibility.hide(dbId)
        if (action === 'show') visibility.show([dbId])
        if (action === 'isolate') visibility.isolate([dbId])
        if (action === 'all') visibility.isolate()
        if (action === 'off') visibility.setNodeOff(dbId, value)
        if (action === 'select') selector.toggleSelection(dbId)
      }
      for (const fragId of below(dbId)) {
        if (action === 'hide') visible.delete(fragId)
        if (action === 'show') visible.add(fragId)
        if (action === 'off') off[value ? 'add' : 'delete'](fragId)
      }
      // Isolation also brings back what was hidden before: after hiding 12, isolating 41 shows
      // fragments 10 to 19 with 11 among them. Hence the set is emptied and filled anew.
      if (action === 'isolate') visible.clear()
      if (action === 'isolate') for (const fragId of below(dbId)) visible.add(fragId)
      if (action === 'all') for (const fragId of PARTS.keys()) visible.add(fragId)
      if (action === 'arrive') arrivals.pop()?.()
    }
    for (const arrive of arrivals) arrive()

    for (const { model, host, selector } of sides) {
      const frags = model.getFragmentList()
      const shown = PARTS.flatMap((_, fragId) => (frags.isFlagSet(fragId, 1) ? [fragId] : []))
      expect(shown).toEqual([...visible].sort((a, b) => a - b))
      expect(PARTS.flatMap((_, fragId) => (frags.isFragOff(fragId) ? [fragId] : []))).toEqual(
        [...off].sort((a, b) => a - b),
      )
      const selected = new Set(selector.getSelection().flatMap(below))
      expect(host.highlighted).toEqual(selected)
    }
    expect(sides[0].selector.getSelection()).toEqual(sides[1].selector.getSelection())
    // Hides made before the tree came must end up in its nodes as well, not just in the fragments.
    const [whole, late] = sides.map(({ model }) => model.getData().instanceTree?.nodeAccess.nodes)
    expect(late).toEqual(whole)
  }
})

test('what was hidden or selected before the tree came is so in the tree', () => {
  const made = makeModel(PARTS)
  PARTS.forEach((_, fragId) => {
    made.giveGeometry(fragId)
  })
  const host = new RecordingScene()
  const visibility = new MultiModelVisibilityManager(host)
  const selector = new MultiModelSelector(host)
  visibility.addModel(made.model)
  selector.addModel(made.model)
  visibility.hide([3, 12])
  visibility.toggleVisibility(5)
  selector.setSelection([41, 15])
  // Without a tree 41 has no fragments to light up, so only object 15 shows.
  expect(host.highlighted).toEqual(new Set([14]))
  made.giveTree(TREES['one root'])
  host.api.fireEvent({ type: OBJECT_TREE_CREATED_EVENT, vkt: made.model.getData(), model: made.model })
  const tree = made.model.getData().instanceTree
  // Toggling 5 before there was a tree left it shown. Object 40 is not hidden, since only one of
  // its ten objects is.
  expect([3, 5, 12, 40].map((dbId) => tree?.isNodeHidden(dbId))).toEqual([true, false, true, false])
  visibility.toggleVisibility(3)
  expect(made.model.isFragVisible(2)).toBe(true)
  expect(host.highlighted).toEqual(new Set(below(41)))
  selector.toggleSelection(41)
  // Fragment 14 stays lit because object 15 was selected in its own right.
  expect(host.highlighted).toEqual(new Set([14]))
})

test('in a package without object ids every fragment is an object', () => {
  const made = makeModel(PARTS.map((part) => ({ ...part, dbId: 0 })))
  const host = new RecordingScene()
  const selector = new MultiModelSelector(host)
  selector.addModel(made.model)
  // Here the number of a fragment serves as the object id, without the shift by one that holds
  // elsewhere.
  selector.setSelection([0, 3, 4])
  for (const fragId of [2, 3]) made.giveGeometry(fragId)
  expect(host.highlighted).toEqual(new Set([3]))
  // Object 0 is never listed, nor does it count into the box.
  expect(selector.getSelection()).toEqual([3, 4])
  // This is 3 - 0.25; object 0 would pull it to -0.25.
  expect(selector.getSelectionBounds().min.x).toBeCloseTo(2.75)
  const down = new PickRay(new Vector3(3, 0, 10), new Vector3(0, 0, -1))
  expect(made.model.rayIntersect(down, false, [2, 3, 4])?.fragId).toBe(3)
  // Box 2 ends at 2.25 and box 4 begins at 3.75, so at x = 3 only box 3 can be hit.
  expect(made.model.rayIntersect(down, false, [1, 2, 4])).toBeNull()
})

describe('events', () => {
  function scene(groups = TREES['one root']) {
    const host = new RecordingScene()
    const selector = new MultiModelSelector(host)
    const visibility = new MultiModelVisibilityManager(host)
    const model = makeWholeModel(PARTS, groups)
    selector.addModel(model)
    visibility.addModel(model)
    // Empties the record, so that each call tells only what came since the one before.
    const heard = () => host.events.splice(0).map(({ type }) => type)
    return { host, selector, visibility, model, heard }
  }

  test('a selection tells its objects in order, and hiding ends it', () => {
    const { host, selector, visibility, heard } = scene()
    selector.setSelection([7, 3])
    expect(host.events).toMatchObject([
      { type: 'selection', dbIdArray: [3, 7], fragIdsArray: [2, 6] },
      { type: 'aggregateSelection', selections: [{ dbIdArray: [3, 7] }] },
    ])
    heard()
    visibility.hide(40)
    expect(selector.getSelection()).toEqual([])
    // 40 holds both selected objects, so they leave the selection. Sorting the names leaves the
    // order of the events open.
    expect(heard().sort()).toEqual(['aggregateSelection', 'hide', 'selection'])
    visibility.hide([])
    visibility.hide(41)
    expect(heard()).toEqual(['hide'])
    selector.setSelection([])
    // An empty selection is told twice, in both forms, even when nothing was selected before.
    expect(heard()).toEqual(['selection', 'aggregateSelection', 'selection', 'aggregateSelection'])
  })

  test('with two models only the aggregate is told', () => {
    vi.spyOn(console, 'log').mockImplementation(() => {})
    const { selector, heard } = scene()
    const second = makeWholeModel(PARTS)
    selector.addModel(second)
    selector.setSelection([4], second)
    expect(heard()).toEqual(['aggregateSelection'])
    expect(selector.getAggregateSelection()).toEqual([{ model: second, selection: [4] }])
  })

  test('a tap selects what the mode asks for', () => {
    const { selector } = scene()
    selector.setSelectionMode(SelectionMode.FIRST_OBJECT)
    selector.toggleSelection(12)
    expect(selector.getSelection()).toEqual([50])
    // Object 50 covers all thirty boxes, the last of which ends at 29 + 0.25.
    expect(selector.getSelectionBounds().max.x).toBeCloseTo(29.25)
  })

  test('isolated and hidden objects are listed as the user left them', () => {
    const { visibility } = scene()
    visibility.hide(12)
    expect(visibility.getHiddenNodes()).toEqual([12])
    visibility.isolate(41)
    expect([visibility.getIsolatedNodes(), visibility.getHiddenNodes()]).toEqual([[41], []])
    visibility.hide(12)
    // What is hidden inside an isolated object does not join the hidden list.
    expect(visibility.getHiddenNodes()).toEqual([])
    visibility.hide(41)
    visibility.hide(3)
    // Once the isolated object is itself hidden, isolation is over and hidden objects are listed
    // again, but 41 is not among them.
    expect([visibility.getIsolatedNodes(), visibility.getHiddenNodes()]).toEqual([[], [3]])
    visibility.isolate(50)
    expect(visibility.getHiddenNodes()).toEqual([])
  })
})
