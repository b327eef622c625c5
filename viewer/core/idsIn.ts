/** Objects as host pages name them: by one id or a list. Those that were read from the page are texts. */
export type ObjectIds = number | string | readonly (number | string)[]

/** The ids in what a host page gives. All else is left out. */
export function idsIn(given: unknown): number[] {
  return (Array.isArray(given) ? given : [given]).map(idIn).filter((id) => id !== undefined)
}

function idIn(given: unknown): number | undefined {
  // Nodes of the object tree have been taken, too.
  const named = typeof given === 'object' ? (given as { dbId?: unknown } | null)?.dbId : given
  const id = typeof named === 'string' && named.trim() ? Number(named) : named
  return Number.isInteger(id) ? (id as number) : undefined
}
