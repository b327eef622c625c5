import { showToast } from '../dialogs/dialogs'
import { askForPage } from '../records/askForRows'
import type { Source } from '../records/RecordKind'
import { whenComingBack } from '../requests/upToDate'
import { type Finding, findOut, lookInReply, UNCLEAR } from './lostReply'
import { changeNote, isNoted, lostEntries, type SentEntry } from './sentEntries'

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
  for (let page = 1; ; page++) {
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
    if (finding !== 'missing' || isLast) return finding
  }
}

const NEWS = { stored: '提交成功', missing: '没有提交成功，请重新提交', unclear: UNCLEAR }

/** For a page with a list: somebody has left the form to look here whether their entry has arrived. */
export function showLostEntries(list: Source, refresh: () => void): void {
  const follow = async (entry: SentEntry) => {
    const finding = await findEntry(entry)
    const { title, name } = entry.fields
    showToast(`“${title ?? name}”${NEWS[finding]}`, { long: true })
    if (finding === 'stored') refresh()
  }
  const followAll = () => {
    for (const entry of lostEntries(list)) if (entry.fate === 'unknown') follow(entry)
  }
  followAll()
  whenComingBack(followAll)
}
