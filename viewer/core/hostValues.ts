import { Color, Vector4, type Vector4Like } from '../foundation/three'

/**
 * The door for values that host pages bring. What can be understood is answered in the viewer's own form. Of all else
 * the console tells what was wanted, the answer is undefined, and nothing changes.
 */

export interface ColorRecord {
  r: number
  g: number
  b: number
}

/** A plane with a direction: any other would cut everything away, or nothing. */
const isPlane = ({ x, y, z, w }: Vector4Like) => [x, y, z, w].every(Number.isFinite) && (x || y || z)

export function colorFrom(operation: string, given: ColorRecord): Color | undefined {
  const channels = [given?.r, given?.g, given?.b]
  const color = channels.every(Number.isFinite) ? new Color(...(channels as Channels)) : undefined
  return understood(operation, given, color, 'a colour: { r: 1, g: 0, b: 0 }')
}

type Channels = [number, number, number]

/** Without any there is an empty list. */
export function planesFrom(operation: string, given?: readonly Vector4Like[] | null): Vector4[] | undefined {
  const planes = given ?? []
  const isWhole = Array.isArray(planes) && planes.every((plane) => plane && isPlane(plane))
  const wanted = 'planes: [{ x: 0, y: 0, z: 1, w: -3 }]'
  return understood(
    operation,
    given,
    isWhole ? planes.map(({ x, y, z, w }) => new Vector4(x, y, z, w)) : undefined,
    wanted,
  )
}

export function numberFrom(operation: string, given: unknown): number | undefined {
  return understood(operation, given, readNumber(given), 'a number')
}

/** Of the same kind as the setting's first value. Pages read some from a field, as a text. */
export function settingFrom<Value>(operation: string, given: Value, first: unknown): Value | undefined {
  if (typeof first === 'number') return numberFrom(operation, given) as Value | undefined
  return (typeof first === 'boolean' ? Boolean(given) && given !== 'false' : given) as Value
}

export function numbersFrom(operation: string, given: unknown, count: number): number[] | undefined {
  const numbers = Array.isArray(given) ? given.map(readNumber) : []
  const isWhole = numbers.length >= count && numbers.slice(0, count).every((number) => number !== undefined)
  return understood(
    operation,
    given,
    isWhole ? (numbers as number[]) : undefined,
    `a list of ${count} numbers`,
  )
}

function understood<Value>(
  operation: string,
  given: unknown,
  value: Value | undefined,
  wanted: string,
): Value | undefined {
  if (value === undefined) console.warn(`Viewer3D.${operation} can't use this, it takes ${wanted}.`, given)
  return value
}

function readNumber(given: unknown): number | undefined {
  const number = typeof given === 'string' && given.trim() ? Number(given) : given
  return Number.isFinite(number) ? (number as number) : undefined
}
