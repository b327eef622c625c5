/** How replies are read: whatever a server leaves out, pages find the form that `actions.ts` promises. */

/** A reply, or a part of one, as it came. */
export type Received = Record<string, unknown>

export interface Page<Row> {
  content: Row[]
  /** 0 when the server doesn't tell: no page follows. */
  totalPages: number
}

export function isRecord(value: unknown): value is Received {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** A missing list is an empty one. What is no record, or lacks a text that makes it one, is no row. */
export function rowsOf<Row>(list: unknown, ...texts: (keyof Row & string)[]): Row[] {
  if (!Array.isArray(list)) return []
  return list.filter((row) => isRecord(row) && texts.every((name) => typeof row[name] === 'string')) as Row[]
}

/** Some lists come without pages: all rows at once. */
export function pageOf<Row>(list: unknown, ...texts: (keyof Row & string)[]): Page<Row> {
  const { content, totalPages } = isRecord(list) ? list : { content: list, totalPages: 1 }
  return { content: rowsOf(content, ...texts), totalPages: Number(totalPages) || 0 }
}

export function textOf(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined
}
