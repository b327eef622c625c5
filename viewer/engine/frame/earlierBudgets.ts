const KEY = 'Kelvoran.Viewing.Private.FrameBudget'

/** Triangles that viewers on this device could draw in a picture in the end, those of the last one first. */
export function readBudgets(): number[] {
  try {
    const kept: number[] = JSON.parse(localStorage.getItem(KEY) ?? '[]')
    return kept.filter((triangles) => triangles > 0 && Number.isFinite(triangles))
  } catch {
    return []
  }
}

/** Where nothing can be stored, the next viewer finds out by itself. */
export function keepBudgets(budgets: readonly number[]): void {
  try {
    localStorage.setItem(KEY, JSON.stringify(budgets))
  } catch {}
}
