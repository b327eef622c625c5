import type { AssetRequestMessage } from '../shared/protocol'
import type { Logger } from './Logger'

/** GPU memory that geometry may take, in bytes. */
export const GPU_MEMORY_LIMIT = 256 * 1024 * 1024
/** Up to this many meshes stay on the GPU whatever they are worth. */
export const GPU_OBJECT_LIMIT = 10000

/** Calls back with a token and the seconds until it expires; an older form answers the token at once. */
export type TokenProvider = (done: (token: string, expireSeconds: number) => void) => unknown

export interface TokenState {
  accessToken: string | null
  getAccessToken: TokenProvider | null
  /** Milliseconds until the host is asked for the next token. */
  tokenRefreshInterval: number | null
}

/** The one record of run-time state. The `Initializer` fills it; a host page may read and set it. */
export interface Runtime {
  /** Null before start-up, then whether requests go with credentials. */
  auth: boolean | null
  /** Base addresses of the chosen environment; empty where it has no such service. */
  VIEWING_URL: string
  ACM_SESSION_URL: string
  VLT_URL: string
  /** Texture folders of the two shared material libraries, with a last "/". */
  NUVEX_ROOT: string | null
  OMBREL_ROOT: string | null
  /** Folder of the language's own resources, from the resource root. */
  LOCALIZATION_REL_PATH: string
  JOV_VIEWER_VERSION: string
  JOV_VIEWER_PATCH: string
  JOV_BUILD_TYPE: string
  JOV_RESOURCE_VERSION: string | null
  /** What stands before the addresses of the viewer's own files. */
  JOV_RESOURCE_ROOT: string
  /** How the access token travels: false in a header, true in a cookie, absent while that is unknown. */
  JOV_THIRD_PARTY_COOKIE: boolean | undefined

  /** Sent with every request to the viewing service. */
  HTTP_REQUEST_HEADERS: Record<string, string>
  ACM_SESSION_ID: string | undefined

  /** Name of the environment. */
  env: string | null
  /** Null until the start-up has made it. */
  logger: Logger | null
  /** Set by host pages only. */
  docItemId: string | null
  token: TokenState
  /** Every file fetched, for a native host; null once it was handed over. */
  assets: AssetRequestMessage['assetRequest'][] | null
  offline: boolean
  /** Percent-encoded. */
  offlineResourcePrefix: string | null
  WEBGL_HELP_LINK: string | null | undefined
  comment2Token: string | undefined
}

export const runtime: Runtime = {
  auth: null,
  VIEWING_URL: '',
  ACM_SESSION_URL: '',
  VLT_URL: '',
  NUVEX_ROOT: null,
  OMBREL_ROOT: null,
  LOCALIZATION_REL_PATH: '',
  JOV_VIEWER_VERSION: '2.5',
  JOV_VIEWER_PATCH: '35',
  JOV_BUILD_TYPE: 'Production',
  JOV_RESOURCE_VERSION: null,
  JOV_RESOURCE_ROOT: '',
  JOV_THIRD_PARTY_COOKIE: undefined,

  HTTP_REQUEST_HEADERS: {},
  ACM_SESSION_ID: undefined,

  env: null,
  logger: null,
  docItemId: null,
  token: { accessToken: null, getAccessToken: null, tokenRefreshInterval: null },
  assets: [],
  offline: false,
  offlineResourcePrefix: null,
  WEBGL_HELP_LINK: null,
  comment2Token: undefined,
}
