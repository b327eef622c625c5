import { askForPage } from '../records/askForRows'
import { pause } from '../requests/pause'
import { changeNote, type Finding, isNoted, type SentEntry } from './sentEntries'

/** Rows that are asked for at once. */
const ROWS = 100

/**
 * Milliseconds from an entry's sending to `provenFrom`: a busy server takes its time. And what got stuck on a dead line can
 * still arrive when the line is back. Phones try again after pauses that double, so that takes at most as long again as the
 * line was dead.
 */
const SOONEST = 10_000
const LATEST = 120_000

/** Milliseconds that the server may answer without showing the list: one that begins anew is back by then. */
const PATIENCE = 60_000

const searches = new Map<string, Promise<Finding>>()

/** Looks for an entry in its list, until it is certain what became of it. */
export function findEntry(entry: SentEntry): Promise<Finding> {
  const search = searches.get(entry.id) ?? searchFor(entry).finally(() => searches.delete(entry.id))
  searches.set(entry.id, search)
  return search
}

async function searchFor(entry: SentEntry): Promise<Finding> {
  const list = { ...entry.list, pageSize: entry.list.pageSize && ROWS }
  let page = 1
  /** The last page that was read too early to prove anything, and the last one that has to be read. */
  let early = 0
  let last = Number.POSITIVE_INFINITY
  // One that was looked for in vain before needs no more patience.
  let refusedFrom = entry.fate === 'missing' ? 0 : Number.POSITIVE_INFINITY
  for (;;) {
    const asked = Date.now()
    let hasAnswered = false
    const reply = await askForPage(list, page, {}, (_, byServer) => {
      hasAnswered = byServer
    })
    // Whoever hears of its row drops the note.
    if (!isNoted(entry)) return 'stored'
    // On a bad line, a long list is read on where it broke off: it would never end otherwise.
    if (reply && reply.success !== false) {
      if (asked < provenFrom(entry)) early = page
      if (page < Math.min(reply.dataList.totalPages, last)) {
        page += 1
        continue
      }
      if (early === 0) break
      // Rows that came meanwhile may have moved it to the next page.
      last = early + 1
      early = 0
      page = 1
    } else if (reply || hasAnswered) {
      refusedFrom = Math.min(refusedFrom, asked)
      if (asked >= refusedFrom + PATIENCE) break
    }
    await pause()
  }
  changeNote(entry, { fate: 'missing' })
  return 'missing'
}

/** For whoever has an answer of the server. */
function provenFrom(entry: SentEntry): number {
  if (entry.provenFrom === undefined) {
    const silence = Date.now() - entry.time
    entry.provenFrom = entry.time + Math.min(Math.max(2 * silence, SOONEST), LATEST)
    // For the next page, in case that the user leaves this one.
    changeNote(entry, { provenFrom: entry.provenFrom })
  }
  return entry.provenFrom
}
