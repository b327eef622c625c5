import { InstanceTreeStorage } from '../../shared/InstanceTreeStorage'
import { nodeBoxes } from '../../shared/nodeBoxes'
import type { ObjectTreeResult } from '../../shared/properties'
import type { PropertyDatabase } from './PropertyDatabase'

const NODE_TYPE_ASSEMBLY = 0
const NODE_TYPE_GEOMETRY = 6

/** The objects of each fragment: one in a model, perhaps several in a drawing. */
export type FragmentObjects = ArrayLike<number | Int32Array>

/** The tree over everything that can be seen; none when that is nothing. `roots` as the database found them. */
export function buildObjectTree(
  database: PropertyDatabase,
  roots: number[],
  fragToDbId: FragmentObjects = [],
  fragBoxes?: Float32Array,
): ObjectTreeResult {
  const objectCount = database.getObjectCount()
  const builder = new TreeBuilder(database, fragmentsByObject(fragToDbId, objectCount))
  const rootId = builder.build(roots)
  // Very old packages have properties, but don't say which fragment belongs to which object.
  if (rootId === undefined) return { maxTreeDepth: 0, objectCount }
  const instanceTreeStorage = builder.storage.flatten()
  return {
    rootId,
    instanceTreeStorage,
    instanceBoxes: fragBoxes && nodeBoxes(instanceTreeStorage, fragBoxes),
    maxTreeDepth: builder.maxDepth,
    objectCount,
  }
}

/** Fragment ids of every object, in rising order. */
function fragmentsByObject(fragToDbId: FragmentObjects, objectCount: number): (number[] | undefined)[] {
  const fragments: (number[] | undefined)[] = new Array(objectCount)
  const add = (dbId: number, fragment: number) => {
    const known = fragments[dbId]
    if (known) known.push(fragment)
    else if (dbId >= 0 && dbId < objectCount) fragments[dbId] = [fragment]
  }
  for (let fragment = 0; fragment < fragToDbId.length; fragment++) {
    const objects = fragToDbId[fragment]
    if (typeof objects === 'number') add(objects, fragment)
    else for (const dbId of objects) add(dbId, fragment)
  }
  return fragments
}

class TreeBuilder {
  readonly storage: InstanceTreeStorage
  maxDepth = 0
  private readonly visited: Uint8Array
  private mixedNodes = 0

  constructor(
    private readonly database: PropertyDatabase,
    private readonly fragments: (number[] | undefined)[],
  ) {
    const objectCount = database.getObjectCount()
    this.storage = new InstanceTreeStorage(objectCount, fragments.length)
    this.visited = new Uint8Array(objectCount)
  }

  /** Answers the tree's root: the only one, or an added node 0 over all of them. */
  build(roots: number[]): number | undefined {
    const stored: number[] = []
    for (const root of roots) this.add(root, 0, 0, stored)
    if (stored.length === 0) return undefined
    if (this.mixedNodes > 0) {
      console.warn(`${this.mixedNodes} objects have shapes and children; the children stand beside them`)
    }
    if (roots.length === 1 && stored.length === 1) return roots[0]
    this.storage.setNode(0, 0, '', 0, stored, false)
    this.maxDepth++
    return 0
  }

  /**
   * Stores what stands below an object and then the object itself, and adds it to its parent's list. What has
   * no fragments below it is left out. A leaf's children have no place in it and follow it in that list.
   */
  private add(dbId: number, parent: number, depth: number, siblings: number[]): void {
    if (dbId === 0 || !this.database.has(dbId) || this.visited[dbId]) return
    this.visited[dbId] = 1
    this.maxDepth = Math.max(this.maxDepth, depth)
    const { name, flags, children } = this.database.getNodeNameAndChildren(dbId)
    const fragments = this.fragments[dbId]
    if (fragments) {
      this.storage.setNode(dbId, parent, name, flags ?? NODE_TYPE_GEOMETRY, fragments, true)
      siblings.push(dbId)
      if (children.length > 0) this.mixedNodes++
      for (const child of children) this.add(child, parent, depth, siblings)
      return
    }
    const stored: number[] = []
    for (const child of children) this.add(child, dbId, depth + 1, stored)
    if (stored.length === 0) return
    this.storage.setNode(dbId, parent, name, flags ?? NODE_TYPE_ASSEMBLY, stored, false)
    siblings.push(dbId)
  }
}
