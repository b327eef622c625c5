import { showAlert, showToast } from '../dialogs/dialogs'
import { quote } from '../dialogs/quote'
import { askForPage, MOST_ROWS } from '../records/askForRows'
import { growingPause } from '../requests/pause'
import { askForNews } from '../requests/upToDate'
import { lostEntries, noteEntry, noteOf, type SentEntry } from './sentEntries'

/**
 * Milliseconds from an entry's sending until a list that lacks it is proof: a busy server takes its time. And what got
 * stuck on a dead line can still arrive when the line is back. Phones try again after pauses that double, so that takes at
 * most as long again as the line was dead.
 */
const SOONEST = 10_000
const LATEST = 120_000

/** All that this page has begun, by the times of the entries. */
const searches = new Map<number, Promise<boolean>>()

/** Looks for an entry in its list until it is certain whether it is stored. If it isn't, the user is told so once. */
export function findEntry(entry: SentEntry): Promise<boolean> {
  // What was missing may have arrived since.
  const search = (!entry.toldMissing && searches.get(entry.time)) || searchFor(entry)
  searches.set(entry.time, search)
  return search
}

async function searchFor(entry: SentEntry): Promise<boolean> {
  const list = { ...entry.list, pageSize: entry.list.pageSize && MOST_ROWS }
  const pause = growingPause()
  let proof = entry.toldMissing ? 0 : undefined
  let page = 1
  let begun = 0
  for (;;) {
    if (page === 1) begun = Date.now()
    let hasAnswered = false
    const reply = await askForPage(list, page, {}, (_, byServer) => {
      hasAnswered = byServer
    })
    // Whoever hears of its row drops the note.
    if (!noteOf(entry)) return true
    if (reply || hasAnswered) {
      const silence = Date.now() - entry.time
      proof ??= entry.time + Math.min(Math.max(2 * silence, SOONEST), LATEST)
      page += 1
      if (reply && page <= reply.dataList.totalPages) continue
      if (begun >= proof) break
      page = 1
    }
    await pause()
  }
  // Another page may have told them.
  if (!noteOf(entry)?.toldMissing) tellMissing(entry)
  return false
}

/** It is still in its form: if this page goes before the user has read the news, the next one tells them. */
async function tellMissing(entry: SentEntry): Promise<void> {
  await showAlert(`没有查到${nameOf(entry)}，请重新提交`)
  if (noteOf(entry)) noteEntry({ ...entry, toldMissing: Date.now() })
}

/** Wherever the user is by then, they hear what became of an entry that got no reply. */
export function followEntries(): void {
  for (const entry of lostEntries()) {
    // Its form may already be looking for it.
    if (entry.toldMissing || searches.has(entry.time)) continue
    findEntry(entry).then((isStored) => {
      if (!isStored) return
      showToast(`${nameOf(entry)}提交成功`, { long: true })
      askForNews()
    })
  }
}

const nameOf = ({ fields: { title, name } }: SentEntry) => quote(title ?? name)
