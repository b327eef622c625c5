import { deadline } from '../shared/deadline'
import { callPage } from './callPage'
import { EnvironmentConfigurations, isDeveloperEnvironment } from './environments'
import { getParameterByName } from './pageAddress'
import { forgetLogin, refreshRequestHeader } from './requestHeaders'
import { runtime, type TokenProvider } from './runtime'

export interface AuthOptions {
  shouldInitializeAuth?: boolean
  getAccessToken?: TokenProvider
  /** A token that is never renewed. */
  accessToken?: string
}

/** Tokens are renewed this long before they expire, in seconds. */
const RENEWAL_MARGIN = 60
/** Seconds that the service may take to hear of a token. The page waits for that. */
const LONGEST_WAIT = 10
/** Timers with a longer delay, in milliseconds, fire at once. */
const LONGEST_DELAY = 2 ** 31 - 1

let stopRenewal = () => {}

/**
 * Sets up the access token. The callback runs once: when the viewing service has answered the first token, or
 * soon, when there is none to hand over. Answers whether requests go with credentials from now on.
 */
export function initializeAuth(callback: () => void, options: AuthOptions = {}): boolean {
  stopRenewal()
  forgetLogin()
  const isWanted = options.shouldInitializeAuth ?? getParameterByName('auth').toLowerCase() !== 'false'
  runtime.auth = isWanted && runtime.env !== 'Local'
  if (!runtime.auth) {
    if (isWanted && (options.accessToken || options.getAccessToken)) {
      console.warn('In the environment "Local" no access token is used.')
    }
    setTimeout(callback)
    return false
  }

  // A service knows the user by a cookie. Servers that are open to everybody refuse requests with cookies.
  runtime.auth = runtime.VIEWING_URL !== ''
  const done = once(callback)
  const failed = () => {
    console.warn('The viewing service did not answer when it was given the access token.')
    done()
  }
  const token = options.accessToken || getParameterByName('accessToken')
  if (options.getAccessToken) stopRenewal = keepFresh(options.getAccessToken, done, failed)
  else if (options.accessToken) {
    refreshCookie(token, done, failed)
    refreshToken(token)
  } else if (token) refreshToken(token, done, failed)
  else {
    console.warn('No access token was provided.')
    setTimeout(done)
  }
  return runtime.auth
}

/** Makes a token current: from now on requests go with it. */
export function refreshToken(token: string, onSuccess?: () => void, onError?: () => void): void {
  runtime.token.accessToken = token
  if (runtime.JOV_THIRD_PARTY_COOKIE !== false) {
    refreshCookie(token, onSuccess, onError)
    return
  }
  refreshRequestHeader(token)
  onSuccess?.()
}

/** Gives a token to the service, which sets it as a cookie. Any answer of the service counts as success. */
export function refreshCookie(token: string, onSuccess?: () => void, onError?: () => void): void {
  const post = isDeveloperEnvironment()
    ? {
        base: EnvironmentConfigurations.get(runtime.env ?? '')?.ROOT,
        path: '/utility/v1/settoken',
        type: 'application/x-www-form-urlencoded',
        body: `access-token=${token}`,
      }
    : {
        base: runtime.VIEWING_URL,
        path: '/token',
        type: 'application/json',
        body: JSON.stringify({ oauth: { token } }),
      }
  if (!post.base) {
    if (onSuccess) setTimeout(onSuccess)
    return
  }
  fetch(post.base + post.path, {
    method: 'POST',
    headers: { 'Content-Type': post.type },
    body: post.body,
    credentials: 'include',
    signal: deadline(LONGEST_WAIT),
  }).then(
    () => onSuccess?.(),
    () => onError?.(),
  )
}

/** Asks the host page for tokens, again and again before they expire. Answers how to stop. */
function keepFresh(getAccessToken: TokenProvider, done: () => void, failed: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isStopped = false

  const take = (token: string, expireSeconds: number) => {
    if (isStopped) {
      done()
      return
    }
    refreshToken(token, done, failed)
    const delay = renewalDelay(Number(expireSeconds))
    runtime.token.tokenRefreshInterval = delay
    clearTimeout(timer)
    if (delay !== null) timer = setTimeout(ask, delay)
  }
  const ask = () => {
    const isAnswered = callPage(() => {
      const token = getAccessToken(take)
      if (token && typeof token === 'string') refreshToken(token, done, failed)
    })
    // Then there is no token, and the page still gets its viewer.
    if (!isAnswered) done()
  }

  runtime.token.getAccessToken = getAccessToken
  ask()
  return () => {
    isStopped = true
    clearTimeout(timer)
  }
}

/** Milliseconds until the next token is due; null for one that is not known to expire. */
function renewalDelay(expireSeconds: number): number | null {
  if (!Number.isFinite(expireSeconds) || expireSeconds <= 0) return null
  const early = expireSeconds - RENEWAL_MARGIN
  return Math.min((early > 0 ? early : expireSeconds) * 1000, LONGEST_DELAY)
}

function once(callback: () => void): () => void {
  let isOver = false
  return () => {
    if (isOver) return
    isOver = true
    callback()
  }
}
