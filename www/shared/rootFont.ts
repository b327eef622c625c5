/** For pages that are wider than a phone, in px. */
const ONE_SIZE = 10

/**
 * Root font size in px for a page `width` CSS pixels wide. Styles are converted to this unit when the app is
 * built, so that pages grow with the phone; on anything wider than a phone they keep one size.
 */
export function rootFontSize(width: number): number {
  return width >= 300 && width <= 640 ? width / 32 : ONE_SIZE
}

export function followPageWidth(): void {
  const apply = () => {
    const root = document.documentElement
    const width = root.clientWidth
    // A small phone on its side isn't wider than that, but low. Rounded, an upright one may be wider than its screen.
    const liesOnItsSide = width > 1.2 * Math.min(screen.width, screen.height)
    root.style.fontSize = `${liesOnItsSide ? ONE_SIZE : rootFontSize(width)}px`
  }
  apply()
  addEventListener('resize', apply)
  addEventListener('orientationchange', apply)
}
