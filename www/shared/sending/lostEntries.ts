import { askForPage } from '../records/askForRows'
import { pause } from '../requests/pause'
import { type Finding, findOut, lookInReply } from './lostReply'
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
  const finding = await findOut(entry, () => {
    const { provenFrom, unclearFrom } = entry
    // For the next page, in case that the user leaves this one.
    changeNote(entry, { provenFrom, unclearFrom })
    return lookInList(entry)
  })
  if (finding !== 'stored') changeNote(entry, { fate: finding })
  return finding
}

async function lookInList(entry: SentEntry): Promise<Finding | undefined> {
  const { list } = entry
  for (let page = 1; ; ) {
    let isLast = false
    const finding = await lookInReply(
      (tell) => askForPage({ ...list, pageSize: list.pageSize && ROWS }, page, {}, tell),
      ({ dataList }) => {
        isLast = page >= dataList.totalPages
        return false
      },
    )
    // Whoever hears of its row drops the note.
    if (!isNoted(entry)) return 'stored'
    if (finding === 'missing' && !isLast) page += 1
    // On a line that breaks again and again, a long list would never end if it began anew each time.
    else if (!finding && page > 1) await pause()
    else return finding
  }
}
