export type ObjectIds = number | readonly number[]

/** The ids in what a host page gives, one or a list. Of all else the console tells. */
export function idsIn(given: unknown): number[] {
  return [given ?? []].flat().flatMap((one) => {
    // Nodes of the object tree have been taken, too.
    const id = typeof one === 'object' ? (one as { dbId?: unknown } | null)?.dbId : one
    if (Number.isInteger(id)) return id as number
    console.warn("No object's id, which is a whole number:", one)
    return []
  })
}
