import { shallowReactive } from 'vue'
import { showToast } from '../dialogs/dialogs'
import type { Id } from '../requests/actions'
import type { Loaded } from '../requests/load'
import type { Page } from '../requests/replies'
import { keepUpToDate, type Tell, whenComingBack } from '../requests/upToDate'
import { recall, remember } from '../wayBack/pageHistory'
import { askForRows, MOST_ROWS } from './askForRows'
import type { PagedSource } from './RecordKind'

/** A list's rows, each once. The state is that of the page that was asked for last. */
export interface Rows<Row> extends Loaded<Row[]> {
  /** Asks for the next page, unless one is on its way or none is left. */
  more(): void
  /** Asks again for all that is on show. */
  refresh(): void
}

interface Shown<Row> {
  rows?: Row[]
  /** Those that were asked for. */
  pages: number
  /** Those that there are. A list asks for one more, in silence: somebody may have added records meanwhile. */
  total: number
}

/** Rows that come a page at a time. Whoever comes back to the page finds those that it remembers under the `name`. */
export function loadPages<Row extends { id: Id }>(source: PagedSource, name?: string): Rows<Row> {
  let { rows, pages, total }: Shown<Row> = (name && recall<Shown<Row>>(name)) || { pages: 1, total: 1 }
  /** Others may have changed what is on show. */
  let isOld = false

  const ask = keepUpToDate(
    (tell) => (isOld ? askForAll(tell) : askForRows<Row>(source, pages, {}, tell)),
    (answer) => {
      if (answer) {
        total = answer.totalPages
        // A record that was added meanwhile moves the others on, and the last one of a page comes again with the next.
        const all = [...(isOld ? [] : (list.value ?? [])), ...answer.content]
        list.value = [...new Map(all.map((row) => [String(row.id), row])).values()]
        list.state = 'there'
        isOld = false
      } else if (list.state === 'loading') {
        list.state = 'failed'
      }
      return !isOld
    },
  )

  /** Answers all pages as one. */
  async function askForAll(tell: Tell): Promise<Page<Row> | undefined> {
    const wanted = pages * source.pageSize
    const pageSize = Math.ceil(wanted / Math.ceil(wanted / MOST_ROWS))
    const content: Row[] = []
    for (let part = 1; ; part++) {
      const answer = await askForRows<Row>({ ...source, pageSize }, part, {}, tell)
      if (!answer) return undefined
      content.push(...answer.content)
      const isLast = part >= answer.totalPages
      if (!isLast && content.length < wanted) continue
      // One page less than was asked for: nothing is left, so the list doesn't look for more behind its end.
      const hasMore = !isLast || content.length > wanted
      return { content: content.slice(0, wanted), totalPages: hasMore ? pages + 1 : pages - 1 }
    }
  }

  const list: Rows<Row> = shallowReactive<Rows<Row>>({
    value: rows,
    state: 'there',
    load() {
      list.state = 'loading'
      return ask(showToast)
    },
    more() {
      if (list.state !== 'there' || pages > total) return
      pages += 1
      if (pages > total) ask()
      else list.load()
    },
    refresh() {
      isOld = list.value !== undefined
      ask()
    },
  })
  if (list.value) list.refresh()
  else list.load()
  whenComingBack(list.refresh)
  if (name) remember(name, () => ({ rows: list.value, pages, total }))
  return list
}
