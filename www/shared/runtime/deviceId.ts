const YEAR = 365 * 24 * 60 * 60

/**
 * Tells this browser from others. It lives in a cookie, since signing out empties local storage and the phone
 * must stay the same device.
 */
export function deviceId(): string {
  const id = /(?:^|; )deviceId=([\w-]+)/.exec(document.cookie)?.[1] ?? randomHex(16)
  // biome-ignore lint/suspicious/noDocumentCookie: the id is needed before the page starts, and at once
  document.cookie = `deviceId=${id}; path=/; max-age=${YEAR}; samesite=strict`
  return id
}

export function randomHex(bytes: number): string {
  const values = crypto.getRandomValues(new Uint8Array(bytes))
  return Array.from(values, (value) => value.toString(16).padStart(2, '0')).join('')
}
