import type { Source } from '../records/RecordKind'
import type { Fields } from '../requests/fGetData'
import type { Received } from '../requests/replies'
import { randomHex } from '../runtime/deviceId'
import { drafts, forgetDrafts } from '../wayBack/keepDraft'
import { owner } from '../wayBack/pageHistory'
import { isSameEntry } from './isSameEntry'
import type { Finding, Sent } from './lostReply'

/**
 * A new entry of any kind, noted before it leaves the phone. The server takes no key by which it would know an entry
 * again: when its reply is lost, only the list in which it will stand can tell what became of it.
 */
export interface SentEntry extends Sent {
  id: string
  /** The drafts of its form's page, which go when it turns out to be stored. */
  drafts: string
  list: Source
  fields: Fields
  /** "stored" when the server has said so, and otherwise what its list tells. */
  fate: 'unknown' | Finding
}

const KEY = `sent ${owner}`
const nameOf = ({ action, query }: Source) => `${action} ${JSON.stringify(query)}`

const read = <Value>(key: string): Value[] => JSON.parse(sessionStorage.getItem(key) ?? '[]')

/** Answers whether the phone has room for it. */
function write(key: string, values: unknown[]): boolean {
  try {
    sessionStorage.setItem(key, JSON.stringify(values))
    return true
  } catch {
    return false
  }
}

/** Takes the place of what the same form has sent in vain. Nothing when the phone has no room for it. */
export function noteEntry(list: Source, fields: Fields): SentEntry | undefined {
  const entry: SentEntry = { id: randomHex(8), drafts, list, fields, time: Date.now(), fate: 'unknown' }
  const earlier = lostEntry(list)
  if (earlier) dropNote(earlier)
  return write(KEY, [...read<SentEntry>(KEY), entry]) ? entry : undefined
}

export function changeNote({ id }: SentEntry, known: Partial<SentEntry>): void {
  write(
    KEY,
    read<SentEntry>(KEY).map((entry) => (entry.id === id ? { ...entry, ...known } : entry)),
  )
}

export function dropNote({ id }: SentEntry): void {
  write(
    KEY,
    read<SentEntry>(KEY).filter((entry) => entry.id !== id),
  )
}

export function isNoted({ id }: SentEntry): boolean {
  return read<SentEntry>(KEY).some((entry) => entry.id === id)
}

export type LostEntry = SentEntry & { fate: Exclude<SentEntry['fate'], 'stored'> }

/** Entries for this list whose reply is missing. */
export function lostEntries(list: Source): LostEntry[] {
  return read<SentEntry>(KEY).filter(
    (entry): entry is LostEntry => entry.fate !== 'stored' && nameOf(entry.list) === nameOf(list),
  )
}

/** The one that this page's form has sent. */
export function lostEntry(list: Source): LostEntry | undefined {
  return lostEntries(list).find((entry) => entry.drafts === drafts)
}

/**
 * Hears of all rows that the server sends, and looks at each once: what stood in the list before an entry was sent isn't
 * that entry, however like it. And each row stands for one entry, first for one that the server has confirmed: two
 * deliveries on one day can be the same word for word.
 */
export function lookAtRows(list: Source, rows: Received[]): void {
  const key = `seen ${owner} ${nameOf(list)}`
  const seen = new Set(read<string>(key))
  const fresh = rows.filter(({ id }) => !seen.has(String(id)))
  if (fresh.length === 0) return
  for (const row of fresh) {
    const same = read<SentEntry>(KEY).filter(
      (entry) => nameOf(entry.list) === nameOf(list) && isSameEntry(entry.fields, row),
    )
    const found = same.find(({ fate }) => fate === 'stored') ?? same[0]
    if (!found) continue
    dropNote(found)
    if (found.fate !== 'stored') forgetDrafts(found.drafts)
  }
  write(key, [...seen, ...fresh.map(({ id }) => String(id))])
}
