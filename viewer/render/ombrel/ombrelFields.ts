import { Color, Vector4 } from '../../foundation/three'
import { hasMap, type OmbrelType, type Property, propertiesOf } from './ombrelProperties'

/** The fields of a fresh material of that kind. */
export function startFields(type: OmbrelType): Record<string, unknown> {
  return Object.assign({}, ...propertiesOf(type).map((row) => fieldsOf(row.name, row)))
}

function fieldsOf(name: string, row: Property): object {
  const { type, start } = row
  const map = hasMap(row) ? { [`${name}_map`]: null } : {}
  if (start === undefined) return map
  if (typeof start === 'number') return { [name]: start, ...map }
  if (type === 'colour') return { [name]: new Color().fromArray([...start]), ...map }
  return { [`${name}_enable`]: 1, ...bandsOf(name, start) }
}

/** What a profile of (period, weight) pairs becomes. More than four bands are left out, as is half a pair. */
export function bandsOf(name: string, pairs: readonly number[]): object {
  const weights = new Vector4(1, 1, 1, 1)
  const frequencies = new Vector4(1, 1, 1, 1)
  const bands = Math.min(Math.floor(pairs.length / 2), 4)
  for (let i = 0; i < bands; i++) {
    frequencies.setComponent(i, pairs[2 * i] ? 1 / pairs[2 * i] : 0)
    weights.setComponent(i, pairs[2 * i + 1])
  }
  return { [`${name}_bands`]: bands, [`${name}_weights`]: weights, [`${name}_frequencies`]: frequencies }
}
