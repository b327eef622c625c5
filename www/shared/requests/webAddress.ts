/**
 * Whole address of a link that a server sent, counted from `base` when it is relative. Nothing unless it is an
 * http or https address: a script in a link would run as the app's own.
 */
export function webAddress(link: string | undefined, base?: string): string | undefined {
  try {
    const { protocol, href } = new URL(link ?? '', base)
    return protocol === 'http:' || protocol === 'https:' ? href : undefined
  } catch {
    return undefined
  }
}
