import { Quaternion } from '../../foundation/three'

/** The animation file of a package. Times are in seconds, positions in the viewer's world. */
export interface AnimationSet {
  duration?: number
  animations?: AnimationTrack[]
}

export interface AnimationTrack {
  /** "mesh", "camera", "visibility", "annotation" or "polyline". */
  type: string
  /** The animated object, for meshes and visibility. */
  id?: number
  /** Page id of a label. */
  name?: string
  /** The first entry drives the track; the key times of all count as places to stop at. */
  hierarchy?: { keys?: AnimationKey[] }[]
  custom?: { transform?: string; att?: number }
}

/** A key has only the fields that it sets. */
export interface AnimationKey {
  time: number
  pos?: number[]
  rot?: number[] | { _x: number; _y: number; _z: number; _w: number }
  scl?: number[]
  up?: number[]
  target?: number[]
  /** Degrees. */
  fov?: number
  perspective?: boolean
  vis?: 0 | 1
  opa?: number
  text?: string
  points?: number[][]
  /** Present on a key that is no place to stop at. */
  xk?: unknown
}

export type PreparedKey = Omit<AnimationKey, 'rot'> & { rot?: Quaternion; index: number }
export type KeyField = Exclude<keyof AnimationKey, 'time' | 'xk'>

/** Keys ready to play: no negative times, no two at the same time. The file's own record stays as it is. */
export function prepareKeys(keys: AnimationKey[] = []): PreparedKey[] {
  const prepared: PreparedKey[] = []
  for (const { rot, ...key } of keys) {
    const time = Math.max(key.time, 0)
    if (time === prepared.at(-1)?.time) continue
    prepared.push({ ...key, ...(rot && { rot: toQuaternion(rot) }), time, index: prepared.length })
  }
  return prepared
}

function toQuaternion(rot: NonNullable<AnimationKey['rot']>): Quaternion {
  const [x, y, z, w] = Array.isArray(rot) ? rot : [rot._x, rot._y, rot._z, rot._w]
  return new Quaternion(x, y, z, w)
}

/** The two keys between which a field stands at a time: the later one is the first key when no other follows. */
export function findKeyPair(keys: PreparedKey[], field: KeyField, time: number): [PreparedKey, PreparedKey] {
  let previous = keys[0]
  let next = nextKeyWith(keys, field, 1)
  while (next.time < time && next.index > previous.index) {
    previous = next
    next = nextKeyWith(keys, field, next.index + 1)
  }
  return [previous, next]
}

function nextKeyWith(keys: PreparedKey[], field: KeyField, from: number): PreparedKey {
  for (let i = from % keys.length; i < keys.length; i++) if (field in keys[i]) return keys[i]
  return keys[0]
}
