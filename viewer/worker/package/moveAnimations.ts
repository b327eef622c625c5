import { JovMatrix4 } from '../../shared/JovMatrix4'
import type { Vector3Record } from '../../shared/vectors'

type Point = [x: number, y: number, z: number]

/** What has to be moved in an animation document; everything else passes unchanged. */
export interface AnimationDocument {
  animations?: { type?: string; hierarchy?: { keys?: AnimationKey[] }[] }[]
}

interface AnimationKey {
  pos?: Point
  rot?: [x: number, y: number, z: number, w: number] | { _x: number; _y: number; _z: number; _w: number }
  scl?: Point
  target?: Point
  points?: Point[]
}

/** Takes the global offset from every place in the document, as the fragments lose it too. */
export function moveAnimations({ animations = [] }: AnimationDocument, globalOffset: Vector3Record): void {
  for (const { type, hierarchy = [] } of animations) {
    for (const { keys = [] } of hierarchy) {
      if (type === 'mesh') keepCentres(keys, globalOffset)
      for (const { pos, target, points = [] } of keys) {
        if (pos && type !== 'mesh') subtract(pos, globalOffset)
        if (target) subtract(target, globalOffset)
        for (const point of points) subtract(point, globalOffset)
      }
    }
  }
}

/**
 * Parts turn and grow about the origin, and the offset has put that elsewhere. Their positions make up for it:
 * they lose g - R·S·g. So a plain move stays as it is, and a track without positions gets some.
 */
function keepCentres(keys: AnimationKey[], globalOffset: Vector3Record): void {
  const hasPositions = keys.some((key) => key.pos)
  for (const key of keys) {
    if (!key.rot && !key.scl) continue
    if (!hasPositions) key.pos = [0, 0, 0]
    if (!key.pos) continue
    const { x, y, z } = turned(globalOffset, key)
    subtract(key.pos, { x: globalOffset.x - x, y: globalOffset.y - y, z: globalOffset.z - z })
  }
}

function turned(point: Vector3Record, { rot = [0, 0, 0, 1], scl = [1, 1, 1] }: AnimationKey): Vector3Record {
  const [x, y, z, w] = Array.isArray(rot) ? rot : [rot._x, rot._y, rot._z, rot._w]
  const scale = { x: scl[0], y: scl[1], z: scl[2] }
  return new JovMatrix4(true)
    .compose({ x: 0, y: 0, z: 0 }, { x, y, z, w }, scale)
    .transformPoint({ ...point })
}

function subtract(point: Point, { x, y, z }: Vector3Record): void {
  point[0] -= x
  point[1] -= y
  point[2] -= z
}
