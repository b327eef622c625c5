import { myMessage } from '../people/session'

/**
 * All that the app writes into the browser's history. What lies over a page gets entries of its own, so that the phone's
 * back key, which takes a step back in the history, doesn't leave the page with it.
 */
interface Entry {
  /** How many entries for what lay over the page this one is above the page's first one. */
  covers?: number
  /** Who was signed in, and where. */
  owner?: string
  /** Address of the app's page that the visit came from, if there is one. */
  behind?: string
}

/** Who is signed in, and where they work. */
export const owner = `${myMessage.id} ${myMessage.projectNo}`
const entry = (): Entry => history.state ?? {}

/** Somebody comes back to the page, or has loaded it again. */
const isBack = entry().owner === owner

/** Under this name the page that is left tells the next one of this tab what lies behind it. */
const BEHIND = 'behind'

/**
 * Address of the app's page that `leaveBackwards` leads to. Later the history's length tells nothing of it, since it counts
 * the pages that lie ahead, too.
 */
export const behind =
  (entry().owner ? entry().behind : history.length > 1 && sessionStorage.getItem(BEHIND)) || undefined

addEventListener('pagehide', () => {
  sessionStorage.setItem(BEHIND, successor ? (behind ?? '') : location.href)
})
addEventListener('pageshow', () => {
  // Tabs that are opened from here begin with a copy of what is stored.
  sessionStorage.removeItem(BEHIND)
})

let covers = entry().covers ?? 0
/** The page that takes the place of this one. */
let successor = ''

if (!isBack) write('replaceState')

function write(way: 'pushState' | 'replaceState', address?: string): void {
  const state: Entry = { covers, owner, behind }
  try {
    history[way](state, '', address)
  } catch {
    // Browsers refuse too much at once. Then the back key leaves the page with what lies over it.
  }
}

/** Under this name the tab keeps what the page showed when it was left. Nobody else sees it. */
const nameOfShown = () => `shown ${owner} ${location.href}`
const shown: Record<string, unknown> = isBack ? JSON.parse(sessionStorage.getItem(nameOfShown()) ?? '{}') : {}

/** What the page remembered under this name when it was left. */
export function recall<Value>(name: string): Value | undefined {
  return shown[name] as Value | undefined
}

const remembered = new Map<string, () => unknown>()

/** Keeps the plain data that `read` answers for the time when somebody comes back to the page. */
export function remember(name: string, read: () => unknown): void {
  remembered.set(name, read)
}

function keepShown(): void {
  for (const [name, read] of remembered) shown[name] = read()
  try {
    sessionStorage.setItem(nameOfShown(), JSON.stringify(shown))
  } catch {
    // The storage is full. The page begins anew when somebody comes back.
  }
}
addEventListener('pagehide', keepShown)
// A phone may throw a hidden page away without a word.
document.addEventListener('visibilitychange', () => document.hidden && keepShown())

/** Gives the page another address, without leaving it. */
export function changeAddress(address: string): void {
  write('replaceState', address)
}

/** Makes sure that the back key can be pressed so many times before the page is left. */
export function coverPage(times: number): void {
  while (covers < times) {
    covers += 1
    write('pushState')
  }
}

/** Calls back when the back key was pressed on what lies, or lay, over the page. */
export function onCoverGone(run: () => void): void {
  addEventListener('popstate', () => {
    if (successor) return location.replace(successor)
    const before = covers
    covers = entry().covers ?? 0
    if (covers < before) run()
  })
}

export function leaveBackwards(): void {
  history.go(-1 - covers)
}

/** Puts another page in the place of this one and of all that lay over it: the way back doesn't lead here any more. */
export function replacePage(address: string): void {
  successor = address
  if (covers > 0) history.go(-covers)
  else location.replace(address)
}
