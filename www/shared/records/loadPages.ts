import { computed, type Ref, ref, shallowRef, watch } from 'vue'
import { showToast } from '../dialogs/dialogs'
import type { Loaded } from '../requests/load'
import type { Page } from '../requests/replies'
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

/** A list's rows, a page at a time. Whoever comes back to the page finds those that it remembers under the `name`. */
export function loadPages<Row>(
  source: Source,
  name?: string,
): {
  pages: Readonly<Ref<Row[][]>>
  /** What stands below the rows. */
  end: Readonly<Ref<Loaded<Row[]>>>
  /** Asks for the next page, unless one is on its way or none is left. */
  more(): void
  refresh: Ask
} {
  const shown = name ? recall<Shown<Row>>(name) : undefined
  const pages = shallowRef(shown?.pages ?? [])
  const finished = ref(shown?.finished ?? false)
  let atEnd = shown?.atEnd ?? false
  /** Of the page that was asked for last. */
  const state = ref<Loaded<Row>['state']>('there')
  watch([pages, finished], () => {
    if (name) remember(name, { pages: pages.value, atEnd, finished: finished.value })
  })

  const askForMore = untilAnswered(
    (tell) => {
      finished.value = atEnd
      return askForRows<Row>(source, pages.value.length + 1, {}, tell)
    },
    (answer) => {
      if (answer) {
        pages.value = [...pages.value, answer.content]
        atEnd = pages.value.length >= answer.totalPages
      }
      state.value = answer || finished.value ? 'there' : 'failed'
    },
  )

  let latest = Promise.resolve()
  function load(): Promise<void> {
    if (!atEnd) state.value = 'loading'
    latest = askForMore(showToast)
    return latest
  }

  const refresh = keepUpToDate(
    async (tell) => {
      // What is still on its way may have been asked for before something changed.
      await latest
      const count = pages.value.length
      const fresh: Page<Row>[] = []
      while (fresh.length < count) {
        const next = Array.from(
          { length: Math.min(AT_ONCE, count - fresh.length) },
          (_, i) => fresh.length + i + 1,
        )
        for (const answer of await Promise.all(next.map((page) => askForRows<Row>(source, page, {}, tell)))) {
          if (!answer) return undefined
          fresh.push(answer)
        }
      }
      return fresh
    },
    (fresh) => {
      if (!fresh) return false
      if (fresh.some(({ totalPages }) => totalPages > pages.value.length)) atEnd = finished.value = false
      pages.value = [...fresh.map(({ content }) => content), ...pages.value.slice(fresh.length)]
      return true
    },
  )
  if (shown) refresh()
  whenComingBack(async () => {
    // The browser has broken off what was on its way.
    await latest
    if (state.value !== 'there') load()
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
