import { ungzip } from 'pako'
import { decodeText } from './decodeText'
import { ErrorCodes } from './errorCodes'
import { describeThrown, LoadFailure } from './LoadFailure'
import { liesWith, mayCarryCredentials } from './mayCarryCredentials'
import type { AssetRequestMessage, FetchSettings } from './protocol'
import { SilenceWatch } from './SilenceWatch'

export type ViewingApi = 'items' | 'bubbles' | 'thumbnails'

export interface ViewingOptions {
  headers?: Record<string, string>
  /** Goes in a header to a trusted server that has refused a request without it. */
  token?: string | null
  /** Cookies; true unless told otherwise, and never beside an "Authorization" header. */
  withCredentials?: boolean
  /** Addresses whose servers may get headers and cookies, beside the page's own. */
  trusted?: string[]
  /** Added to the address. */
  queryParams?: string
  /** Base address of the object storage. */
  vlt_url?: string
  /** Manifests have shorter addresses at the developer API. */
  isDeveloperApi?: boolean
  /** Asks for the head alone. */
  noBody?: boolean
  /** Gets the bytes as they arrive; the answer is then empty. */
  ondata?: (bytes: Uint8Array) => void
  /** Hears how much has come, from 0 to 1, unless nobody knows how much there is. */
  onpart?: (part: number) => void
  /** Hears of each request. */
  onAsset?: (asset: AssetRequestMessage['assetRequest']) => void
}

/** Marks a resource in the object storage. */
const VLT_PREFIX = 'urn:kelv.objects:os.object:'

/** Older browsers take the token along to wherever a server sends them. The same releases learned both. */
const LEAVES_TOKEN_BEHIND = 'fromAsync' in Array

let warnedGzip = false

/** The one way to model data over HTTP, for the page and its workers. Failures are thrown as `LoadFailure`. */
export const ViewingService = {
  VLT_PREFIX,

  /** Where the viewing service keeps a resource. Only a path that begins with "urn:" is one of its own. */
  generateUrl(baseUrl: string, api: ViewingApi, path: string, isDeveloperApi = false): string {
    if (!path.startsWith('urn:')) return path
    if (api === 'items') return `${baseUrl}/items/${path}`
    const id = path.slice('urn:'.length)
    return api === 'bubbles' && isDeveloperApi ? `${baseUrl}/${id}` : `${baseUrl}/${api}/${id}`
  },

  /** Where the object storage keeps a resource; nothing for one that lies elsewhere. */
  getDirectVLTUrl({ vlt_url = '' }: { vlt_url?: string }, path: string): string | undefined {
    const at = path.indexOf(VLT_PREFIX)
    if (at < 0) return undefined
    const [bucket, ...name] = path.slice(at + VLT_PREFIX.length).split('/')
    const object = encodeURIComponent(decodeText(simplifyPath(name.join('/'))))
    return `${vlt_url}/buckets/${bucket}/objects/${object}`
  },

  async get(
    baseUrl: string,
    api: ViewingApi,
    path: string,
    options: ViewingOptions = {},
  ): Promise<Uint8Array<ArrayBuffer>> {
    const address =
      ViewingService.getDirectVLTUrl(options, path) ??
      ViewingService.generateUrl(baseUrl, api, path, options.isDeveloperApi)
    const url = withQuery(address, options.queryParams)
    const isTrusted = mayCarryCredentials(url, options.trusted ?? [])
    const watch = new SilenceWatch()
    const ask = (headers: Record<string, string>) => {
      const hasToken = isAuthorized(headers)
      const withCookies = isTrusted && !hasToken && options.withCredentials !== false
      options.onAsset?.([url, headers, null])
      const request = {
        method: options.noBody ? 'HEAD' : 'GET',
        headers,
        credentials: withCookies ? 'include' : 'same-origin',
        redirect: hasToken && !LEAVES_TOKEN_BEHIND ? 'error' : 'follow',
        signal: watch.signal,
      } as const
      return watch.hear(url, fetch(url, request))
    }
    try {
      const headers = (isTrusted && options.headers) || {}
      let response = await ask(headers)
      if (isTrusted && options.token && !isAuthorized(headers) && wantsToken(url, response)) {
        response = await ask({ ...headers, Authorization: `Bearer ${options.token}` })
      }
      if (response.status !== 200) throw refusal(url, response)
      const pieces: Uint8Array[] = []
      const ondata = options.ondata ?? ((piece) => pieces.push(piece))
      // Of a packed file the browser gives more bytes than have come.
      const length = response.headers.has('Content-Encoding')
        ? 0
        : Number(response.headers.get('Content-Length'))
      let come = 0
      const reader = response.body?.getReader()
      while (reader) {
        const { done, value } = await watch.hear(url, reader.read())
        if (done) break
        ondata(value)
        come += value.length
        if (come <= length) options.onpart?.(come / length)
      }
      return inflate(url, joined(pieces))
    } finally {
      watch.end()
    }
  },

  /** Fetches for a worker, as the page's request says. */
  getItemWorker(
    { url, headers, token, auth, viewing_url, vlt_url, queryParams }: FetchSettings,
    path: string,
    options: Pick<ViewingOptions, 'ondata' | 'onpart' | 'onAsset'> = {},
  ): Promise<Uint8Array<ArrayBuffer>> {
    const trusted = [url, viewing_url, vlt_url]
    const settings = { headers, token, withCredentials: auth, queryParams, vlt_url, trusted }
    return ViewingService.get(viewing_url, 'items', path, { ...settings, ...options })
  },
}

function isAuthorized(headers: Record<string, string>): boolean {
  return Object.keys(headers).some((name) => name.toLowerCase() === 'authorization')
}

/** Where the server has sent us elsewhere, it isn't the one that asks. */
function wantsToken(url: string, { status, redirected, url: answered }: Response): boolean {
  return status === 401 && (!redirected || liesWith(url, [answered]))
}

/** Takes "." and ".." out of a path. */
function simplifyPath(path: string): string {
  const kept: string[] = []
  for (const element of path.split('/')) {
    if (element === '..' && kept.length > 0) kept.pop()
    else if (element !== '.') kept.push(element)
  }
  return kept.length > 0 ? kept.join('/') : '/'
}

function withQuery(address: string, query = ''): string {
  if (!query) return address
  return `${address}${address.includes('?') ? '&' : '?'}${query}`
}

function joined(pieces: Uint8Array[]): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(pieces.reduce((length, piece) => length + piece.length, 0))
  let at = 0
  for (const piece of pieces) {
    whole.set(piece, at)
    at += piece.length
  }
  return whole
}

/** Unpacks what the browser has left packed. */
export function inflate(url: string, bytes: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> {
  if (bytes[0] !== 31 || bytes[1] !== 139) return bytes
  if (!warnedGzip) {
    warnedGzip = true
    const [resource] = url.split('?', 1)
    console.warn(
      `An JOV resource (${resource}) was not uncompressed by the browser. This hurts performance. Check the Content-Encoding header returned by the server and check whether you're getting double-compressed streams. The warning prints only once but it's likely the problem affects multiple resources.`,
    )
  }
  try {
    return ungzip(bytes)
  } catch (thrown) {
    const message = 'Malformed data received when requesting file'
    throw new LoadFailure(ErrorCodes.BAD_DATA, message, { url, ...describeThrown(thrown) })
  }
}

function refusal(url: string, { status, statusText }: Response): LoadFailure {
  const args = { url, httpStatus: status, httpStatusText: statusText }
  if (status === 403) {
    return new LoadFailure(ErrorCodes.NETWORK_ACCESS_DENIED, 'Access denied to remote resource', args)
  }
  if (status === 404) {
    return new LoadFailure(ErrorCodes.NETWORK_FILE_NOT_FOUND, 'Remote resource not found', args)
  }
  if (status >= 500 && status <= 599) {
    return new LoadFailure(ErrorCodes.NETWORK_SERVER_ERROR, 'Server error when accessing resource', args)
  }
  const message = 'Unhandled response code from server'
  return new LoadFailure(ErrorCodes.NETWORK_UNHANDLED_RESPONSE_CODE, message, args)
}
