import type { PackageData } from '../scene/PackageData'

/** Null stands for the viewer itself. */
export type Owner = PackageData | null

/** Things by their owner and a key. Keys of different owners never meet. */
export class OwnedTable<Item> {
  private readonly tables = new Map<Owner, Map<string, Item>>()

  get(owner: Owner, key: string): Item | undefined {
    return this.tables.get(owner)?.get(key)
  }

  set(owner: Owner, key: string, item: Item): void {
    const table = this.tables.get(owner) ?? new Map()
    this.tables.set(owner, table.set(key, item))
  }

  delete(owner: Owner, key: string): void {
    this.tables.get(owner)?.delete(key)
  }

  of(owner: Owner): Item[] {
    return [...(this.tables.get(owner)?.values() ?? [])]
  }

  all(): Item[] {
    return [...this.tables.keys()].flatMap((owner) => this.of(owner))
  }

  /** Takes out what belongs to an owner, or everything, and answers it. */
  remove(owner?: Owner): Item[] {
    const items = owner === undefined ? this.all() : this.of(owner)
    if (owner === undefined) this.tables.clear()
    else this.tables.delete(owner)
    return items
  }
}
