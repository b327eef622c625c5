import { showToast } from '../dialogs/dialogs'
import { askForPage } from '../records/askForRows'
import type { Source } from '../records/RecordKind'
import { pause } from '../requests/untilReply'
import { whenComingBack } from '../requests/upToDate'
import { changeNote, isNoted, lostEntries, type SentEntry } from './sentEntries'

/** Rows that are asked for at once. */
const ROWS = 100

/**
 * Milliseconds after its sending from which on an entry that its list lacks isn't stored: a busy server takes its time.
 * And what got stuck on a dead line can still arrive when the line is back. Phones try again after pauses that double, so
 * that takes at most as long again as the line was dead.
 */
const SOONEST = 10_000
const LATEST = 120_000

const searches = new Map<string, Promise<boolean>>()

/**
 * What became of an entry whose reply is missing: asks its list until that is certain, and answers whether the entry is
 * stored.
 */
export function findOut(entry: SentEntry): Promise<boolean> {
  const search = searches.get(entry.id) ?? askUntilCertain(entry).finally(() => searches.delete(entry.id))
  searches.set(entry.id, search)
  return search
}

async function askUntilCertain(entry: SentEntry): Promise<boolean> {
  let { provenFrom } = entry
  for (;;) {
    const asked = Date.now()
    const answered = await askForList(entry)
    // Whoever hears of its row drops the note.
    if (!isNoted(entry)) return true
    if (answered) {
      const silence = Date.now() - entry.time
      provenFrom ??= entry.time + Math.min(Math.max(2 * silence, SOONEST), LATEST)
      const isMissing = asked >= provenFrom
      changeNote(entry, { provenFrom, fate: isMissing ? 'missing' : 'unknown' })
      if (isMissing) return false
    }
    await pause()
  }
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
  const follow = () => {
    for (const entry of lostEntries(list)) {
      if (entry.fate === 'unknown')
        findOut(entry).then((isStored) => {
          const { title, name } = entry.fields
          showToast(`“${title ?? name}”${isStored ? '提交成功' : '没有提交成功，请重新提交'}`, { long: true })
          if (isStored) refresh()
        })
    }
  }
  follow()
  whenComingBack(follow)
}
