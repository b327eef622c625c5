import { mayCarryCredentials } from '../shared/mayCarryCredentials'
import type { AssetRequestMessage, FetchSettings } from '../shared/protocol'
import { type ViewingApi, type ViewingOptions, ViewingService } from '../shared/ViewingService'
import { isDeveloperEnvironment } from './environments'
import { headersFor, switchToHeaderMode, tokenServers, tokenToOffer } from './requestHeaders'
import { runtime } from './runtime'

/**
 * Settings for a worker that fetches a file, and what lies beside it. A file that another file names may lie
 * on a foreign server: `modelUrl`, the address that the host page gave, tells who gets headers and cookies.
 */
export function fetchSettings(url: string, modelUrl = url): FetchSettings {
  const { VIEWING_URL, VLT_URL, auth } = runtime
  const isOwn = url.startsWith('urn:') || mayCarryCredentials(url, [modelUrl, VIEWING_URL, VLT_URL])
  return {
    url,
    headers: isOwn ? headersFor(url) : {},
    token: isOwn ? tokenToOffer() : null,
    auth: isOwn && auth === true,
    viewing_url: VIEWING_URL,
    vlt_url: VLT_URL,
    queryParams: auth ? `domain=${encodeURIComponent(location.origin)}` : '',
  }
}

/** Fetches for the page itself: documents, thumbnails, textures. The options may trust more servers. */
export function fetchFromPage(
  api: ViewingApi,
  path: string,
  options: ViewingOptions = {},
): Promise<Uint8Array<ArrayBuffer>> {
  const { VIEWING_URL, VLT_URL, auth } = runtime
  return ViewingService.get(VIEWING_URL, api, path, {
    headers: headersFor(path),
    token: tokenToOffer(),
    withCredentials: auth === true,
    trusted: tokenServers(),
    vlt_url: VLT_URL,
    isDeveloperApi: isDeveloperEnvironment(),
    onAsset: recordAsset,
    ...options,
  })
}

/** Notes a fetched file for the native host, until the list has been handed over. */
export function recordAsset(asset: AssetRequestMessage['assetRequest']): void {
  const [url, headers] = asset
  if (headers.Authorization) switchToHeaderMode(url)
  runtime.assets?.push(asset)
}
