import { deployment } from '../foundation/deployment'
import { tokenToOffer } from '../foundation/requestHeaders'
import { runtime } from '../foundation/runtime'
import type { PackageData } from '../scene/PackageData'
import { decodeText } from '../shared/decodeText'
import { mayCarryCredentials } from '../shared/mayCarryCredentials'
import { ViewingService } from '../shared/ViewingService'

/** How one picture is fetched. */
export interface TextureRequest {
  url: string
  /** The server may get token, cookies and session id. */
  isTrusted: boolean
}

/** Pictures that all packages share lie in the folder of their library. */
const LIBRARY_IMAGE = /^[123]\/Mats/

/** Where a material's picture lies: in a shared library, where the manifest says, or beside the package. */
export function texturePath(uri: string, nuvexType: string | undefined, data: PackageData): string {
  if (nuvexType && LIBRARY_IMAGE.test(uri)) {
    const root = nuvexType.startsWith('Ombrel') ? runtime.OMBREL_ROOT : runtime.NUVEX_ROOT
    if (root) return root + uri
  }
  const asset = data.manifest.assets.find(({ id }) => id === uri)
  return data.basePath + (asset?.URI ?? uri)
}

/** The server of `trustedUrl` is trusted beside the page's own and our services. */
export function textureRequest(path: string, trustedUrl: string): TextureRequest {
  const address = withoutNames(path)
  const hasLogin = runtime.auth === true || tokenToOffer() !== null
  const isTrusted = hasLogin && mayCarryCredentials(address, trustedServers(trustedUrl))
  if (address === path) return { url: path, isTrusted }
  const session = isTrusted && runtime.ACM_SESSION_ID ? `&acmsession=${runtime.ACM_SESSION_ID}` : ''
  return { url: `${address}?domain=${encodeURIComponent(location.origin)}${session}`, isTrusted }
}

export function trustedServers(trustedUrl: string): string[] {
  const { viewingApi, developerApi } = deployment
  const { VIEWING_URL, VLT_URL } = runtime
  return [trustedUrl, VIEWING_URL, VLT_URL, ...Object.values(viewingApi), ...Object.values(developerApi)]
}

/** The address of a resource that is named by a "urn:". */
function withoutNames(path: string): string {
  const stored = ViewingService.getDirectVLTUrl({ vlt_url: runtime.VLT_URL }, decodeText(path))
  if (stored) return stored
  const at = path.indexOf('urn:')
  if (at < 0) return path
  const service = at > 0 ? path.slice(0, at) : `${runtime.VIEWING_URL}/items/`
  return service + encodeURIComponent(path.slice(at))
}
