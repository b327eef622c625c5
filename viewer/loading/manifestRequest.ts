import { fetchFromPage } from '../foundation/pageRequests'
import { setAccessHeaders, tokenServers } from '../foundation/requestHeaders'
import { runtime } from '../foundation/runtime'
import { ErrorCodes, getErrorCode } from '../shared/errorCodes'
import { LoadFailure } from '../shared/LoadFailure'
import type { DocumentItem, TranslationMessage } from './Document'

/** Extra headers by name, and a token under "oauth2AccessToken". */
export type AccessControlProperties = Record<string, string>

const ACM_HEADER = 'x-kvs-acm'

/** Where a manifest lies: a name of the viewing service, a whole address, or a path on the page's own server. */
export function manifestPath(documentId: string): string {
  if (documentId.includes('urn:') || documentId.includes('://')) return documentId
  return `${location.protocol}//${location.host}${documentId.startsWith('/') ? '' : '/'}${documentId}`
}

/** Requests go with these headers from now on, and with a session where the service grants one. */
export async function openSession(properties: AccessControlProperties): Promise<void> {
  const headers = Object.fromEntries(Object.entries(properties).filter(([name]) => name.includes(ACM_HEADER)))
  setAccessHeaders(headers)
  // Without such a service the request would go to the page itself.
  if (!runtime.ACM_SESSION_URL) return
  const token = properties.oauth2AccessToken ?? runtime.token.accessToken
  const request = fetch(runtime.ACM_SESSION_URL, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...(token && { Authorization: `Bearer ${token}` }) },
    body: JSON.stringify({ ...headers, application: 'kelvoran' }),
  })
  const response = await request.catch(() => {
    throw new LoadFailure(ErrorCodes.NETWORK_FAILURE, 'Network failure')
  })
  if (response.status !== 200) return
  const reply = await response.json().catch(() => undefined)
  if (typeof reply?.acmsession === 'string') runtime.ACM_SESSION_ID = reply.acmsession
}

export async function fetchManifest(path: string): Promise<DocumentItem> {
  const text = decodeBytes(await request(path))
  if (hasScript(text)) {
    throw new LoadFailure(ErrorCodes.BAD_DATA, 'Malicious document content detected Abort loading')
  }
  try {
    const root = JSON.parse(text)
    if (root && typeof root === 'object' && !Array.isArray(root)) return root
  } catch {}
  throw new LoadFailure(ErrorCodes.BAD_DATA, 'Manifest is not valid JSON')
}

async function request(path: string): Promise<Uint8Array> {
  try {
    return await fetchFromPage('bubbles', path, { trusted: [path, ...tokenServers()] })
  } catch (thrown) {
    const { httpStatus = 0, httpStatusText = '' } = thrown instanceof LoadFailure ? thrown.args : {}
    const message = `Error: ${httpStatus} (${httpStatusText})`
    throw new LoadFailure(getErrorCode(httpStatus), message, { httpStatus, httpStatusText })
  }
}

/** Whether "script" follows a "<" before the next ">". */
function hasScript(text: string): boolean {
  for (let open = text.indexOf('<'); open >= 0; ) {
    const close = text.indexOf('>', open)
    const end = close < 0 ? text.length : close
    if (text.slice(open, end).includes('script')) return true
    open = text.indexOf('<', end)
  }
  return false
}

/** Those of the item and all below it, each with the state of the whole translation. */
export function collectMessages(root: DocumentItem): TranslationMessage[] {
  const collected: TranslationMessage[] = []
  let hasFailed = false
  let isRunning = false
  const waiting = [root]
  for (let item = waiting.pop(); item; item = waiting.pop()) {
    const { messages = [], children = [], status } = item
    collected.push(...messages)
    hasFailed ||= messages.some(({ type }) => type === 'error')
    isRunning ||= status === 'inprogress'
    waiting.push(...children)
  }
  const $translation = isRunning ? 'processing' : hasFailed ? 'failed' : 'translated'
  for (const message of collected) message.$translation = $translation
  return collected
}

function decodeBytes(bytes: Uint8Array): string {
  return new TextDecoder().decode(bytes)
}
