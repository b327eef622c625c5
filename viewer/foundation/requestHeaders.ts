import { liesWith, originOf } from '../shared/mayCarryCredentials'
import { runtime } from './runtime'

/** Servers that have asked for the token, beside the viewing service. */
const askers = new Set<string>()
/** Names of the headers that open a design to its own users. */
let accessHeaders: string[] = []

/** Requests go with these from now on, and with no others. */
export function setAccessHeaders(headers: Record<string, string>): void {
  runtime.HTTP_REQUEST_HEADERS = headers
  accessHeaders = Object.keys(headers)
}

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

/** What somebody has logged in with ends with the next start. Headers of the page's own stay. */
export function forgetLogin(): void {
  const { HTTP_REQUEST_HEADERS: headers } = runtime
  if (hasOurToken()) delete headers.Authorization
  for (const name of accessHeaders.splice(0)) delete headers[name]
  Object.assign(runtime.token, { accessToken: null, getAccessToken: null, tokenRefreshInterval: null })
  runtime.ACM_SESSION_ID = undefined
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
