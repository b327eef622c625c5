import type { StateFilter } from '../../core/applyStateFilter'
import type { ViewerStateRecord } from '../../core/ViewerState'
import { MathUtils, Ray, Vector3 } from '../../foundation/three'
import { VIEWER_STATE_FILTER as SAVEPOINT_FILTER } from '../shared/savepoints'

/** What viewers in one review tell each other. Who reads it trusts nothing: a payload is whole, or it is none. */

/** What others learn of this view beside its camera. */
export const VIEWER_STATE_FILTER: StateFilter = { ...SAVEPOINT_FILTER, viewport: false, cutplanes: true }

/** Far beyond any building. What is drawn has 32 bits for a number. */
const FARTHEST = 1e15

export interface SharedView {
  /** The sender's view goes its own way. */
  isApart: boolean
  position: Vector3
  target: Vector3
  up: Vector3
}

/** Position, target and up. */
export function numbersOf({ position, target, up }: Omit<SharedView, 'isApart'>): number[] {
  return [position, target, up].flatMap(rounded)
}

export function writePointer(sender: string | null, { origin, direction }: Ray): unknown[] {
  return [sender, ...[origin, direction].flatMap(rounded)]
}

export function readCamera(content: unknown, sender: string | null): SharedView | undefined {
  const [id, isApart, ...numbers] = Array.isArray(content) ? content : []
  const [position, target, up] = vectorsOf(numbers, 3)
  if (id !== sender || typeof isApart !== 'boolean' || !position || !target || !up) return undefined
  return position.equals(target) || up.lengthSq() === 0 ? undefined : { isApart, position, target, up }
}

export function readPointer(content: unknown, sender: string | null): Ray | undefined {
  const [id, ...numbers] = Array.isArray(content) ? content : []
  const [origin, direction] = vectorsOf(numbers, 2)
  return id === sender && origin && direction ? new Ray(origin, direction) : undefined
}

/** Objects and cuts alone: settings would stay in the user's browser. */
export function readState(content: unknown): ViewerStateRecord | undefined {
  const { objectSet, cutplanes = [] } = (parse(content) ?? {}) as Record<string, unknown>
  const { id, isolated, hidden, explodeScale } = (Array.isArray(objectSet) && objectSet[0]) || {}
  const isWhole =
    [id, isolated, hidden].every((list) => Array.isArray(list) && list.every(isId)) &&
    Array.isArray(cutplanes) &&
    cutplanes.every(isPlane)
  if (!isWhole) return undefined
  const scale = isPossible(explodeScale) ? { explodeScale: MathUtils.clamp(explodeScale, 0, 1) } : {}
  return { objectSet: [{ id, isolated, hidden, ...scale }], cutplanes }
}

function parse(text: unknown): unknown {
  try {
    return JSON.parse(text as string)
  } catch {
    return undefined
  }
}

/** The layers of a drawing are numbers as texts. */
function isId(value: unknown): boolean {
  return Number.isInteger(typeof value === 'string' && value ? Number(value) : value)
}

function isPlane(plane: unknown): boolean {
  if (!Array.isArray(plane) || plane.length !== 4 || !plane.every(isPossible)) return false
  // One that faces nowhere would cut away all or nothing.
  return Math.hypot(plane[0], plane[1], plane[2]) > 0
}

function isPossible(value: unknown): value is number {
  return Number.isFinite(value) && Math.abs(value as number) < FARTHEST
}

/** None unless all of them are whole. */
function vectorsOf(numbers: unknown[], count: number): Vector3[] {
  if (numbers.length !== 3 * count || !numbers.every(isPossible)) return []
  return Array.from({ length: count }, (_, i) => new Vector3().fromArray(numbers as number[], 3 * i))
}

/** Three decimals keep the messages short. */
function rounded({ x, y, z }: Vector3): number[] {
  return [x, y, z].map((value) => Math.round(value * 1000) / 1000)
}
