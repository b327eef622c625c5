import { decodeText } from '../shared/decodeText'

/**
 * A query parameter of an address, "" when it is absent. The first of several wins; one in the fragment counts
 * too.
 */
export function getParameterByNameFromPath(name: string, url: string): string {
  const plainName = name.replace(/\W/g, '\\$&')
  const found = new RegExp(`[?&]${plainName}=([^&#]*)`).exec(url)
  return decodeText((found?.[1] ?? '').replaceAll('+', ' '))
}

/** The same for the page's own address. */
export function getParameterByName(name: string): string {
  return getParameterByNameFromPath(name, globalThis.location?.href ?? '')
}

/** The address without access tokens, fit for a log. */
export function withoutToken(url: string): string {
  return url.replace(/([?&#])(?:access_?token=[^&#]*(?:&|(?=#|$)))+/gi, '$1').replace(/[?&#]+(?=#|$)/g, '')
}
