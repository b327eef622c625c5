import { myMessage } from '../people/session'
import { owner } from './pageHistory'

/** What was being filled in on a page when the browser was closed. */
interface Kept {
  /** Names the visit, as `drafts` does. */
  drafts: string
  /** Milliseconds since 1970. */
  time: number
  values: Record<string, object>
}

const PREFIX = 'kept '

/** This form, and who fills it in: nobody else ever finds what they typed. */
const KEY = `${PREFIX}${owner} ${location.href}`

const DAY = 24 * 60 * 60 * 1000
/** For all that the phone keeps for a day, with the milliseconds since 1970 when it did. */
export const isOver = ({ time }: { time: number }) => Date.now() - time > DAY

const read = (key: string): Kept | undefined => JSON.parse(localStorage.getItem(key) ?? 'null') ?? undefined

function forget(which: (kept: Kept) => boolean): void {
  for (const key of Object.keys(localStorage)) {
    const kept = key.startsWith(PREFIX) && read(key)
    if (kept && which(kept)) localStorage.removeItem(key)
  }
}
forget(isOver)

/** The visit whose form the user finds again. */
export const keptVisit = () => read(KEY)?.drafts

export function keptValues(drafts: string, name: string): object | undefined {
  const kept = read(KEY)
  return kept?.drafts === drafts ? kept.values[name] : undefined
}

/** For whoever is signed in. */
export function keepForADay(drafts: string, name: string, values: object): void {
  if (myMessage.id === undefined) return
  const kept = read(KEY)
  const others = kept?.drafts === drafts ? kept.values : {}
  const all: Kept = { drafts, time: Date.now(), values: { ...others, [name]: values } }
  localStorage.setItem(KEY, JSON.stringify(all))
}

export function forgetKept(drafts: string): void {
  forget((kept) => kept.drafts === drafts)
}

/** Two tabs can hold the same form, or a tab and the app. Calls back when the other one has sent it. */
export function whenSentElsewhere(drafts: string, run: () => void): void {
  addEventListener('storage', ({ key, oldValue, newValue }) => {
    const kept: Kept | null = key === KEY && !newValue ? JSON.parse(oldValue ?? 'null') : null
    if (kept?.drafts === drafts && !isOver(kept)) run()
  })
}
