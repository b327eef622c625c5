import { askForPage } from '../records/askForRows'
import type { Source } from '../records/RecordKind'
import { pause } from '../requests/pause'
import { type Finding, findOut, type Look, lookInReply, provenFrom } from './lostReply'
import { changeNote, isNoted, type SentEntry } from './sentEntries'

/** Rows that are asked for at once. */
const ROWS = 100

const searches = new Map<string, Promise<Finding>>()

/** Looks for an entry in its list, until it is certain what became of it, or that the list won't tell. */
export function findEntry(entry: SentEntry): Promise<Finding> {
  const search = searches.get(entry.id) ?? searchFor(entry).finally(() => searches.delete(entry.id))
  searches.set(entry.id, search)
  return search
}

async function searchFor(entry: SentEntry): Promise<Finding> {
  const look = lookInList(entry)
  const finding = await findOut(entry, () => {
    const { provenFrom, unclearFrom } = entry
    // For the next page, in case that the user leaves this one.
    changeNote(entry, { provenFrom, unclearFrom })
    return look()
  })
  if (finding !== 'stored') changeNote(entry, { fate: finding })
  return finding
}

/** Reads the list on from where the line broke: on a bad one, a long list would never end otherwise. */
function lookInList(entry: SentEntry): Look {
  /** Later pages were read late enough to prove that they lack it. */
  let lastOpen = Number.POSITIVE_INFINITY
  return async () => {
    let page = 1
    let early = 0
    for (;;) {
      const asked = Date.now()
      const { finding, isLast } = await lookAtPage(entry.list, page)
      // Whoever hears of its row drops the note.
      if (!isNoted(entry)) return 'stored'
      if (finding === 'unclear' || (!finding && page === 1)) return finding
      if (!finding) {
        await pause()
        continue
      }
      if (asked < provenFrom(entry)) early = page
      if (isLast || page >= lastOpen) break
      page += 1
    }
    // Rows that came meanwhile may have moved it to the next page.
    lastOpen = early + 1
    return 'missing'
  }
}

async function lookAtPage(list: Source, page: number) {
  let isLast = false
  const finding = await lookInReply(
    (tell) => askForPage({ ...list, pageSize: list.pageSize && ROWS }, page, {}, tell),
    ({ dataList }) => {
      isLast = page >= dataList.totalPages
      return false
    },
  )
  return { finding, isLast }
}
