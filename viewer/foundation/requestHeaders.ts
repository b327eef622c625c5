import { runtime } from './runtime'

export function refreshRequestHeader(token: string): void {
  runtime.HTTP_REQUEST_HEADERS.Authorization = `Bearer ${token}`
}

export function isAuthorizationHeaderSet(): boolean {
  return Object.hasOwn(runtime.HTTP_REQUEST_HEADERS, 'Authorization')
}

/**
 * For a request that was answered 401: the browser may have refused the service's cookie. Sends the token in
 * a header from now on, and answers true when the request is worth another try.
 */
export function switchToHeaderMode(): boolean {
  if (runtime.JOV_THIRD_PARTY_COOKIE !== undefined) return false
  runtime.JOV_THIRD_PARTY_COOKIE = false
  if (runtime.token.accessToken) refreshRequestHeader(runtime.token.accessToken)
  return true
}
