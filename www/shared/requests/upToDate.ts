import { onScopeDispose, shallowReactive } from 'vue'
import { changes } from './changes'
import { pause } from './pause'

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
 * For whatever a page shows of a server's. Asks for it again when somebody comes back to the page, and `outdated` names it
 * while that fails. `take` gets each answer, and answers whether what is on show now holds.
 */
export function keepUpToDate<Answer>(
  ask: Question<Answer>,
  take: (answer: Answer | undefined) => boolean,
): Ask {
  const again = untilAnswered(ask, (answer) => {
    if (take(answer)) outdated.delete(again)
    else outdated.add(again)
  })
  whenComingBack(again)
  onScopeDispose(() => outdated.delete(again))
  return again
}

/**
 * A question without a reply is asked again by itself: after a while, and as soon as the line is back. `take` gets the answer
 * to the newest one alone, and only if the page has changed nothing on the server since it was asked: what was asked for
 * before a change would undo it.
 */
export function untilAnswered<Answer>(
  ask: Question<Answer>,
  take: (answer: Answer | undefined) => void,
): Ask {
  let latest = 0
  onScopeDispose(() => latest++)

  const run: Ask = async (tell) => {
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
    if (answer !== undefined && count !== changes.count) return run(tell)
    take(answer)
    if (failure) retry(number)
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
