/*
 * Checks the viewer's bookkeeping with small cases that can be worked out by hand: which
 * geometries stay on the GPU, where fragments lie once they are moved or added, and how the object
 * tree finds and hides nodes. The fragment tests let geometry arrive step by step and read bounds
 * and flags back from the model's list. The object tests build a tree whose nodes hang one under
 * another.
 */
import { describe, expect, test, vi } from 'vitest'
import { boxAt, makeModel } from '../../test/fixtures/makeModel'
import { Box3, Matrix4, MeshBasicMaterial, Plane, Quaternion, Vector3 } from '../foundation/three'
import { InstanceTreeAccess } from '../shared/InstanceTreeAccess'
import { InstanceTreeStorage } from '../shared/InstanceTreeStorage'
import { FragmentPointer } from './FragmentPointer'
import {
  MESH_VISIBLE,
  NODE_FLAG_HIDE,
  NODE_TYPE_ASSEMBLY,
  NODE_TYPE_COMPOSITE,
  NODE_TYPE_GEOMETRY,
  NODE_TYPE_LAYER,
  NODE_TYPE_MODEL,
  SelectionMode,
} from './flags'
import { fitsOnGpu, isStreamed } from './GeometryList'
import { InstanceTree } from './InstanceTree'

const MB = 1024 * 1024

describe('which geometries stay on the GPU', () => {
  // Between the limit and full, size times uses decides for a model: 50,000 used twice makes
  // 100,000 and stays, 99,999 used once is streamed. Once memory is full, even a hundred uses do
  // not help.
  test.each([
    ['little in use', { bytes: 10, uses: 1, memory: 0 }, false],
    ['below the limit', { bytes: 10, uses: 1, memory: 256 * MB - 1 }, false],
    ['at the limit, small', { bytes: 50_000, uses: 1, memory: 256 * MB }, true],
    ['at the limit, just worth it', { bytes: 50_000, uses: 2, memory: 300 * MB }, false],
    ['at the limit, just not worth it', { bytes: 99_999, uses: 1, memory: 300 * MB }, true],
    ['at the limit, a drawing', { bytes: 10, uses: 1, memory: 300 * MB, is2d: true }, false],
    ['full', { bytes: MB, uses: 100, memory: 512 * MB }, true],
    ['full, a drawing', { bytes: MB, uses: 100, memory: 1024 * MB, is2d: true }, true],
    ['many objects, small', { bytes: 10, uses: 1, memory: 0, geometries: 10_000 }, true],
  ])('%s', (_, { bytes, uses, memory, geometries = 1, is2d = false }: Load, streamed) => {
    expect(isStreamed(bytes, uses, { memory, geometries, is2d })).toBe(streamed)
  })

  test('all of a package that is small and has few meshes', () => {
    expect(fitsOnGpu(256 * MB, 0, 9999)).toBe(true)
    expect(fitsOnGpu(256 * MB, 0, 10_000)).toBe(false)
    // One use of a mesh lifts the bound of 256 MB by six bytes, but not by seven.
    expect(fitsOnGpu(256 * MB + 6, 1, 1)).toBe(true)
    expect(fitsOnGpu(256 * MB + 7, 1, 1)).toBe(false)
    // So many uses of its meshes would make any package small.
    expect(fitsOnGpu(513 * MB, 1e9, 1)).toBe(false)
    expect(fitsOnGpu(0, 0, 0)).toBe(false)
  })
})

interface Load {
  bytes: number
  uses: number
  memory: number
  geometries?: number
  is2d?: boolean
}

describe('fragments', () => {
  // Boxes with sides of 2, so they reach from -1 to 1, 9 to 11 and 19 to 21 along x.
  const parts = [0, 10, 20].map((x) => ({ matrix: boxAt(x, 0, 0, 2) }))
  const box = new Box3()

  test('a part moves before and after its geometry has come', () => {
    const made = makeModel(parts)
    const frags = made.model.getFragmentList()
    const middle = (fragId: number) => {
      frags.getWorldBounds(fragId, box)
      return box.getCenter(new Vector3()).toArray().map(Math.round)
    }
    const pointer = new FragmentPointer(frags, 1)
    expect(pointer.getAnimTransform()).toBe(false)
    pointer.position?.set(0, 5, 0)
    // A quarter turn about the up axis takes x to y.
    pointer.quaternion?.setFromAxisAngle(new Vector3(0, 0, 1), Math.PI / 2)
    pointer.updateAnimTransform()
    // The turn goes first, and about the origin: (10, 0, 0) becomes (0, 10, 0), and the move adds
    // 5. The other way round it would be (-5, 10, 0).
    expect(middle(1)).toEqual([0, 15, 0])
    made.giveGeometry(1)
    expect(middle(1)).toEqual([0, 15, 0])

    // Null keeps the turn, while the new position replaces the old one: the 5 along y is gone, not
    // added to.
    frags.updateAnimTransform(1, null, null, new Vector3(0, 0, 7))
    expect(middle(1)).toEqual([0, 10, 7])
    const matrix = new Matrix4()
    frags.getWorldMatrix(1, matrix)
    expect(new Vector3().setFromMatrixPosition(matrix).toArray().map(Math.round)).toEqual([0, 10, 7])
    expect(frags.getAnimTransform(0, null, new Quaternion())).toBe(false)
    // With no values the part goes back to where the package put it; an id beyond the list is
    // passed over.
    frags.updateAnimTransform(1)
    frags.updateAnimTransform(99)
    expect(middle(1)).toEqual([10, 0, 0])
  })

  test('a part beyond those of the package finds its place, also while others are moved', () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
    const made = makeModel(parts)
    const { model } = made
    for (const fragId of [0, 1, 2]) made.giveGeometry(fragId)
    const frags = model.getFragmentList()
    frags.updateAnimTransform(0, null, null, new Vector3(1, 0, 0))
    const geometry = frags.getGeometry(0)
    if (!geometry) throw new Error('no geometry')
    const mesh = { geometry, material: new MeshBasicMaterial(), matrix: boxAt(0, 50, 0) }
    expect(model.setFragment(undefined, mesh)).toBe(3)
    // Leaves 4 to 19 empty. The count is then 21, yet the batches visit just the five real parts.
    model.setFragment(20, mesh)
    expect(warn).toHaveBeenCalledOnce()
    expect(frags.getCount()).toBe(21)
    const visited: number[] = []
    for (const batch of model.getGeomScenes()) batch?.forEachNoMesh((fragId) => visited.push(fragId))
    expect(visited).toEqual([0, 1, 2, 3, 20])
    frags.updateAnimTransform(20, null, null, new Vector3(0, 1, 0))
    frags.getWorldBounds(20, box)
    expect([box.min.y, box.max.y]).toEqual([50.5, 51.5])
    expect([frags.isFlagSet(20, MESH_VISIBLE), frags.isFlagSet(10, MESH_VISIBLE)]).toEqual([true, false])
    frags.setVisibility(20, true)
    expect(frags.areAllVisible()).toBe(true)
    warn.mockRestore()
  })

  test('a plane finds what it crosses or touches, where that is now', () => {
    const made = makeModel(parts)
    const frags = made.model.getFragmentList()
    // A plane at the given x with a tolerance of 0.01: 1.005 still touches the first box, which
    // ends at 1, and 1.02 does not.
    const at = (x: number) => frags.fragmentsAcross(new Plane(new Vector3(1, 0, 0), -x), 0.01)
    expect([0, 1, 1.005, 1.02, 8.995, 10].map(at)).toEqual([[0], [0], [0], [], [1], [1]])
    frags.updateAnimTransform(1, null, null, new Vector3(-10, 0, 0))
    expect([0, 10].map(at)).toEqual([[0, 1], []])
    const aslant = new Plane(new Vector3(0.6, 0.8, 0), 0)
    // Both boxes lie at the origin now and reach 0.6 + 0.8 = 1.4 along the normal; the plane
    // stands at 2.2 * 0.6 = 1.32.
    expect(frags.fragmentsAcross(aslant.translate(new Vector3(2.2, 0, 0)))).toEqual([0, 1])
    // `translate` changes the plane itself, so the shifts add up to 2.4 and the distance to 1.44,
    // just past the corners.
    expect(frags.fragmentsAcross(aslant.translate(new Vector3(0.2, 0, 0)))).toEqual([])
  })

  test('only lines are hidden as lines, and what is off does not count into the view', () => {
    const made = makeModel(parts)
    const frags = made.model.getFragmentList()
    made.giveGeometry(0)
    made.giveGeometry(1)
    const geometry = frags.getGeometry(0)
    if (!geometry) throw new Error('no geometry')
    const line = { geometry, material: new MeshBasicMaterial(), isLine: true }
    frags.setMesh(1, line)
    const off = () => [0, 1, 2].map((fragId) => frags.isFragOff(fragId))
    const right = () => made.model.getVisibleBounds().max.x
    made.finish()
    made.model.hideLines(true)
    // Part 2 has no mesh yet and does not count into the view, so the right edge is that of part
    // 0.
    expect([off(), right()]).toEqual([[false, true, false], 1])
    expect(frags.areAllVisible()).toBe(true)
    // A line that comes while lines are hidden is off at once.
    frags.setMesh(2, line)
    expect([off(), right()]).toEqual([[false, true, true], 1])
    made.model.setFragOff(1, true)
    made.model.hideLines(false)
    // Part 1 was also switched off by itself and stays so; part 2 returns and takes the edge to
    // 21.
    expect([off(), right()]).toEqual([[false, true, false], 21])
  })
})

describe('objects', () => {
  /** Each under the one before it. */
  function chain(...types: number[]): InstanceTree {
    const storage = new InstanceTreeStorage(types.length + 1, 1)
    types.forEach((type, i) => {
      const isLeaf = i === types.length - 1
      // Node ids start at 1, with 0 as the parent of the top one. The last node gets fragment 0,
      // the others get the next node as their child.
      storage.setNode(i + 1, i, `Node ${i}`, type, isLeaf ? [0] : [i + 2], isLeaf)
    })
    return new InstanceTree(new InstanceTreeAccess(storage.flatten(), 1), types.length, types.length - 1)
  }
  const { LEAF_OBJECT, FIRST_OBJECT, LAST_OBJECT } = SelectionMode

  test.each([
    ['a wall', [NODE_TYPE_MODEL, NODE_TYPE_LAYER, NODE_TYPE_ASSEMBLY, NODE_TYPE_GEOMETRY], 3, 4],
    [
      'a door panel',
      [NODE_TYPE_ASSEMBLY, NODE_TYPE_COMPOSITE, NODE_TYPE_COMPOSITE, NODE_TYPE_GEOMETRY],
      1,
      3,
    ],
    ['nothing real', [NODE_TYPE_MODEL, NODE_TYPE_LAYER, NODE_TYPE_LAYER, NODE_TYPE_LAYER], 4, 4],
  ])('a tap on %s selects by mode', (_, types, first, last) => {
    const tree = chain(...types)
    // The tap is on node 4, the lowest. In these rows the first object is the topmost node that is
    // neither model nor layer, and the last is the lowest composite; where there is none, node 4
    // itself is taken.
    const found = [LEAF_OBJECT, FIRST_OBJECT, LAST_OBJECT].map((mode) => tree.findNodeForSelection(4, mode))
    expect(found).toEqual([4, first, last])
  })

  test('hidden objects are counted and keep their type; unknown ones are nothing', () => {
    const tree = chain(NODE_TYPE_MODEL, NODE_TYPE_GEOMETRY)
    // The answer says whether anything changed, so hiding twice counts once.
    expect([tree.setNodeHidden(2, true), tree.setNodeHidden(2, true), tree.numHidden]).toEqual([
      true,
      false,
      1,
    ])
    expect([tree.isNodeHidden(2), tree.isNodeOff(2), tree.getNodeType(2)]).toEqual([true, false, 6])
    expect([tree.setNodeHidden(77, true), tree.isNodeHidden(77), tree.getNodeName(77)]).toEqual([
      false,
      false,
      undefined,
    ])
    tree.setFlagGlobal(NODE_FLAG_HIDE, false)
    expect(tree.isNodeHidden(2)).toBe(false)
  })
})
