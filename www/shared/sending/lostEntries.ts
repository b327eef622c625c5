import { showToast } from '../dialogs/dialogs'
import { askForPage } from '../records/askForRows'
import type { Source } from '../records/RecordKind'
import { whenComingBack } from '../requests/upToDate'
import { findOut } from './lostReply'
import { changeNote, isNoted, lostEntries, type SentEntry } from './sentEntries'

/** Rows that are asked for at once. */
const ROWS = 100

const searches = new Map<string, Promise<boolean>>()

/** Looks for an entry in its list, until it is certain whether it is stored. */
export function findEntry(entry: SentEntry): Promise<boolean> {
  const search = searches.get(entry.id) ?? searchFor(entry).finally(() => searches.delete(entry.id))
  searches.set(entry.id, search)
  return search
}

async function searchFor(entry: SentEntry): Promise<boolean> {
  const isStored = await findOut(entry, async () => {
    // For the next page, in case that the user leaves this one.
    changeNote(entry, { provenFrom: entry.provenFrom })
    const hasAnswered = await askForList(entry)
    // Whoever hears of its row drops the note.
    return !isNoted(entry) || (hasAnswered ? false : undefined)
  })
  if (!isStored) changeNote(entry, { fate: 'missing' })
  return isStored
}

/** Answers whether the server has answered for all of the list, or as much as shows the entry. */
async function askForList(entry: SentEntry): Promise<boolean> {
  const { list } = entry
  for (let page = 1; ; page++) {
    const reply = await askForPage({ ...list, pageSize: list.pageSize && ROWS }, page, {}, () => {})
    if (!reply) return false
    // Whoever may not see the list hears the reason when they send the entry again.
    if (page >= reply.dataList.totalPages || !isNoted(entry)) return true
  }
}

/** For a page with a list: somebody has left the form to look here whether their entry has arrived. */
export function showLostEntries(list: Source, refresh: () => void): void {
  const follow = async (entry: SentEntry) => {
    const isStored = await findEntry(entry)
    const { title, name } = entry.fields
    showToast(`“${title ?? name}”${isStored ? '提交成功' : '没有提交成功，请重新提交'}`, { long: true })
    if (isStored) refresh()
  }
  const followAll = () => {
    for (const entry of lostEntries(list)) if (entry.fate === 'unknown') follow(entry)
  }
  followAll()
  whenComingBack(followAll)
}
