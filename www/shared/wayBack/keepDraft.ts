import { type Reactive, reactive, watch } from 'vue'
import { wasSignedOut } from '../people/session'
import { randomHex } from '../runtime/deviceId'
import { forgetKept, keepForADay, keptValues, keptVisit } from './keepForADay'
import { owner, recall, remember, visit } from './pageHistory'

/** Under this name a page finds the drafts that an earlier visit has left to it. */
const LEFT = `left ${owner} ${location.href}`

/** All drafts begin with it that were begun since the browser was opened. */
const OPENED = sessionStorage.getItem('opened') ?? `draft ${randomHex(4)} `
sessionStorage.setItem('opened', OPENED)

/** Names all that is being filled in on this page: the drafts begin with it. */
export const drafts = recall<string>('drafts') ?? takeOver()

/** Whoever then leaves the page without sending anything begins anew. */
function takeOver(): string {
  const name = sessionStorage.getItem(LEFT) ?? fromClosedBrowser() ?? `${OPENED}${visit} `
  sessionStorage.removeItem(LEFT)
  remember('drafts', name)
  return name
}

function fromClosedBrowser(): string | undefined {
  const name = keptVisit()
  return name?.startsWith(OPENED) ? undefined : name
}

/** Under this name the next page of this tab finds which drafts end when theirs is left. */
const UNTIL_LEFT = 'until left'

function forgetLeft(): void {
  const left = sessionStorage.getItem(UNTIL_LEFT)
  if (!left || left === drafts) return
  sessionStorage.removeItem(UNTIL_LEFT)
  forgetKept(left)
}
forgetLeft()
addEventListener('pageshow', forgetLeft)

let isKept = false

/** Whether another page has found out that the form was sent, or the user has signed out there. */
export function draftsAreGone(): boolean {
  return isKept && !Object.keys(sessionStorage).some((key) => key.startsWith(drafts))
}

/** Empties what the user is filling in on this page. */
const empties: (() => void)[] = []

/**
 * What the user is filling in. Phones throw a page away when they need its memory, as for the camera, and load it again
 * when somebody returns: all of it is back then, also after the browser was closed. Whoever leaves what lasts `untilLeft` has
 * changed their mind. No place for a password, since it is stored as it was typed.
 */
export function keepDraft<Values extends object>(
  name: string,
  blank: Values,
  { untilLeft = false } = {},
): Reactive<Values> {
  const typed = JSON.parse(sessionStorage.getItem(drafts + name) ?? 'null') ?? keptValues(drafts, name)
  const values = reactive({ ...blank, ...typed })
  const empty = JSON.stringify(blank)
  empties.push(() => Object.assign(values, JSON.parse(empty)))
  const keep = () => {
    try {
      if (untilLeft) sessionStorage.setItem(UNTIL_LEFT, drafts)
      sessionStorage.setItem(drafts + name, JSON.stringify(values))
      isKept = true
      keepForADay(drafts, name, values)
    } catch {
      // The storage is full. The form works as before, and begins anew if the page is thrown away.
    }
  }
  // At once: the page, or the field alone, may be gone in a moment.
  watch(values, keep, { flush: 'sync', immediate: untilLeft })
  return values
}

/**
 * For a form that is being sent, or a photo of it that got no answer. On a bad line people leave it to look what has arrived,
 * and find the form as it was when they come to send it again.
 */
export function leaveDrafts(): void {
  sessionStorage.setItem(LEFT, drafts)
}

// Whoever has to sign in again finds it, too.
addEventListener('pagehide', () => wasSignedOut() && leaveDrafts())

/** For the next entry on the same page. */
export function emptyDrafts(): void {
  for (const empty of empties) empty()
}

/** For a page whose form has been sent: this one, or the one whose drafts are named. */
export function forgetDrafts(named = drafts): void {
  for (const [key, value] of Object.entries(sessionStorage)) {
    if (key.startsWith(named) || value === named) sessionStorage.removeItem(key)
  }
  forgetKept(named)
}
