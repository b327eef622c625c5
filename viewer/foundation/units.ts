export const ModelUnits = {
  METER: 'm',
  CENTIMETER: 'cm',
  MILLIMETER: 'mm',
  FOOT: 'ft',
  INCH: 'in',
} as const

export type ModelUnit = (typeof ModelUnits)[keyof typeof ModelUnits]

const UNITS: { unit: ModelUnit; metres: number; names: string[] }[] = [
  { unit: 'm', metres: 1, names: ['meter', 'meters', 'm'] },
  { unit: 'ft', metres: 0.3048, names: ['feet and inches', 'foot', 'feet', 'ft'] },
  { unit: 'in', metres: 0.0254, names: ['inch', 'inches', 'in'] },
  { unit: 'cm', metres: 0.01, names: ['centimeter', 'centimeters', 'cm'] },
  { unit: 'mm', metres: 0.001, names: ['millimeter', 'millimeters', 'mm'] },
]

const find = (name: unknown) => UNITS.find(({ names }) => names.includes(String(name).toLowerCase()))

/** The unit that a model file names, null when it is none of ours. */
export function unitOf(name: unknown): ModelUnit | null {
  return find(name)?.unit ?? null
}

/** Metres in one unit; 1 for unknown units. */
export function metresPer(name: unknown): number {
  return find(name)?.metres ?? 1
}
