/** Device tests. A worker knows no touch points, so there the user agent alone decides. */

const userAgent = (): string => globalThis.navigator?.userAgent ?? ''

export function isAndroidDevice(): boolean {
  return /Android/i.test(userAgent())
}

export function isIOSDevice(): boolean {
  return /iPhone|iPad|iPod/i.test(userAgent()) || isTabletThatSaysMac()
}

export function isMobileDevice(): boolean {
  return isAndroidDevice() || isIOSDevice() || /\bMobile\b/i.test(userAgent())
}

/** Command takes the place of Control there, and some keys go the other way. */
export function isMac(): boolean {
  return userAgent().includes('Mac OS')
}

export function isTouchDevice(): boolean {
  return touchPoints() > 0 || 'ontouchstart' in globalThis
}

function isTabletThatSaysMac(): boolean {
  return /Macintosh/.test(userAgent()) && touchPoints() > 1
}

function touchPoints(): number {
  return (globalThis.navigator as { maxTouchPoints?: number } | undefined)?.maxTouchPoints ?? 0
}
