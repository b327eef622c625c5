import type { Id } from '../requests/actions'
import type { Tell } from '../requests/upToDate'
import { pageAddress } from '../wayBack/pages'
import { askForRows } from './askForRows'
import type { Source } from './RecordKind'

/**
 * Address of the page that shows a record. The server finds a record by its page, from 1 on, and its place there, from 0 on;
 * the id after the "#" tells whether it is still there.
 */
export function recordAddress(
  detailPage: string,
  { query, pageSize }: Source,
  /** Among all records, from 0 on. */
  place: number,
  id: Id,
): string {
  const page = pageSize && { pageindex: Math.floor(place / pageSize) + 1 }
  const position = pageSize ? place % pageSize : place
  return `${pageAddress(detailPage, { ...query, ...page, id: position })}#${encodeURIComponent(id)}`
}

/** Finds the record that the page's address names, also when newer ones have moved it on. */
export async function findRecord<Row extends { id: Id }>(
  source: Source,
  tell: Tell,
): Promise<Row | undefined> {
  const place = new URLSearchParams(location.search)
  const position = Number(place.get('id'))
  const wanted = location.hash.slice(1)
  for (let page = Number(place.get('pageindex') ?? 1); ; page++) {
    const answer = await askForRows<Row>(source, page, { id: position }, tell)
    if (!answer || !wanted) return answer?.content[position]
    const found = answer.content.find(({ id }) => encodeURIComponent(id) === wanted)
    if (found || page >= answer.totalPages) return found
  }
}
