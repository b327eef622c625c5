/** Metres in a unit, and units in a metre. The second figures are not the exact reciprocals of the first. */
const MILLIMETRE = [0.001, 1000]
const CENTIMETRE = [0.01, 100]
const INCH = [0.0254, 39.37007874]
const FOOT = [0.3048, 3.280839895]
const METRE = [1, 1]

const FACTORS = new Map([
  ['mm', MILLIMETRE],
  ['cm', CENTIMETRE],
  ['m', METRE],
  ['m-and-cm', METRE],
  ['in', INCH],
  ['decimal-in', INCH],
  ['fractional-in', INCH],
  ['ft', FOOT],
  ['decimal-ft', FOOT],
  ['ft-and-fractional-in', FOOT],
  ['ft-and-decimal-in', FOOT],
])

/** A length in another unit, or with the type "square" an area. Unknown units count as metres. */
export function convertUnits(fromUnits: string, toUnits: string, d: number, type?: string): number {
  if (fromUnits === toUnits) return d
  const [toMetres] = FACTORS.get(fromUnits) ?? METRE
  const [, fromMetres] = FACTORS.get(toUnits) ?? METRE
  const factor = fromMetres * toMetres
  return d * (type === 'square' ? factor * factor : factor)
}
