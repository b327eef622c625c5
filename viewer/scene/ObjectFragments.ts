/**
 * The fragments of each object as the package tells them, for the time without an object tree. In a package without
 * object ids every fragment is an object of its own.
 */
export class ObjectFragments {
  private readonly byObject = new Map<number, number[]>()
  readonly hasObjects: boolean

  constructor(private readonly fragId2dbId: Int32Array) {
    this.hasObjects = fragId2dbId.some((dbId) => dbId !== 0)
    if (!this.hasObjects) return
    fragId2dbId.forEach((dbId, fragId) => {
      const known = this.byObject.get(dbId)
      if (known) known.push(fragId)
      else this.byObject.set(dbId, [fragId])
    })
  }

  forEach(dbId: number, callback: (fragId: number) => void): void {
    if (this.hasObjects) for (const fragId of this.byObject.get(dbId) ?? []) callback(fragId)
    else if (dbId >= 0 && dbId < this.fragId2dbId.length) callback(dbId)
  }
}
