import { translate } from '../foundation/i18n'

const SQUARE = '\u00b2'
const CUBE = '\u00b3'

const BOOLEAN = 1
const WHOLE = 2
const DECIMAL = 3

/** How a length is written; the area form of a unit puts a small two behind the same text. */
const FORMS: Record<string, (value: number, precision: number) => string> = {
  'ft-and-fractional-in': (feet, precision) => fractionalInches(feet * 12, precision, true),
  'ft-and-decimal-in': (feet, precision) =>
    split(feet, (whole, rest) => `${whole}' ${(rest * 12).toFixed(precision)}"`),
  'fractional-in': (inches, precision) => fractionalInches(inches, precision, false),
  'm-and-cm': (metres, precision) =>
    split(metres, (whole, rest) => `${whole} m ${(rest * 100).toFixed(precision)} cm`),
  ...named(['decimal-in', 'in', 'inch'], (value, precision) => `${value.toFixed(precision)}"`),
  ...named(['decimal-ft', 'ft', 'feet', 'foot'], (value, precision) => `${value.toFixed(precision)}'`),
}

/**
 * A property or a measured value as people read it. `type` is the property's data type: 1 yes or no, 2 whole, 3
 * decimal. `precision` counts decimal places, or halvings of an inch where fractions are written.
 */
export function formatValueWithUnits(
  value: unknown,
  units?: string | null,
  type?: number,
  precision = 3,
): unknown {
  if (type === BOOLEAN) return translate(value ? 'Yes' : 'No')
  const isNumeric = type === WHOLE || type === DECIMAL
  const number = typeof value === 'string' && value.trim() === '' ? Number.NaN : Number(value)
  if (isNumeric && Number.isNaN(number)) return 'NaN'

  const places = Math.max(precision, 0)
  const isArea = units?.endsWith('^2') ?? false
  const unit = (isArea ? units?.slice(0, -2) : units) ?? ''
  if (Object.hasOwn(FORMS, unit)) {
    // A text that is no number stays one, with its unit.
    if (Number.isNaN(number)) return `${value} ${units}`
    return FORMS[unit](number, places) + (isArea ? ` ${SQUARE}` : '')
  }
  if (type === DECIMAL) {
    return number.toFixed(places) + (units ? ` ${units.replace('^2', SQUARE).replace('^3', CUBE)}` : '')
  }
  return units ? `${value} ${units}` : value
}

function named(units: string[], form: (value: number, precision: number) => string) {
  return Object.fromEntries(units.map((unit) => [unit, form]))
}

function split(value: number, write: (whole: number, rest: number) => string): string {
  const size = Math.abs(value)
  return (value < 0 ? '-' : '') + write(Math.trunc(size), size % 1)
}

/** To the nearest 1/2, 1/4, 1/8 … of an inch, as `1' 6-5/8"` or `18-5/8"`. */
function fractionalInches(value: number, precision: number, withFeet: boolean): string {
  const denominator = 2 ** precision
  const steps = Math.floor(Math.abs(value) * denominator + 0.5)
  const sign = value < 0 ? '-' : ''
  const inches = Math.floor(steps / denominator)
  const feet = withFeet ? Math.floor(inches / 12) : 0
  const rest = fraction(inches - feet * 12, steps % denominator, denominator)
  if (withFeet) return `${sign}${feet}' ${rest}"`
  return `${steps === 0 ? '' : sign}${rest}"`
}

function fraction(whole: number, numerator: number, denominator: number): string {
  if (numerator === 0) return String(whole)
  while (numerator % 2 === 0) {
    numerator /= 2
    denominator /= 2
  }
  return `${whole === 0 ? '' : `${whole}-`}${numerator}/${denominator}`
}
