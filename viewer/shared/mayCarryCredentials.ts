/**
 * Whether a request may carry the viewer's headers and cookies: only to the page's own server and to the
 * servers of the addresses given.
 */
export function mayCarryCredentials(url: string, trusted: string[]): boolean {
  return liesWith(url, [globalThis.location?.origin ?? '', ...trusted])
}

/** Whether an address has its server in common with any of the others. */
export function liesWith(url: string, others: string[]): boolean {
  const origin = originOf(url)
  return origin !== undefined && others.some((address) => address && originOf(address) === origin)
}

/**
 * The origin of an address, seen from the page or the worker. Undefined where there is none: a "urn:", a local
 * file, no address at all.
 */
export function originOf(address: string): string | undefined {
  try {
    const { origin } = new URL(address, globalThis.location?.href)
    return origin === 'null' ? undefined : origin
  } catch {
    return undefined
  }
}
