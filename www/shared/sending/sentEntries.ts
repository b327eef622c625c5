import type { Source } from '../records/RecordKind'
import type { ActionName } from '../requests/actions'
import type { Fields } from '../requests/fGetData'
import type { Received } from '../requests/replies'
import { randomHex } from '../runtime/deviceId'
import { drafts, forgetDrafts, isOver } from '../wayBack/keepDraft'
import { owner } from '../wayBack/pageHistory'
import { isSameEntry } from './isSameEntry'

/** What became of an entry whose reply is missing. */
export type Finding = 'stored' | 'missing'

/**
 * A new entry of any kind, noted before it leaves the phone. The server takes no key by which it would know an entry
 * again: when its reply is lost, only the list in which it will stand can tell what became of it.
 */
export interface SentEntry {
  id: string
  /** Milliseconds since 1970, as below. */
  time: number
  /** When the list is read then, or later, and doesn't have it, it never will. */
  provenFrom?: number
  /** The drafts of its form's page, which go when it turns out to be stored. Nothing once the form holds the next entry. */
  drafts?: string
  action: ActionName
  list: Source
  fields: Fields
  /** Ids of rows that stood in the list before, however like the entry they are. */
  before: string[]
  /** "stored" when the server has said so, "missing" when its list doesn't show it, "unknown" while the app finds out. */
  fate: 'unknown' | Finding
}

export type LostEntry = SentEntry & { fate: Exclude<SentEntry['fate'], 'stored'> }

const NOTES = `sent ${owner}`

const nameOf = ({ action, query }: Source) => `${action} ${JSON.stringify(query)}`
export const isSameList = (one: Source, other: Source) => nameOf(one) === nameOf(other)

function readNotes(): SentEntry[] {
  const notes: SentEntry[] = JSON.parse(localStorage.getItem(NOTES) ?? '[]')
  return notes.filter((note) => !isOver(note))
}

/** Answers whether the phone has room for them. */
function writeNotes(notes: SentEntry[]): boolean {
  try {
    if (notes.length > 0) localStorage.setItem(NOTES, JSON.stringify(notes))
    else localStorage.removeItem(NOTES)
    return true
  } catch {
    return false
  }
}

/** Rows of a list that this browser has looked at since it was opened. */
const seenKey = (list: Source) => `seen ${owner} ${nameOf(list)}`
const readSeen = (list: Source): string[] => JSON.parse(sessionStorage.getItem(seenKey(list)) ?? '[]')

/** Takes the place of what the same form has sent in vain. Nothing when the phone has no room for it. */
export function noteEntry(action: ActionName, list: Source, fields: Fields): SentEntry | undefined {
  const earlier = lostEntry(list)
  if (earlier) dropNote(earlier)
  const entry = { id: randomHex(8), drafts, action, list, fields, ...justSent(list) }
  return writeNotes([...readNotes(), entry]) ? entry : undefined
}

/** What holds of an entry that is sent now, for the first time or again. */
export function justSent(list: Source) {
  return {
    before: readSeen(list),
    time: Date.now(),
    provenFrom: undefined,
    fate: 'unknown',
  } as const
}

export function changeNote({ id }: SentEntry, known: Partial<SentEntry>): void {
  writeNotes(readNotes().map((entry) => (entry.id === id ? { ...entry, ...known } : entry)))
}

export function dropNote({ id }: SentEntry): void {
  writeNotes(readNotes().filter((entry) => entry.id !== id))
}

export function isNoted({ id }: SentEntry): boolean {
  return readNotes().some((entry) => entry.id === id)
}

/** All entries whose reply is missing. */
export function lostEntries(): LostEntry[] {
  return readNotes().filter((entry): entry is LostEntry => entry.fate !== 'stored')
}

/** The one that this page's form has sent. */
export function lostEntry(list: Source): LostEntry | undefined {
  return lostEntries().find((entry) => entry.drafts === drafts && isSameList(entry.list, list))
}

/**
 * Hears of all rows that the server sends, and looks at each once. Each row stands for one entry, first for one that the
 * server has confirmed: two deliveries on one day can be the same word for word. Answers the entries that stand there twice
 * although they were sent once.
 */
export function lookAtRows(list: Source, rows: Received[]): SentEntry[] {
  const seen = new Set(readSeen(list))
  const idOf = (row: Received) => String(row.id)
  const fresh = rows.filter((row) => !seen.has(idOf(row)))
  if (fresh.length === 0) return []
  const found = new Map<Received, SentEntry>()
  for (const row of fresh) {
    const same = readNotes().filter(
      (entry) =>
        isSameList(entry.list, list) && !entry.before.includes(idOf(row)) && isSameEntry(entry.fields, row),
    )
    const entry = same.find(({ fate }) => fate === 'stored') ?? same[0]
    if (!entry) continue
    found.set(row, entry)
    dropNote(entry)
    if (entry.fate !== 'stored' && entry.drafts) forgetDrafts(entry.drafts)
  }
  try {
    sessionStorage.setItem(seenKey(list), JSON.stringify([...seen, ...fresh.map(idOf)]))
  } catch {
    // The storage is full. They are looked at again.
  }
  // What was stored twice by one request stands side by side.
  const isTwin = ({ fields, before }: SentEntry, row?: Received) =>
    row && !found.has(row) && fresh.includes(row) && !before.includes(idOf(row)) && isSameEntry(fields, row)
  return [...found].flatMap(([row, entry]) => {
    const place = rows.indexOf(row)
    return isTwin(entry, rows[place - 1]) || isTwin(entry, rows[place + 1]) ? [entry] : []
  })
}
