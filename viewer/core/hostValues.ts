import { Color, Vector4 } from '../foundation/three'

/**
 * The door for values that host pages bring. What can be understood is answered in the viewer's own form. Of all else
 * the console tells what was wanted, the answer is undefined, and nothing changes.
 */

export interface ColorRecord {
  r: number
  g: number
  b: number
}

/** A colour as a record of channels from 0 to 1, as a number (0xff0000), or as style sheets write it. */
export type HostColor = ColorRecord | string | number

/** Four numbers, by their names or as a list. */
export type HostPlane = { x: number; y: number; z: number; w: number } | readonly number[]

export function colorFrom(operation: string, given: unknown): Color | undefined {
  return understood(operation, given, readColor(given), 'a colour: { r: 1, g: 0, b: 0 } or "#ff0000"')
}

/** Without any there is an empty list. */
export function planesFrom(operation: string, given: unknown): Vector4[] | undefined {
  const planes = (isPlane(given) ? [given] : [given ?? []].flat()).map(readPlane)
  const isWhole = planes.every((plane) => plane !== undefined)
  return understood(operation, given, isWhole ? planes : undefined, 'planes: [{ x: 0, y: 0, z: 1, w: -3 }]')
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

/** A record, or the text that JSON makes of it. */
export function recordFrom<Value extends object>(
  operation: string,
  given: Value | string,
): Value | undefined {
  return understood(operation, given, readRecord(given) as Value | undefined, 'a record, or its JSON')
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

function readColor(given: unknown): Color | undefined {
  if (typeof given === 'number') return Number.isFinite(given) ? new Color(given) : undefined
  if (typeof given === 'string') return CSS.supports('color', given) ? styleColor(given) : undefined
  const { r, g, b } = (given ?? {}) as Partial<ColorRecord>
  const channels = [r, g, b].map(readNumber)
  return channels.every((channel) => channel !== undefined) ? new Color(...(channels as Channels)) : undefined
}

type Channels = [number, number, number]

/** The browser knows all ways to write one, and answers the shortest. */
function styleColor(style: string): Color | undefined {
  const pen = document.createElement('canvas').getContext('2d')
  return pen ? new Color(Object.assign(pen, { fillStyle: style }).fillStyle) : undefined
}

function isPlane(given: unknown): given is readonly unknown[] {
  return Array.isArray(given) && given.length === 4 && given.every((entry) => readNumber(entry) !== undefined)
}

/** One without a direction would cut everything away, or nothing. */
function readPlane(given: unknown): Vector4 | undefined {
  const { x, y, z, w } = (given ?? {}) as Record<string, unknown>
  const numbers = (Array.isArray(given) ? given : [x, y, z, w]).map(readNumber)
  if (numbers.length !== 4 || numbers.includes(undefined)) return undefined
  const plane = new Vector4().fromArray(numbers as number[])
  return plane.x || plane.y || plane.z ? plane : undefined
}

function readRecord(given: unknown): object | undefined {
  try {
    const value = typeof given === 'string' ? JSON.parse(given) : given
    return value && typeof value === 'object' && !Array.isArray(value) ? value : undefined
  } catch {
    return undefined
  }
}
