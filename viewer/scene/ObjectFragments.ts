import type { LoadedFragments } from './PackageData'

/**
 * The fragments of each object as the package tells them, for the time without an object tree. In a package without
 * object ids every fragment is an object of its own.
 */
export class ObjectFragments {
  readonly hasObjects: boolean
  private readonly fragId2dbId: Int32Array
  /** Of a drawing, which grows. */
  private readonly meshes: LoadedFragments['dbId2fragId']
  /** All fragments, those of one object side by side. */
  private order: Int32Array | undefined

  constructor({ fragId2dbId, dbId2fragId }: LoadedFragments) {
    this.meshes = dbId2fragId
    this.fragId2dbId = fragId2dbId instanceof Int32Array ? fragId2dbId : new Int32Array(0)
    this.hasObjects = dbId2fragId !== undefined || this.fragId2dbId.some((dbId) => dbId !== 0)
  }

  forEach(dbId: number, callback: (fragId: number) => void): void {
    const { fragId2dbId, meshes } = this
    if (meshes) {
      for (const fragId of meshes.get(dbId) ?? []) callback(fragId)
      return
    }
    if (!this.hasObjects) {
      if (dbId >= 0 && dbId < fragId2dbId.length) callback(dbId)
      return
    }
    this.order ??= Int32Array.from(fragId2dbId.keys()).sort(
      (a, b) => fragId2dbId[a] - fragId2dbId[b] || a - b,
    )
    const { order } = this
    let first = 0
    let end = order.length
    while (first < end) {
      const middle = (first + end) >> 1
      if (fragId2dbId[order[middle]] < dbId) first = middle + 1
      else end = middle
    }
    for (let i = first; fragId2dbId[order[i]] === dbId; i++) callback(order[i])
  }
}
