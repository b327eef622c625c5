import { onScopeDispose, shallowReactive } from 'vue'
import { changes } from './changes'
import { growingPause } from './pause'

/** Hears why no reply came, in words for the user. There are none when the page was left meanwhile. */
export type Tell = (failure: string) => void
/** Asks the server now. Whoever wants to know why no reply came says so. */
export type Ask = (tell?: Tell) => Promise<void>

/** Milliseconds that somebody looks at another app before others may have changed what is on show. */
const GLANCE = 3000

/** What the page shows although it couldn't be asked for again: others may have changed it. */
export const outdated = shallowReactive(new Set<Ask>())

/** Asks for something that the page shows. Answers nothing after a failure, and tells why when there was no reply. */
export type Question<Answer> = (tell: Tell) => Promise<Answer | undefined>

/**
 * For whatever a page shows of a server's. `take` gets the answer to the newest question alone, and only if the page has changed
 * nothing on the server since it was asked: what was asked for before a change would undo it. It answers whether what is on
 * show now holds, and `outdated` names the question until it does. One without a reply is asked again by itself.
 */
export function keepUpToDate<Answer>(
  ask: Question<Answer>,
  take: (answer: Answer | undefined) => boolean,
): Ask {
  let latest = 0
  onScopeDispose(() => {
    latest++
    outdated.delete(again)
  })

  const again: Ask = (tell) => run(growingPause(), tell)
  async function run(pause: () => Promise<void>, tell?: Tell): Promise<void> {
    const number = ++latest
    while (changes.underWay.size > 0) await Promise.allSettled(changes.underWay)
    const { count } = changes
    let failure: string | undefined
    const answer = await ask((why) => {
      failure = why
      if (why) tell?.(why)
    })
    // The page was left: whoever comes back to it asks anyway.
    if (number !== latest || failure === '') return
    if (answer !== undefined && count !== changes.count) return run(pause, tell)
    if (take(answer)) outdated.delete(again)
    else outdated.add(again)
    if (!failure) return
    pause().then(() => {
      if (number === latest) run(pause)
    })
  }
  return again
}

/** On the window: a server has something new that this page may show. */
const NEWS = 'news'
export const askForNews = () => dispatchEvent(new Event(NEWS))

/** Calls back when something on the page may have changed since the user last looked at it. */
export function whenComingBack(run: () => void): void {
  let left = 0
  let timer = 0
  // A page that the browser has kept hears of both at once.
  const comeBack = () => {
    clearTimeout(timer)
    timer = window.setTimeout(run)
  }
  const end = new AbortController()
  addEventListener('pageshow', ({ persisted }) => persisted && comeBack(), end)
  addEventListener(NEWS, comeBack, end)
  document.addEventListener(
    'visibilitychange',
    () => {
      if (document.hidden) left = Date.now()
      else if (Date.now() - left > GLANCE) comeBack()
    },
    end,
  )
  onScopeDispose(() => end.abort())
}
