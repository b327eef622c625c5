/** One attribute of the property database; its id is its place in the file. */
export interface Attribute {
  name: string
  category: string | null
  displayName: string
  type: number
  units: string | null
  hidden: boolean
}

/** Attributes that hold the object tree together, by their category. */
const STRUCTURE = {
  parent: '__parent__',
  child: '__child__',
  name: '__name__',
  instanceOf: '__instanceof__',
  viewableIn: '__viewable_in__',
  externalRef: '__externalref__',
  nodeFlags: '__node_flags__',
}

const ALWAYS_HIDDEN = new Set([
  STRUCTURE.parent,
  STRUCTURE.child,
  STRUCTURE.viewableIn,
  STRUCTURE.externalRef,
])

/** Attribute ids; -1 for what the file lacks. */
export type StructureIds = Record<keyof typeof STRUCTURE, number>

export function readAttributes(bytes: Uint8Array): { attributes: Attribute[]; ids: StructureIds } {
  const definitions: unknown[][] = JSON.parse(new TextDecoder().decode(bytes))
  const attributes = definitions.map(([name, category, type, units, , displayName, flags]) => ({
    name: String(name),
    category: (category ?? null) as string | null,
    displayName: String(displayName || name),
    type: Number(type),
    units: (units ?? null) as string | null,
    hidden: (Number(flags ?? 0) & 1) !== 0 || ALWAYS_HIDDEN.has(String(category)),
  }))
  const categories = attributes.map((attribute) => attribute.category)
  const ids = Object.fromEntries(
    Object.entries(STRUCTURE).map(([role, category]) => [role, categories.lastIndexOf(category)]),
  ) as StructureIds
  return { attributes, ids }
}
