/** What the property database tells of one object. */
export interface ObjectProperties {
  dbId: number
  name?: string
  externalId?: string
  properties: PropertyValue[]
}

export interface PropertyValue {
  displayName: string
  displayValue: string | number | boolean | null
  displayCategory: string | null
  /** Data type code of the file. */
  type: number
  units: string | null
  hidden: boolean
}

/** By display name: the values in use and the objects that have them. */
export type AttributeMap = Map<string, AttributeMapEntry>

export interface AttributeMapEntry {
  values: { value: string | number | boolean | null; id: number }[]
  units: string | null
  category: string | null
  isnumber: boolean
}

/** The object tree as flat arrays; `InstanceTreeStorage` builds it, `InstanceTreeAccess` reads it. */
export interface InstanceTreeArrays {
  /** Five per record: dbId, parent dbId, first child, child count (negative: fragments), flags. */
  nodes: Int32Array
  nextNode: number
  /** Record indices of child nodes, or the fragments of a leaf. */
  children: Int32Array
  nextChild: number
  /** Record index by dbId; 0 means none. */
  dbIdToIndex: Int32Array
  /** Per record, the place of its base name in `strings`; 0 means no name. */
  names: Int32Array
  /** Per record, the number split off its name, or 0. */
  nameSuffixes: Int32Array
  strings: string[]
}

export interface ObjectTreeResult {
  /** Absent, like the storage and the boxes, when there are objects but no tree. */
  rootId?: number
  instanceTreeStorage?: InstanceTreeArrays
  /** Six per record. */
  instanceBoxes?: Float32Array
  maxTreeDepth: number
  objectCount: number
}
