import { convertUnits } from '../../core/convertUnits'
import { formatValueWithUnits } from '../../core/formatValueWithUnits'
import { ModelUnits } from '../../foundation/units'

export interface UnitOption {
  /** Key of its text. */
  name: string
  /** As `formatValueWithUnits` knows it. */
  type: string
}

export const UNITS: readonly Readonly<UnitOption>[] = [
  { name: 'Unknown', type: '' },
  { name: 'Decimal feet', type: 'decimal-ft' },
  { name: 'Feet and fractional inches', type: 'ft-and-fractional-in' },
  { name: 'Feet and decimal inches', type: 'ft-and-decimal-in' },
  { name: 'Decimal inches', type: 'decimal-in' },
  { name: 'Fractional inches', type: 'fractional-in' },
  { name: 'Meters', type: 'm' },
  { name: 'Centimeters', type: 'cm' },
  { name: 'Millimeters', type: 'mm' },
  { name: 'Meters and centimeters', type: 'm-and-cm' },
]

/** A precision is a place in one of these lists. */
const DECIMALS = ['0', '0.1', '0.01', '0.001', '0.0001', '0.00001']
const FRACTIONS = ['1', '1/2', '1/4', '1/8', '1/16', '1/32', '1/64']

/** Units of model files that have another name in the list. */
const SAME_AS: Record<string, string> = { ft: 'decimal-ft', in: 'decimal-in' }
/** What an area is measured in where lengths have two units. */
const AREA_UNITS: Record<string, string> = {
  'ft-and-fractional-in': 'ft',
  'ft-and-decimal-in': 'ft',
  'm-and-cm': 'm',
}

const DECIMAL = 3

/** The place in `UNITS`; 0 for a unit that nobody knows. */
export function placeOfUnit(unit: string): number {
  const type = Object.hasOwn(SAME_AS, unit) ? SAME_AS[unit] : unit
  return Math.max(
    UNITS.findIndex((option) => option.type === type),
    0,
  )
}

export function isUnit(unit: string): boolean {
  return placeOfUnit(unit) > 0 || (Object.values(ModelUnits) as string[]).includes(unit)
}

export function precisionsOf(isFractional: boolean): readonly string[] {
  return isFractional ? FRACTIONS : DECIMALS
}

export function precisionsFor(unit: string): readonly string[] {
  return precisionsOf(unit === 'ft-and-fractional-in' || unit === 'fractional-in')
}

/** How figures are written: from a model's unit into the chosen one. */
export interface Writing {
  modelUnit: string
  unit: string
  precision: number
}

export function lengthText(length: number, { modelUnit, unit, precision }: Writing): string {
  return format(convertUnits(modelUnit, unit, length), unit, precision)
}

export function areaText(area: number, { modelUnit, unit, precision }: Writing): string {
  const square = Object.hasOwn(AREA_UNITS, unit) ? AREA_UNITS[unit] : unit
  return format(convertUnits(modelUnit, square, area, 'square'), square && `${square}^2`, precision)
}

export function angleText(degrees: number, precision: number): string {
  return format(degrees, '°', precision)
}

export function plainText(value: number, precision: number): string {
  return format(value, '', precision)
}

function format(value: number, unit: string, precision: number): string {
  return String(formatValueWithUnits(value, unit, DECIMAL, precision))
}
