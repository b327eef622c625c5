/**
 * The door for values that host pages bring. Of a wrong one the console tells what was wanted, and nothing changes.
 */

export interface ColorRecord {
  r: number
  g: number
  b: number
}

interface Kind {
  wanted: string
  fits(given: unknown): boolean
}

const KINDS = {
  number: { wanted: 'a number', fits: Number.isFinite },
  boolean: { wanted: 'true or false', fits: (given) => typeof given === 'boolean' },
  color: { wanted: 'a colour: { r: 1, g: 0, b: 0 }', fits: (given) => hasNumbers(given, 'r', 'g', 'b') },
  planes: {
    wanted: 'planes: [{ x: 0, y: 0, z: 1, w: -3 }]',
    fits: (given) => Array.isArray(given) && given.every(isPlane),
  },
  view: {
    wanted: 'a list of 13 numbers',
    fits: (given) => Array.isArray(given) && given.length >= 13 && given.every(Number.isFinite),
  },
  record: {
    wanted: 'a record',
    fits: (given) => typeof given === 'object' && given !== null && !Array.isArray(given),
  },
} satisfies Record<string, Kind>

export function isUsable(operation: string, given: unknown, kind: keyof typeof KINDS): boolean {
  const { wanted, fits }: Kind = KINDS[kind]
  if (fits(given)) return true
  console.warn(`Viewer3D.${operation} can't use this, it takes ${wanted}.`, given)
  return false
}

function hasNumbers(given: unknown, ...fields: string[]): boolean {
  return fields.every((field) =>
    Number.isFinite((given as Record<string, unknown> | null | undefined)?.[field]),
  )
}

/** A plane has a direction: any other would cut everything away, or nothing. */
function isPlane(given: { x: number; y: number; z: number } | null): boolean {
  return hasNumbers(given, 'x', 'y', 'z', 'w') && Boolean(given?.x || given?.y || given?.z)
}
