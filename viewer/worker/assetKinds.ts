import type { PropertyDbFileList } from '../shared/modelPackage'

const TYPE_PREFIX = 'Kelvoran.CloudPlatform.'

/** What a manifest says that a file is, without the words that all of them begin with. */
export function assetKind(type: string): string {
  return type.startsWith(TYPE_PREFIX) ? type.slice(TYPE_PREFIX.length) : type
}

/** The files of a property database, by kind. */
export const PROPERTY_FILES: ReadonlyMap<string, keyof PropertyDbFileList> = new Map([
  ['PropertyAttributes', 'attrs'],
  ['PropertyAVs', 'avs'],
  ['PropertyIDs', 'ids'],
  ['PropertyOffsets', 'offsets'],
  ['PropertyValues', 'values'],
])
