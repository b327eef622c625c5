import { computed, type Ref, ref, shallowRef, watch } from 'vue'
import { showToast } from '../dialogs/dialogs'
import type { Loaded } from '../requests/load'
import { type Ask, keepUpToDate, untilAnswered, whenComingBack } from '../requests/upToDate'
import { recall, remember } from '../wayBack/pageHistory'
import { askForRows } from './askForRows'
import type { Source } from './RecordKind'

interface Shown<Row> {
  /** The rows of every page that has arrived. */
  pages: Row[][]
  atEnd: boolean
  /** Once the last page is there, a list still asks for one more: somebody may have added records meanwhile. */
  finished: boolean
}

/** Pages that are asked for at the same time when somebody comes back. */
const AT_ONCE = 4

/** A list's rows, a page at a time. Whoever comes back finds those that were there. */
export function loadPages<Row>(source: Source): {
  pages: Readonly<Ref<Row[][]>>
  /** What stands below the rows. */
  end: Readonly<Ref<Loaded<Row[]>>>
  /** Asks for the next page, unless one is on its way or none is left. */
  more(): void
  refresh: Ask
} {
  const shown = recall<Shown<Row>>('records')
  const pages = shallowRef(shown?.pages ?? [])
  const finished = ref(shown?.finished ?? false)
  let atEnd = shown?.atEnd ?? false
  /** Of the page that was asked for last. */
  const state = ref<Loaded<Row>['state']>('there')
  watch([pages, finished], () => remember('records', { pages: pages.value, atEnd, finished: finished.value }))

  const askForMore = untilAnswered(async (tell) => {
    finished.value = atEnd
    const page = pages.value.length + 1
    const answer = await askForRows<Row>(source, page, {}, tell)
    // Another try may have brought it meanwhile.
    if (answer && pages.value.length < page) {
      atEnd = page >= answer.totalPages
      pages.value = [...pages.value, answer.content]
    }
    state.value = answer || finished.value ? 'there' : 'failed'
  })

  let latest = Promise.resolve()
  function load(): Promise<void> {
    if (!atEnd) state.value = 'loading'
    latest = askForMore(showToast)
    return latest
  }

  const refresh = keepUpToDate(async (tell) => {
    // What is still on its way may have been asked for before something changed.
    await latest
    const count = pages.value.length
    const fresh: Row[][] = []
    while (fresh.length < count) {
      const next = Array.from(
        { length: Math.min(AT_ONCE, count - fresh.length) },
        (_, i) => fresh.length + i + 1,
      )
      for (const answer of await Promise.all(next.map((page) => askForRows<Row>(source, page, {}, tell)))) {
        if (!answer) return false
        fresh.push(answer.content)
        if (answer.totalPages > pages.value.length) atEnd = finished.value = false
      }
    }
    pages.value = [...fresh, ...pages.value.slice(count)]
    return true
  })
  if (shown) refresh()
  whenComingBack(async () => {
    // The browser has broken off what was on its way.
    await latest
    if (state.value === 'failed') load()
  })

  return {
    pages,
    end: computed(() => ({
      value: pages.value.length > 0 ? pages.value.flat() : undefined,
      state: state.value,
      load,
    })),
    more: () => {
      if (state.value === 'there' && !finished.value) load()
    },
    refresh,
  }
}
