import { fetchFromPage } from '../foundation/pageRequests'
import { runtime } from '../foundation/runtime'
import { decodeText } from '../shared/decodeText'
import { type ErrorCode, ErrorCodes } from '../shared/errorCodes'
import { LoadFailure } from '../shared/LoadFailure'
import {
  type AccessControlProperties,
  collectMessages,
  fetchManifest,
  manifestPath,
  openSession,
} from './manifestRequest'

/** What a translator has to say of an item. */
export interface TranslationMessage {
  /** "error" marks a failed translation. */
  type?: string
  $translation?: 'translated' | 'failed' | 'processing'
  [field: string]: unknown
}

/** A node of the manifest: a folder, a geometry, a view or a file. */
export interface DocumentItem {
  guid?: string
  type?: string
  role?: string
  mime?: string
  urn?: string
  name?: string
  status?: string
  children?: DocumentItem[]
  messages?: TranslationMessage[]
  properties?: Record<string, unknown>[] | Record<string, Record<string, unknown>>
  /** Eye, target and up vector, aspect, vertical angle in radians, height of an orthographic view, 0 for perspective. */
  camera?: number[]
  /** Lowest x and y, then highest, in units of the drawing. */
  viewbox?: number[]
  useAsDefault?: boolean | string
  extensions?: string | string[]
  /** Added when the manifest is there. It makes items circular. */
  parent?: DocumentItem
  [field: string]: unknown
}

export type DocumentLoaded = (document: Document, messages: TranslationMessage[]) => void
export type DocumentFailed = (
  code: ErrorCode,
  message: string,
  httpStatus?: number,
  statusText?: string,
  messages?: TranslationMessage[],
) => void

const PACKAGE = 'application/kelvoran-vkt'
const DRAWING = 'application/kelvoran-q2d'
const PROPERTIES = 'application/kelvoran-db'
const MANIFEST_FILE = '/bubble.json'
const LOCAL_FILE = '$file$'

/** The manifest of a translated design: which models, sheets and views there are, and where their files lie. */
export class Document {
  readonly myViewGeometry: Record<string, DocumentItem> = Object.create(null)
  readonly myNumViews: Record<string, number> = Object.create(null)
  /** The folder of the property database that all models share. */
  myPropertyDb: string | undefined

  constructor(
    readonly myData: DocumentItem,
    readonly myPath: string,
  ) {
    for (const item of itemsBelow(myData, true)) {
      // A manifest may have gaps. What is no list throws.
      if (item.children !== undefined) item.children = (item.children ?? []).filter(Boolean)
      for (const child of item.children ?? []) child.parent = item
    }
    this.index(myData)
  }

  /** One of the callbacks follows, never at once. */
  static load(
    documentId: string,
    onSuccess?: DocumentLoaded,
    onError?: DocumentFailed,
    accessControl?: AccessControlProperties,
  ): void {
    if (typeof onSuccess !== 'function') {
      console.warn('Document.load called with deprecated (auth) parameter')
      // Then the callbacks stand one place further on.
      const [loaded, failed] = [onError, accessControl].map((given) =>
        typeof given === 'function' ? given : () => {},
      )
      Document.load(documentId, loaded as unknown as DocumentLoaded, failed as DocumentFailed)
      return
    }
    const path = manifestPath(documentId)
    const read = async () => {
      if (accessControl) await openSession(accessControl)
      const root = await fetchManifest(path)
      try {
        return { document: new Document(root, path), messages: collectMessages(root) }
      } catch {
        throw new LoadFailure(ErrorCodes.BAD_DATA, 'Manifest is damaged')
      }
    }
    read().then(
      ({ document, messages }) => {
        if (document.hasViewables()) onSuccess(document, messages)
        else {
          const code = ErrorCodes.BAD_DATA_NO_VIEWABLE_CONTENT
          onError?.(code, 'No viewable content', undefined, undefined, messages)
        }
      },
      (thrown) => {
        const { code, message, args } =
          thrown instanceof LoadFailure ? thrown : new LoadFailure(ErrorCodes.UNKNOWN_FAILURE, String(thrown))
        onError?.(code, message, args.httpStatus, args.httpStatusText, [])
      },
    )
  }

  static requestThumbnailWithSecurity(
    url: string,
    onComplete: (error: 'error' | null, picture: Blob | null) => void,
  ): void {
    fetchFromPage('thumbnails', url, { withCredentials: false, onAsset: undefined }).then(
      (bytes) => onComplete(null, new Blob([bytes])),
      () => onComplete('error', null),
    )
  }

  static getSubItemsWithProperties(
    item: DocumentItem | undefined,
    properties: Record<string, unknown>,
    recursive = false,
  ): DocumentItem[] {
    const candidates = recursive ? itemsBelow(item) : (item?.children ?? [])
    return [...candidates].filter((child) =>
      Object.entries(properties).every(
        ([field, value]) => Object.hasOwn(child, field) && child[field] === value,
      ),
    )
  }

  getRootItem(): DocumentItem {
    return this.myData
  }

  getPath(): string {
    return this.myPath
  }

  getPropertyDbPath(): string | undefined {
    return this.myPropertyDb
  }

  getFullPath(urn: string): string {
    if (!urn) return urn
    if (runtime.offline) {
      return decodeText(runtime.offlineResourcePrefix ?? '') + urn.slice(Math.max(urn.indexOf('/'), 0))
    }
    if (urn.startsWith('urn')) return `${runtime.VIEWING_URL}/items/${urn}`
    const folderEnd = this.myPath.indexOf(MANIFEST_FILE)
    if (!urn.startsWith(LOCAL_FILE) || folderEnd < 0) return urn
    return this.myPath.slice(0, folderEnd) + urn.slice(LOCAL_FILE.length)
  }

  /** The file that shows a geometry or a view; empty where there is none. */
  getViewablePath(item: DocumentItem): string {
    const geometry = item.type === 'view' ? this.getViewGeometry(item) : item
    if (geometry?.type !== 'geometry') return ''
    const children = geometry.children ?? []
    const withMime = (mime: string) => children.find((child) => child.mime === mime)
    let file: DocumentItem | undefined
    if (geometry.role === '3d') file = withMime(PACKAGE)
    else if (geometry.role === '2d') {
      file = withMime(DRAWING) ?? Document.getSubItemsWithProperties(geometry, { role: 'tileRoot' }, true)[0]
    }
    return this.getFullPath(file?.urn ?? '')
  }

  getThumbnailPath(item: DocumentItem, width?: number, height?: number): string {
    const session = runtime.ACM_SESSION_ID ? `&acmsession=${runtime.ACM_SESSION_ID}` : ''
    const size = `&width=${width || 200}&height=${height || 200}`
    const guid = encodeURIComponent(item.guid ?? '')
    return `${runtime.VIEWING_URL}/thumbnails/${this.myData.urn}?guid=${guid}${size}${session}`
  }

  getItemById(guid: string): DocumentItem | undefined {
    return findById(this.myData, guid)
  }

  getViewGeometry({ guid = '' }: DocumentItem): DocumentItem | undefined {
    return this.myViewGeometry[guid]
  }

  getNumViews({ guid = '' }: DocumentItem): number {
    return this.myNumViews[guid] ?? 0
  }

  getParentId(guid: string): string | undefined {
    return this.getItemById(guid)?.parent?.guid
  }

  /** Those of the item and of all above it. `excludeGlobal` leaves out those of the whole design. */
  getMessages(item: DocumentItem | undefined, excludeGlobal = false): TranslationMessage[] {
    const found: TranslationMessage[] = []
    for (let at = item; at && !(excludeGlobal && at === this.myData); at = at.parent) {
      found.push(...(at.messages ?? []))
    }
    return found
  }

  private hasViewables(): boolean {
    const [folder] = Document.getSubItemsWithProperties(
      this.myData,
      { type: 'folder', role: 'viewable' },
      true,
    )
    return Document.getSubItemsWithProperties(folder, { type: 'geometry' }, true).length > 0
  }

  /** Nothing below a geometry is looked at. */
  private index(item: DocumentItem): void {
    const { type, guid = '', mime, urn, children = [] } = item
    if (type === 'geometry' && children.length > 0) {
      const views = children.filter((child) => child.type === 'view')
      for (const view of views) this.myViewGeometry[view.guid ?? ''] = item
      this.myNumViews[guid] = views.length
    } else if (mime === PROPERTIES && urn) {
      const separator = urn.startsWith('urn:kelv.objects:os.object') ? '%2F' : '/'
      this.myPropertyDb = urn.slice(0, urn.lastIndexOf(separator) + separator.length)
    } else for (const child of children) this.index(child)
  }
}

/** All below an item, each before what is below it. */
function* itemsBelow(item: DocumentItem | undefined, withItem = false): Generator<DocumentItem> {
  if (item && withItem) yield item
  for (const child of item?.children ?? []) yield* itemsBelow(child, true)
}

/** Translators hang records under other fields as well. */
function findById(record: object, guid: string): DocumentItem | undefined {
  if ('guid' in record && record.guid === guid) return record as DocumentItem
  for (const [field, value] of Object.entries(record)) {
    if (field === 'parent' || typeof value !== 'object' || value === null) continue
    const found = findById(value, guid)
    if (found) return found
  }
  return undefined
}
