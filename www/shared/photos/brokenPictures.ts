/** Milliseconds until a picture is first asked for again. The pauses double, since it may be gone for good. */
const FIRST_PAUSE = 2000
/** Browsers take a pause of more than 24 days for none. */
const LONGEST_PAUSE = 3_600_000

const broken = new Map<HTMLImageElement, () => void>()
const failures = new WeakMap<HTMLImageElement, number>()

/** For an image's `error`: on a bad line its download breaks. It is asked for again now and then, and when the line returns. */
export function askAgainLater({ target }: Event): void {
  const picture = target as HTMLImageElement
  const count = failures.get(picture) ?? 0
  failures.set(picture, count + 1)
  const again = () => {
    clearTimeout(timer)
    removeEventListener('online', again)
    broken.delete(picture)
    // The browser loads an address anew when it is set, also to the same.
    if (picture.isConnected) picture.setAttribute('src', picture.src)
  }
  const timer = setTimeout(again, Math.min(FIRST_PAUSE * 2 ** count, LONGEST_PAUSE))
  addEventListener('online', again)
  broken.set(picture, again)
}

/** Asks at once for a picture that the user has tapped. Answers whether it was broken. */
export function askAgain(picture: HTMLImageElement | null): boolean {
  const again = picture && broken.get(picture)
  again?.()
  return !!again
}

/** Pictures that are still on their way keep connections, also those of a page that was left. They wait until it is back. */
addEventListener('pagehide', () => {
  for (const picture of document.images) {
    const address = picture.getAttribute('src')
    if (picture.complete || !address) continue
    picture.removeAttribute('src')
    addEventListener('pageshow', () => picture.setAttribute('src', address), { once: true })
  }
})
