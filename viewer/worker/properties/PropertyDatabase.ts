import type { AttributeMap, ObjectProperties } from '../../shared/properties'
import { type Attribute, readAttributes, type StructureIds } from './attributes'
import { LineValues, readIntegers } from './jsonColumns'
import { search } from './search'

export interface PropertyFiles {
  attrs: Uint8Array
  values: Uint8Array
  avs: Uint8Array
  offsets: Uint8Array
  ids: Uint8Array
}

export interface NodeText {
  name?: string
  /** Node type and other bits; absent when the file says nothing. */
  flags?: number
  children: number[]
}

/**
 * The properties of all objects of a model. An object owns a run of pairs, each an attribute id and the index of
 * a value; values are parsed when they are asked for.
 */
export class PropertyDatabase {
  readonly attributes: Attribute[]
  readonly structure: StructureIds
  /** Attribute id and value index in turn. */
  readonly pairs: Uint32Array
  /** Where the run of each object begins, in pairs; the last entry is the end. */
  readonly offsets: Uint32Array
  readonly values: LineValues
  private readonly externalIds: LineValues
  private externalIdMap: Map<string, number> | undefined

  constructor(files: PropertyFiles) {
    const { attributes, ids } = readAttributes(files.attrs)
    this.attributes = attributes
    this.structure = ids
    this.pairs = readIntegers(files.avs)
    const starts = readIntegers(files.offsets)
    this.offsets = new Uint32Array(starts.length + 1)
    this.offsets.set(starts)
    this.offsets[starts.length] = this.pairs.length >> 1
    this.values = new LineValues(files.values)
    this.externalIds = new LineValues(files.ids)
    this.requireSound()
  }

  /** Object ids run below this. */
  getObjectCount(): number {
    return this.offsets.length - 1
  }

  getIdAt(dbId: number): string {
    return String(this.externalIds.valueAt(dbId))
  }

  /** Null for an object that is not here, or that has none of the wanted properties. */
  getObjectProperties(dbId: number, propFilter?: string[]): ObjectProperties | null {
    if (!this.has(dbId)) return null
    const filter = propFilter?.length ? new Set(propFilter) : undefined
    const record: ObjectProperties = { dbId, properties: [] }
    if (!filter || filter.has('externalId')) {
      if (dbId < this.externalIds.length) record.externalId = this.getIdAt(dbId)
      if (filter?.size === 1) return record
    }
    this.collect(record, filter, new Map())
    return filter && record.properties.length === 0 ? null : record
  }

  getExternalIdMapping(): Map<string, number> {
    if (!this.externalIdMap) {
      this.externalIdMap = new Map()
      for (let dbId = 1; dbId < this.externalIds.length; dbId++)
        this.externalIdMap.set(this.getIdAt(dbId), dbId)
    }
    return this.externalIdMap
  }

  /** Named objects with children and without a parent. */
  findRootNodes(): number[] {
    const { parent, child, name } = this.structure
    const roots: number[] = []
    for (let dbId = 1; dbId < this.getObjectCount(); dbId++) {
      let hasChild = false
      let hasName = false
      let hasParent = false
      for (let pair = this.offsets[dbId]; pair < this.offsets[dbId + 1]; pair++) {
        const attribute = this.pairs[pair * 2]
        if (attribute === child) hasChild = true
        else if (attribute === name) hasName = true
        else if (attribute === parent && this.integerOf(pair) !== 0) hasParent = true
      }
      if (hasChild && hasName && !hasParent) roots.push(dbId)
    }
    return roots
  }

  /** What the tree needs of an object. Without a name of its own it takes that of its type. */
  getNodeNameAndChildren(dbId: number): NodeText {
    const node: NodeText = { children: [] }
    const { child, name, nodeFlags } = this.structure
    for (let pair = this.offsets[dbId]; pair < this.offsets[dbId + 1]; pair++) {
      const attribute = this.pairs[pair * 2]
      if (attribute === child) node.children.push(this.integerOf(pair))
      else if (attribute === name) node.name = this.textOf(pair)
      else if (attribute === nodeFlags) node.flags = this.integerOf(pair)
    }
    node.name ||= this.inheritedName(dbId, new Set([dbId]))
    return node
  }

  bruteForceSearch(searchText: string, attributeNames?: string[]): number[] {
    return search(this, searchText, attributeNames)
  }

  /** Which values each attribute has, by display name, and whose they are. */
  getAttributeToIdMap(): AttributeMap {
    const map: AttributeMap = new Map()
    const types = new Map<number, ObjectProperties>()
    for (let dbId = 0; dbId < this.getObjectCount(); dbId++) {
      const record = this.collect({ dbId, properties: [] }, undefined, types)
      for (const { displayName, displayValue, displayCategory, units } of record.properties) {
        let entry = map.get(displayName)
        if (!entry) {
          entry = { values: [], units, category: displayCategory, isnumber: true }
          map.set(displayName, entry)
        }
        if (Number.isNaN(Number(displayValue))) entry.isnumber = false
        entry.values.push({ value: displayValue, id: dbId })
      }
    }
    return map
  }

  has(dbId: number): boolean {
    return Number.isInteger(dbId) && dbId >= 0 && dbId < this.getObjectCount()
  }

  /**
   * Fills a record with the object's own properties and then with those of its type that it lacks. `types`
   * remembers finished types, and ends a circle of types that name each other.
   */
  private collect(
    record: ObjectProperties,
    filter: Set<string> | undefined,
    types: Map<number, ObjectProperties>,
  ): ObjectProperties {
    const { name: nameId, instanceOf } = this.structure
    let type: ObjectProperties | undefined
    for (let pair = this.offsets[record.dbId]; pair < this.offsets[record.dbId + 1]; pair++) {
      const id = this.pairs[pair * 2]
      const attribute = this.attributes[id]
      if (filter && !filter.has(attribute.name)) continue
      if (id === nameId) record.name = this.textOf(pair)
      else if (id === instanceOf) type = this.typeRecord(this.integerOf(pair), types)
      else {
        record.properties.push({
          displayName: attribute.displayName,
          displayValue: this.values.valueAt(this.pairs[pair * 2 + 1]),
          displayCategory: attribute.category,
          type: attribute.type,
          units: attribute.units,
          hidden: attribute.hidden,
        })
      }
    }
    if (type && type !== record) {
      record.name ||= type.name
      const own = new Set(record.properties.map((property) => property.displayName))
      record.properties.push(...type.properties.filter((property) => !own.has(property.displayName)))
    }
    return record
  }

  private typeRecord(dbId: number, types: Map<number, ObjectProperties>): ObjectProperties | undefined {
    if (!this.has(dbId)) return undefined
    const known = types.get(dbId)
    if (known) return known
    const record: ObjectProperties = { dbId, properties: [] }
    types.set(dbId, record)
    return this.collect(record, undefined, types)
  }

  private inheritedName(dbId: number, visited: Set<number>): string | undefined {
    const { instanceOf, name } = this.structure
    for (let pair = this.offsets[dbId]; pair < this.offsets[dbId + 1]; pair++) {
      if (this.pairs[pair * 2] !== instanceOf) continue
      const type = this.integerOf(pair)
      if (!this.has(type) || visited.has(type)) continue
      visited.add(type)
      let own: string | undefined
      for (let i = this.offsets[type]; i < this.offsets[type + 1]; i++) {
        if (this.pairs[i * 2] === name) own = this.textOf(i)
      }
      const found = own || this.inheritedName(type, visited)
      if (found) return found
    }
    return undefined
  }

  private integerOf(pair: number): number {
    return this.values.integerAt(this.pairs[pair * 2 + 1])
  }

  private textOf(pair: number): string | undefined {
    const value = this.values.valueAt(this.pairs[pair * 2 + 1])
    return value === null ? undefined : String(value)
  }

  /** Checked once, so that no reader has to ask whether a pair or a value exists. */
  private requireSound(): void {
    const { offsets, pairs, attributes, values } = this
    let sound = true
    for (let i = 1; i < offsets.length; i++) if (offsets[i] < offsets[i - 1]) sound = false
    for (let i = 0; i + 1 < pairs.length; i += 2) {
      if (pairs[i] >= attributes.length || pairs[i + 1] >= values.length) sound = false
    }
    if (!sound) throw new Error('The property files do not fit together')
  }
}
