import { type Reactive, reactive, watch } from 'vue'
import { myMessage, wasSignedOut } from '../people/session'
import { owner } from './pageHistory'
import { isDone } from './pages'

/** What is being filled in on a page, by the names that `keepDraft` is given. */
interface Kept {
  /** Milliseconds since 1970, of the last change. */
  time: number
  values: Record<string, object>
}

/** So begin the names of all that ends after a day. It has the `time` since which it is kept. */
export const KEPT = 'kept '

const DAY = 24 * 60 * 60 * 1000
/** Takes milliseconds since 1970. */
export const isOver = ({ time }: { time: number }) => Date.now() - time > DAY

/** So end the names of the notes about new entries whose reply was lost. */
export const NOTE = ' sent'

/**
 * Nobody may open the app over a weekend. Until a day after the user has read that an entry is missing, all stays that was
 * kept with its note: the form to send again, and the rows that were there before it.
 */
function forgetOld(): void {
  const kept = Object.entries<string>(localStorage)
    .filter(([key]) => key.startsWith(KEPT))
    .map(([key, text]) => ({ key, owner: key.split(' ', 3).join(' '), ...JSON.parse(text) }))
  const isAwaited = ({ toldMissing: time }: { toldMissing?: number }) => !time || !isOver({ time })
  const notes = kept.filter((one) => one.key.endsWith(NOTE) && isAwaited(one))
  const waiting = new Set(notes.map(({ owner }) => owner))
  for (const one of kept) if (isOver(one) && !waiting.has(one.owner)) localStorage.removeItem(one.key)
}
forgetOld()

/** A record's page is known by the record alone, wherever that stands in its list by now. */
const page = location.href.replace(/\?.*(?=#)/, '')

/** Names what is being filled in on this page, and by whom: nobody else ever finds it, nor in another project. */
export const drafts = `${KEPT}${owner} ${page}`
/** Names what ends when the page is left: whoever leaves a record without saving its changes has changed their mind. */
export const untilLeft = `${drafts} until left`

/** Without a user nobody can tell whose it is, so it ends with the tab. */
const storage = myMessage.id === undefined ? sessionStorage : localStorage
const read = (key: string): Kept | null => JSON.parse(storage.getItem(key) ?? 'null')

/** What this page has found or stored. */
const known = new Map([drafts, untilLeft].map((key) => [key, storage.getItem(key)]))

/** For a page that the browser has kept as it was: the form may have been sent since, or filled in further. */
export function draftsHaveChanged(): boolean {
  return storage.getItem(drafts) !== (known.get(drafts) ?? null)
}

// Whoever was signed out elsewhere finds the form again after the login, but not on a page that they had left before.
addEventListener('pageshow', () => wasSignedOut() && known.clear())
addEventListener('pagehide', () => {
  if (wasSignedOut()) for (const [key, text] of known) if (text) storage.setItem(key, text)
})

/** Under this name the next page of this tab finds what ends with this one. */
const LEFT = 'left'

function forgetLeft(): void {
  const left = sessionStorage.getItem(LEFT)
  // A login that comes between is no page of theirs.
  if (!left?.startsWith(`${KEPT}${owner} `) || left === untilLeft) return
  sessionStorage.removeItem(LEFT)
  forgetDrafts(left)
}
forgetLeft()
addEventListener('pageshow', forgetLeft)

/**
 * What the user is filling in. However they leave it, it is there for a day: phones throw a page away when they need its
 * memory, as for the camera, and people look something up. No place for a password, since it is stored as it was typed.
 */
export function keepDraft<Values extends object>(name: string, blank: Values, of = drafts): Reactive<Values> {
  const found = read(of)?.values[name]
  const values = reactive({ ...blank, ...found })
  const keep = () => {
    // What is typed until the next page is there would bring back what was sent.
    if (isDone) return
    const kept: Kept = { time: Date.now(), values: { ...read(of)?.values, [name]: values } }
    const text = JSON.stringify(kept)
    try {
      if (of === untilLeft) sessionStorage.setItem(LEFT, untilLeft)
      storage.setItem(of, text)
      known.set(of, text)
    } catch {
      // The storage is full. The form works as before, and begins anew if the page is thrown away.
    }
  }
  // At once: the page, or the field alone, may be gone in a moment.
  watch(values, keep, { flush: 'sync', immediate: !!found && of === untilLeft })
  return values
}

/** For a form that has been sent, on this page or the one that is named. */
export function forgetDrafts(named = drafts): void {
  storage.removeItem(named)
  known.delete(named)
}

/** Whether what is being filled in on this page was last changed before today. */
export function isFromEarlierDay(): boolean {
  const kept = read(drafts)
  return !!kept && new Date(kept.time).toDateString() !== new Date().toDateString()
}

/** Two tabs can hold the same form, or a tab and the app. Calls back when the other one has sent it. */
export function whenSentElsewhere(run: () => void): void {
  addEventListener('storage', ({ key, oldValue, newValue }) => {
    if (key === drafts && known.get(key) && oldValue && !newValue && !isOver(JSON.parse(oldValue))) run()
  })
}
