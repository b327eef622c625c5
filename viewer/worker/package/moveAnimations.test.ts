/*
 * Checks what moveAnimations does to animation keys when a model loses its global offset. The keys
 * are changed in place, so the first test works out the expected point before the call and plays
 * the changed key after it; the second compares the keys themselves.
 */
import { Matrix4, Quaternion, Vector3 } from 'three'
import { expect, test } from 'vitest'
import type { AnimationKey, AnimationTrack } from '../../../tools/modelFiles/animation'
import { type AnimationDocument, moveAnimations } from './moveAnimations'

const OFFSET = new Vector3(1000, -200, 30)
/**
 * A third of a turn about the diagonal: x goes to y, y to z and z to x. Keys that hold their
 * rotation as an object must carry these numbers, since placed uses this quaternion for them.
 */
const turn = new Quaternion(0.5, 0.5, 0.5, 0.5)
const turnedAsObject = { _x: turn.x, _y: turn.y, _z: turn.z, _w: turn.w }

function placed({ pos = [0, 0, 0], rot = [0, 0, 0, 1], scl = [1, 1, 1] }: AnimationKey): Matrix4 {
  const quaternion = Array.isArray(rot) ? new Quaternion(...rot) : turn
  return new Matrix4().compose(new Vector3(...pos), quaternion, new Vector3(...scl))
}

test.each<[string, Partial<AnimationKey>]>([
  ['moved', { pos: [1, 2, 3] }],
  ['turned and moved', { pos: [1, 2, 3], rot: [0, 0, Math.SQRT1_2, Math.SQRT1_2] }],
  ['turned alone', { rot: turnedAsObject }],
  ['scaled, turned and moved', { pos: [1, 2, 3], rot: turnedAsObject, scl: [1, 2, 3] }],
])('a part that is %s ends at the same place with the global offset', (_, fields) => {
  const key: AnimationKey = { time: 0, ...fields }
  const point = new Vector3(1010, -190, 33)
  const expected = point.clone().applyMatrix4(placed(key))

  moveAnimations(documentOf({ type: 'mesh', hierarchy: [{ keys: [key] }] }), OFFSET)
  // The point is shifted into the frame without the offset, played there, and shifted back.
  const seen = point.clone().sub(OFFSET).applyMatrix4(placed(key)).add(OFFSET)
  expect(seen.distanceTo(expected)).toBeLessThan(1e-6)
})

test('all other places lose the offset, whatever else their keys carry', () => {
  const keys: AnimationKey[] = [
    { time: 0, pos: [1000, 0, 0], target: [0, 0, 30], up: [0, 0, 1], rot: [0, 0, 1, 0] },
    { time: 1, points: [[1000, -200, 30]] },
  ]
  // A camera gets no correction for its rotation: pos just loses the offset, giving 1000 - 1000, 0
  // + 200 and 0 - 30.
  moveAnimations(documentOf({ type: 'camera', hierarchy: [{ keys }] }), OFFSET)
  expect(keys).toEqual([
    { time: 0, pos: [0, 200, -30], target: [-1000, 200, 0], up: [0, 0, 1], rot: [0, 0, 1, 0] },
    { time: 1, points: [[0, 0, 0]] },
  ])
})

function documentOf(...animations: AnimationTrack[]): AnimationDocument {
  return { animations } as unknown as AnimationDocument
}
