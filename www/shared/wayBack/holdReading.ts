const BROWSER_CAN = CSS.supports('overflow-anchor: auto')

/** CSS pixels from the upper edge to what is surely being read, and from one place where it is looked for to the next. */
const STEP = 20

/** Keeps what somebody reads where it is when something above it comes or goes. At the very top they see what is new. */
export function holdReading(scroller: HTMLElement): void {
  if (BROWSER_CAN) return
  let row: Element | null = null
  /** Where the row stands among all that can be scrolled. */
  let place = 0
  const placeOf = (element: Element) => element.getBoundingClientRect().top + scroller.scrollTop
  const look = () => {
    const { left, top, bottom, width } = scroller.getBoundingClientRect()
    row = null
    for (let y = top + 2 * STEP; !row && y < bottom; y += STEP) {
      // Something may lie over the list.
      const found = document.elementsFromPoint(left + width / 2, y)
      row = found.find((part) => part.matches('li, tr, article') && scroller.contains(part)) ?? null
    }
    place = row ? placeOf(row) : 0
  }
  const hold = () => {
    const moved = row?.isConnected ? placeOf(row) - place : 0
    // An iPhone's list that still rolls on would stop for nothing when more rows come below.
    if (Math.abs(moved) >= 1 && scroller.scrollTop > 0) scroller.scrollTop += moved
    look()
  }
  scroller.addEventListener('scroll', look, { passive: true })
  new MutationObserver(hold).observe(scroller, { childList: true, subtree: true, characterData: true })
}
