import { shallowReactive } from 'vue'
import { showToast } from '../dialogs/dialogs'
import type { Id } from '../requests/actions'
import type { Loaded } from '../requests/load'
import { keepUpToDate, whenComingBack } from '../requests/upToDate'
import { recall, remember } from '../wayBack/pageHistory'
import { askForRows } from './askForRows'
import type { PagedSource } from './RecordKind'

/** A list's rows, each once. The state is that of the page that was asked for last. */
export interface Rows<Row> extends Loaded<Row[]> {
  /** Asks for the next page, unless one is on its way or none is left. */
  more(): void
  /** Asks again for all that is on show, at once. */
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
  const shown = name ? recall<Shown<Row>>(name) : undefined
  let { pages, total } = shown ?? { pages: 0, total: 0 }
  /** Others may have changed what is on show. */
  let isOld = false

  const ask = keepUpToDate(
    (tell) => {
      const wanted = list.state === 'there' ? pages : pages + 1
      return isOld
        ? askForRows<Row>({ ...source, pageSize: wanted * source.pageSize }, 1, {}, tell)
        : askForRows<Row>(source, wanted, {}, tell)
    },
    (answer) => {
      if (answer) {
        if (list.state !== 'there') pages += 1
        total = isOld ? pages + (answer.totalPages > 1 ? 1 : -1) : answer.totalPages
        // A record that was added meanwhile moves the others on, and the last one of a page comes again with the next.
        const rows = [...(isOld ? [] : (list.value ?? [])), ...answer.content]
        list.value = [...new Map(rows.map((row) => [String(row.id), row])).values()]
        list.state = 'there'
        isOld = false
      } else if (list.state === 'loading') {
        list.state = 'failed'
      }
      return !isOld
    },
  )

  const list: Rows<Row> = shallowReactive<Rows<Row>>({
    value: shown?.rows,
    state: 'there',
    load() {
      list.state = 'loading'
      return ask(showToast)
    },
    more() {
      if (list.state !== 'there' || pages > total) return
      if (pages < total) {
        list.load()
      } else {
        pages += 1
        ask()
      }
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
