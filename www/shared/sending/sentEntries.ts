import type { Source } from '../records/RecordKind'
import type { Fields } from '../requests/fGetData'
import type { Received } from '../requests/replies'
import { drafts, forgetDrafts, KEPT, NOTE } from '../wayBack/keepDraft'
import { owner } from '../wayBack/pageHistory'
import { isSameEntry } from './isSameEntry'

/** A new entry, noted before it leaves the phone until it is certain what became of it. */
export interface SentEntry {
  /** Milliseconds since 1970. */
  time: number
  /** The drafts of its form's page, which go when it turns out to be stored. */
  drafts: string
  /** Where it will stand. */
  list: Source
  fields: Fields
  /** When the user has read that its list doesn't show it and they have to send it again, in milliseconds since 1970. */
  toldMissing?: number
}

const nameOf = ({ action, query }: Source) => `${action} ${JSON.stringify(query)}`

/** Answers whether the phone has room for it. Each form has one: the next takes its place. */
export function noteEntry(entry: SentEntry): boolean {
  try {
    localStorage.setItem(entry.drafts + NOTE, JSON.stringify(entry))
    return true
  } catch {
    return false
  }
}

export function dropNote(entry: SentEntry): void {
  localStorage.removeItem(entry.drafts + NOTE)
}

/** All entries of which nobody knows yet whether they are stored. */
export function lostEntries(): SentEntry[] {
  return Object.entries<string>(localStorage)
    .filter(([key]) => key.startsWith(`${KEPT}${owner} `) && key.endsWith(NOTE))
    .map(([, note]) => JSON.parse(note))
}

/** The one that this page's form has sent. */
export function lostEntry(): SentEntry | undefined {
  return lostEntries().find((entry) => entry.drafts === drafts)
}

/** What is noted of an entry by now. */
export function noteOf({ drafts, time }: SentEntry): SentEntry | undefined {
  return lostEntries().find((entry) => entry.drafts === drafts && entry.time === time)
}

/**
 * Hears of all rows that the server sends. One that this phone has never seen can be an entry whose reply was lost: one that
 * was there before can't, however like it is.
 */
export function lookAtRows(list: Source, rows: Received[]): void {
  const key = `${KEPT}${owner} ${nameOf(list)}`
  const { ids }: { ids: string[] } = JSON.parse(localStorage.getItem(key) ?? '{"ids":[]}')
  const seen = new Set(ids)
  const lost = new Set(lostEntries().filter((entry) => nameOf(entry.list) === nameOf(list)))
  for (const row of rows) {
    if (seen.has(String(row.id))) continue
    seen.add(String(row.id))
    const entry = [...lost].find(({ fields }) => isSameEntry(fields, row))
    if (!entry) continue
    lost.delete(entry)
    dropNote(entry)
    forgetDrafts(entry.drafts)
  }
  if (seen.size === ids.length) return
  try {
    localStorage.setItem(key, JSON.stringify({ time: Date.now(), ids: [...seen] }))
  } catch {
    // The storage is full. They are looked at again.
  }
}
