import type { StateFilter } from '../../core/applyStateFilter'
import type { ViewerStateRecord } from '../../core/ViewerState'
import { Ray, Vector3 } from '../../foundation/three'
import { VIEWER_STATE_FILTER as SAVEPOINT_FILTER } from '../shared/savepoints'

/** What viewers in one review tell each other. Who reads it trusts nothing: a payload is whole, or it is none. */

/** What others learn of this view beside its camera. */
export const VIEWER_STATE_FILTER: StateFilter = { ...SAVEPOINT_FILTER, viewport: false, cutplanes: true }

/** What others may change here: no settings, which the user's browser would keep. */
export const RECEIVED_FILTER: StateFilter = { objectSet: true, cutplanes: true }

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

export function readState(content: unknown): ViewerStateRecord | undefined {
  let state: ViewerStateRecord | null
  try {
    state = JSON.parse(String(content))
  } catch {
    return undefined
  }
  const objects = state?.objectSet?.[0]
  const lists = [objects?.id, objects?.isolated, objects?.hidden]
  if (!lists.every((list) => Array.isArray(list) && list.every(isNumeric))) return undefined
  const planes: unknown = state?.cutplanes ?? []
  return state && Array.isArray(planes) && planes.every(isPlane) ? state : undefined
}

/** The layers of a drawing are numbers as texts. */
function isNumeric(value: unknown): boolean {
  return Number.isFinite(typeof value === 'string' && value ? Number(value) : value)
}

function isPlane(plane: unknown): boolean {
  return Array.isArray(plane) && plane.length === 4 && plane.every(Number.isFinite)
}

/** None unless all of them are whole. */
function vectorsOf(numbers: unknown[], count: number): Vector3[] {
  if (numbers.length !== 3 * count || !numbers.every(Number.isFinite)) return []
  return Array.from({ length: count }, (_, i) => new Vector3().fromArray(numbers as number[], 3 * i))
}

/** Three decimals keep the messages short. */
function rounded({ x, y, z }: Vector3): number[] {
  return [x, y, z].map((value) => Math.round(value * 1000) / 1000)
}
