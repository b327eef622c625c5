import { callPage } from '../foundation/callPage'
import type { LoadErrorCallback } from '../foundation/FileLoader'
import { withoutToken } from '../foundation/pageAddress'
import { runtime } from '../foundation/runtime'
import { stderr } from '../foundation/stderr'
import { tellConsole } from '../foundation/tellConsole'
import type { ErrorCode } from '../shared/errorCodes'
import { Document, type DocumentFailed, type DocumentItem, type DocumentLoaded } from './Document'
import type { LoadOptions } from './LoadOptions'
import type { AccessControlProperties } from './manifestRequest'

type Config = Record<string, unknown>
type Messages = ReturnType<Document['getMessages']>

/** What the application asks of a viewer. */
export interface ApplicationViewer {
  start(): 0 | ErrorCode
  setUp(config: Config): void
  tearDown(): void
  finish(): void
  load(
    path: string,
    sharedPropertyDbPath: string | undefined,
    onSuccess: () => void,
    onError: LoadErrorCallback,
    options: LoadOptions,
  ): boolean
  setViewFromArray(view: number[], name?: string): void
  setViewFromViewBox(box: number[], name?: string): void
  setViewFromFile(): void
  setModelUnits(unit: string): void
}

export type ApplicationViewerClass = new (container: HTMLElement, config: Config) => ApplicationViewer

export type ItemSelected = (viewer: ApplicationViewer, item: DocumentItem, messages: Messages) => void
export type ItemFailed = (
  code: ErrorCode,
  message: string,
  httpStatus?: number,
  httpStatusText?: string,
  messages?: Messages,
) => void

export interface ItemSelectedObserver {
  onItemSelected?(
    viewer: ApplicationViewer | undefined,
    item: DocumentItem,
    geometry: DocumentItem | undefined,
  ): void
}

interface Selection {
  item: DocumentItem
  /** What the file's coordinates are measured in, where the manifest says so. */
  unit?: string
  messages: Messages
  onSuccess?: ItemSelected
  onError?: ItemFailed
}

/** What the current viewer shows. It goes with that viewer. */
interface Shown {
  path: string
  loaded: boolean
  /** Those that wait for this file, oldest first. */
  waiting: Selection[]
}

/** Shows items of a translated design in an element of the page, with the viewers that the page registers. */
export class ViewingApplication {
  static readonly k3D = '3D'
  static readonly k2D = '2D'

  readonly container: HTMLElement | null
  readonly myRegisteredViewers: Record<string, { class: ApplicationViewerClass; config: Config }> =
    Object.create(null)
  myDocument: Document | undefined
  myCurrentViewer: ApplicationViewer | undefined
  selectedItem: DocumentItem | undefined
  itemSelectedObservers: ItemSelectedObserver[] | undefined
  private shown: Shown | undefined
  /** A page may choose another item in a callback of this one. */
  private latestSelection: Selection | undefined
  private documentsAsked = 0

  constructor(
    readonly appContainerId: string,
    readonly options?: { disableBrowserContextMenu?: boolean } | null,
  ) {
    this.container = document.getElementById(appContainerId)
  }

  /** As for `EventDispatcher`. */
  get [Symbol.toStringTag](): string {
    return 'ViewingApplication'
  }

  /** The file in the current viewer, also while it is loading. */
  get urn(): string | undefined {
    return this.shown?.path
  }

  finish(): void {
    this.setCurrentViewer()
  }

  // --- Viewers --------------------------------------------------------------------------------------------------

  registerViewer(viewableType: string, viewerClass: ApplicationViewerClass, config?: Config | null): void {
    const options = this.options ?? {}
    const field = 'disableBrowserContextMenu'
    const inherited = Object.hasOwn(options, field) ? { [field]: options[field] } : {}
    this.myRegisteredViewers[viewableType] = { class: viewerClass, config: { ...inherited, ...config } }
  }

  getViewerClass(viewableType: string): ApplicationViewerClass | undefined {
    return this.myRegisteredViewers[viewableType]?.class
  }

  /** A page may answer an element inside it. */
  getViewerContainer(): HTMLElement {
    return document.getElementById(this.appContainerId) as HTMLElement
  }

  /** An empty viewer: the current one where it is of the right class, else a new one in its place. */
  getViewer(
    viewableType: string,
    config?: Config | null,
    onError?: (code: ErrorCode, message: string) => void,
  ): ApplicationViewer | undefined {
    const registered = this.myRegisteredViewers[viewableType]
    if (!registered) return undefined
    const merged = mergeConfigs(registered.config, config ?? {})
    const current = this.myCurrentViewer
    if (current?.constructor === registered.class) {
      this.shown = undefined
      current.tearDown()
      current.setUp(merged)
      return current
    }
    this.setCurrentViewer()
    const container = this.getViewerContainer()
    container.replaceChildren()
    const viewer = new registered.class(container, merged)
    const failure = viewer.start()
    if (failure) {
      onError?.(failure, 'Viewer failed to initialize')
      return undefined
    }
    this.setCurrentViewer(viewer)
    return viewer
  }

  setCurrentViewer(viewer?: ApplicationViewer): void {
    this.shown = undefined
    this.myCurrentViewer?.finish()
    this.myCurrentViewer = viewer
  }

  getCurrentViewer(): ApplicationViewer | undefined {
    return this.myCurrentViewer
  }

  // --- The manifest -----------------------------------------------------------------------------------------------

  /** Of several that are under way only the latest counts; the callbacks of the others never run. */
  loadDocument(
    documentId: string,
    onLoaded?: DocumentLoaded,
    onFailed?: DocumentFailed,
    accessControl?: AccessControlProperties,
  ): void {
    runtime.logger?.log({ category: 'load_document', urn: withoutToken(documentId.replace(/^urn:/, '')) })
    const turn = ++this.documentsAsked
    Document.load(
      documentId,
      (document, messages) => {
        if (turn !== this.documentsAsked) return
        this.myDocument = document
        this.onDocumentLoaded(document, messages)
        onLoaded?.(document, messages)
      },
      (code, message, httpStatus, statusText, messages = []) => {
        if (turn !== this.documentsAsked) return
        this.onDocumentFailedToLoad(code, message, messages)
        const tell = onFailed ?? tellConsole(documentId)
        tell(code, message, httpStatus, statusText, messages)
      },
      accessControl,
    )
  }

  /** For the page to replace, as the next one. */
  onDocumentLoaded(document: Document, messages: Messages): void {
    console.log(document, messages)
  }

  onDocumentFailedToLoad(code: ErrorCode, message: string, messages: Messages): void {
    console.log(code, message, messages)
  }

  getDefaultGeometry(geometries: DocumentItem[]): DocumentItem | undefined {
    return geometries.find(({ useAsDefault }) => String(useAsDefault) === 'true') ?? geometries[0]
  }

  // --- Items ------------------------------------------------------------------------------------------------------

  selectItemById(guid: string, onSuccess?: ItemSelected, onError?: ItemFailed): boolean {
    const item = this.myDocument?.getItemById(guid)
    return item ? this.selectItem(item, onSuccess, onError) : false
  }

  /** Answers whether the item's file is there or on its way. */
  selectItem(item: DocumentItem, onSuccess?: ItemSelected, onError?: ItemFailed): boolean {
    const path = this.myDocument?.getViewablePath(item)
    if (!this.myDocument || !path) {
      console.warn(`There is no file for the item "${item.name ?? item.guid}".`)
      return false
    }
    const { type, role } = item
    const viewerType = viewerTypeOf(item)
    runtime.logger?.log({ category: 'load_viewable', role, type, urn: withoutToken(afterUrn(path)) })
    if (!viewerType) return false

    const geometry = type === 'view' ? this.myDocument.getViewGeometry(item) : item
    const messages = this.myDocument.getMessages(item, true)
    const selection: Selection = { item, unit: unitOf(item), messages, onSuccess, onError }
    this.latestSelection = selection
    const { shown } = this
    if (shown?.path !== path) {
      if (!this.load(path, viewerType, selection, geometry)) return false
    } else if (shown.loaded) {
      this.applyView(selection)
      this.tellSuccess(selection)
    } else shown.waiting.push(selection)

    if (this.latestSelection === selection) {
      this.selectedItem = item
      this.onItemSelected(item, geometry)
    }
    return true
  }

  getSelectedItem(): DocumentItem | undefined {
    return this.selectedItem
  }

  onItemSelected(item: DocumentItem, geometry: DocumentItem | undefined): void {
    const page = `http://${location.host}${location.pathname}`
    const design = this.myDocument?.getRootItem().guid
    stderr(`Selected URL: ${page}?document=urn:${design}&item=${encodeURIComponent(item.guid ?? '')}`)
    for (const observer of this.itemSelectedObservers ?? []) {
      observer.onItemSelected?.(this.myCurrentViewer, item, geometry)
    }
  }

  addItemSelectedObserver(observer: ItemSelectedObserver): void {
    this.itemSelectedObservers ??= []
    this.itemSelectedObservers.push(observer)
  }

  private load(
    path: string,
    viewerType: string,
    selection: Selection,
    geometry: DocumentItem | undefined,
  ): boolean {
    const manifest = this.myDocument as Document
    const { item, onError } = selection
    this.shown = undefined
    const config: Config = { defaultModelStructureTitle: geometry?.name, viewableName: geometry?.name }
    if (Object.hasOwn(item, 'extensions')) config.extensions = asList(item.extensions)
    const viewer = this.getViewer(viewerType, config, onError)
    if (!viewer) return false

    // The viewer may call back before `load` returns, and a viewer of the page's own long after another file was chosen.
    const shown: Shown = { path, loaded: false, waiting: [selection] }
    this.shown = shown
    const loaded = () => {
      if (this.shown !== shown || shown.loaded) return
      const waiting = shown.waiting.splice(0)
      this.applyView(waiting.at(-1) as Selection)
      shown.loaded = true
      for (const each of waiting) if (this.shown === shown) this.tellSuccess(each)
    }
    const failed: LoadErrorCallback = (code, message, httpStatus, statusText) => {
      if (this.shown !== shown) return
      // After the success the model stays, with holes.
      if (!shown.loaded) this.shown = undefined
      for (const { onError, messages } of shown.loaded ? [selection] : shown.waiting) {
        const tell = onError ?? tellConsole(path)
        callPage(() => tell(code, message, httpStatus, statusText, messages))
      }
    }
    // The manifest's addresses are not the page's own: only the manifest's server is trusted.
    const options = { trustedUrl: manifest.getPath() }
    if (viewer.load(path, propertyDbOf(manifest), loaded, failed, options)) return true
    if (this.shown === shown) this.shown = undefined
    return false
  }

  private applyView({ item, unit }: Selection): void {
    const viewer = this.myCurrentViewer
    const { camera, viewbox, name } = item.type === 'view' ? item : {}
    if (camera) viewer?.setViewFromArray(camera, name)
    else if (viewbox) viewer?.setViewFromViewBox(viewbox, name)
    // A new file comes with its own view.
    else if (this.shown?.loaded) viewer?.setViewFromFile()
    if (unit) viewer?.setModelUnits(unit)
  }

  private tellSuccess({ item, messages, onSuccess }: Selection): void {
    const viewer = this.myCurrentViewer
    if (viewer) callPage(() => onSuccess?.(viewer, item, messages))
  }
}

/** None for what is neither a file of a known kind nor a view of one. A sheet without a drawing is a picture in tiles. */
function viewerTypeOf({ type, role, children = [] }: DocumentItem): string | undefined {
  if (!['geometry', 'view'].includes(type ?? '') || !['3d', '2d'].includes(role ?? '')) return undefined
  const isTiled =
    type === 'geometry' && role === '2d' && !children.some(({ mime }) => mime === 'application/kelvoran-q2d')
  return isTiled ? ViewingApplication.k2D : ViewingApplication.k3D
}

function unitOf({ type, role, properties = {} }: DocumentItem): string | undefined {
  if (type !== 'geometry' || role !== '3d') return undefined
  const record = Object.values(properties).find((properties) => properties?._UnitLinear)
  return record && String(record._UnitLinear)
}

/** Workers know names of the viewing service, but no paths beside a manifest. */
function propertyDbOf(manifest: Document): string | undefined {
  const path = manifest.getPropertyDbPath()
  return path?.startsWith('urn:') && !runtime.offline ? path : path && manifest.getFullPath(path)
}

function afterUrn(path: string): string {
  const start = path.indexOf('urn:')
  return start < 0 ? path : path.slice(start + 'urn:'.length)
}

/** Lists grow, all else is replaced. */
function mergeConfigs(base: Config, added: Config): Config {
  const merged = { ...base }
  for (const [field, value] of Object.entries(added)) {
    const isList = Array.isArray(value) || Array.isArray(merged[field])
    merged[field] = isList ? [...asList(merged[field]), ...asList(value)] : value
  }
  return merged
}

function asList(value: unknown): unknown[] {
  if (Array.isArray(value)) return value
  return value ? [value] : []
}
