/**
 * Keys for rows that have no id: each stays the same element when others come or go before it, so that nobody loses the place
 * where they read. The second row with the same text gets another key than the first.
 */
export function rowKeys(texts: string[]): string[] {
  const counts = new Map<string, number>()
  return texts.map((text) => {
    const count = (counts.get(text) ?? 0) + 1
    counts.set(text, count)
    return `${count} ${text}`
  })
}
