import { onScopeDispose, shallowReactive } from 'vue'
import { pause } from './pause'

/** Hears why no reply came, in words for the user. There are none when the page was left meanwhile. */
export type Tell = (failure: string) => void
/** Asks the server now. Whoever wants to know why no reply came says so. */
export type Ask = (tell?: Tell) => Promise<void>

/** Milliseconds that somebody looks at another app before others may have changed what is on show. */
const GLANCE = 3000

/** What the page shows although it couldn't be asked for again: others may have changed it. */
export const outdated = shallowReactive(new Set<Ask>())

/**
 * For whatever a page shows of a server's. Asks for it again when somebody comes back to the page, and `outdated` names it
 * while that fails. `ask` answers whether what is on show now holds.
 */
export function keepUpToDate(ask: (tell: Tell) => Promise<boolean>): Ask {
  const again = untilAnswered(async (tell) => {
    if (await ask(tell)) outdated.delete(again)
    else outdated.add(again)
  })
  whenComingBack(again)
  onScopeDispose(() => outdated.delete(again))
  return again
}

/** A question without a reply is asked again by itself: after a while, and as soon as the line is back. */
export function untilAnswered(ask: (tell: Tell) => Promise<void>): Ask {
  /** Only the newest try goes on. */
  let latest = 0
  onScopeDispose(() => latest++)

  const run: Ask = async (tell) => {
    const number = ++latest
    let isOpen = false
    await ask((failure) => {
      // Whoever comes back to the page asks anyway.
      if (!failure) return
      isOpen = true
      tell?.(failure)
    })
    if (isOpen) retry(number)
  }
  async function retry(number: number): Promise<void> {
    do await pause()
    while (document.hidden)
    if (number === latest) run()
  }
  return run
}

/** Calls back when others may have changed something since the user last looked at the page. */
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
