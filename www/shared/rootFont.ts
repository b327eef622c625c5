/**
 * Root font size in px for a page `width` CSS pixels wide. Styles are converted to this unit when the app is
 * built, so that pages grow with the phone; on anything wider than a phone they keep one size.
 */
export function rootFontSize(width: number): number {
  return width >= 300 && width <= 640 ? width / 32 : 10
}

export function followPageWidth(): void {
  const apply = () => {
    const root = document.documentElement
    root.style.fontSize = `${rootFontSize(root.clientWidth)}px`
  }
  apply()
  addEventListener('resize', apply)
  addEventListener('orientationchange', apply)
}
