import { liesWith, originOf } from '../shared/mayCarryCredentials'
import { runtime } from './runtime'

/** Servers that have asked for the token, beside the viewing service. */
const askers = new Set<string>()

export function refreshRequestHeader(token: string): void {
  runtime.HTTP_REQUEST_HEADERS.Authorization = `Bearer ${token}`
}

export function isAuthorizationHeaderSet(): boolean {
  return Object.hasOwn(runtime.HTTP_REQUEST_HEADERS, 'Authorization')
}

/** The token for a server that refuses requests without it; null where it travels in a cookie. */
export function tokenToOffer(): string | null {
  return runtime.JOV_THIRD_PARTY_COOKIE === true ? null : runtime.token.accessToken
}

/** Addresses whose servers get the token with every request. */
export function tokenServers(): string[] {
  return [runtime.VIEWING_URL, runtime.VLT_URL, ...askers]
}

/** A page may have put a login of its own there. */
const hasOurToken = () => runtime.HTTP_REQUEST_HEADERS.Authorization === `Bearer ${runtime.token.accessToken}`

/** For a page that goes on without it. */
export function forgetToken(): void {
  if (hasOurToken()) delete runtime.HTTP_REQUEST_HEADERS.Authorization
  runtime.token.accessToken = null
  askers.clear()
}

/** What a server that we trust is sent. Our token waits until it asks. */
export function headersFor(url: string): Record<string, string> {
  const { Authorization, ...others } = runtime.HTTP_REQUEST_HEADERS
  const isWaiting = hasOurToken() && !url.startsWith('urn:') && !liesWith(url, tokenServers())
  return isWaiting ? others : { ...runtime.HTTP_REQUEST_HEADERS }
}

/**
 * A server has asked for the token and got it. If it was the viewing service, the browser has refused its cookie: so the
 * token travels in a header from now on.
 */
export function switchToHeaderMode(url: string): void {
  askers.add(originOf(url) ?? '')
  const { accessToken } = runtime.token
  // A page may have put a login of its own there.
  if (!accessToken || isAuthorizationHeaderSet()) return
  runtime.JOV_THIRD_PARTY_COOKIE = false
  refreshRequestHeader(accessToken)
}
