import type { EventDispatcher } from '../foundation/EventDispatcher'
import type { LogEntry } from '../foundation/Logger'
import type { Box3, Camera, Material, Object3D, Vector3 } from '../foundation/three'
import type { Navigation } from '../navigation/Navigation'
import type { MultiModelSelector } from '../scene/MultiModelSelector'
import type { RenderModel } from '../scene/RenderModel'
import type { ViewportPoint } from '../shared/screenSpaces'
import type { GestureEvent } from './gestures'

/** What lies under a point of the picture. The cap of a cut has a point, but no object and no model. */
export interface Hit {
  dbId?: number
  model?: RenderModel
  intersectPoint?: Vector3
}

/** What the tools need of the engine that draws. */
export interface ToolEngine {
  /** The public viewer that owns the engine. */
  api: ToolViewer
  selector: Pick<MultiModelSelector, 'setSelection' | 'toggleSelection'> | null
  log(entry: LogEntry): void
  redrawOverlays(): void
  /** The bounds of the selection, or of all that is visible. */
  getFitBounds(ignoreSelection: boolean): Box3
  /** A line is hit from so many pixels beside it. */
  hitTestViewport(point: ViewportPoint, ignoreTransparent: boolean, pixels?: number): Hit | null
  /** The point of the ground under a canvas pixel. */
  intersectGround(canvasX: number, canvasY: number): Vector3 | null
  /** Highlights what lies under a canvas pixel. */
  rolloverObject(canvasX: number, canvasY: number): void
  /** Highlights an object with all below it, or with -1 nothing. */
  rolloverObjectNode(dbId: number): void
  /** A scene over the model, seen through the viewer's camera or through one of its own. */
  createOverlayScene(name: string, materialPre?: undefined, materialPost?: undefined, camera?: Camera): void
  removeOverlayScene(name: string): void
  addOverlay(name: string, object: Object3D): void
  removeOverlay(name: string, object: Object3D): void
  /** A see-through Phong material that the engine's own renderer can draw. */
  createPivotMaterial(color: number, opacity: number): Material
}

/** What the tools need of the public viewer. */
export interface ToolViewer
  extends Pick<EventDispatcher, 'addEventListener' | 'removeEventListener' | 'fireEvent'> {
  navigation: Navigation
  /** Its rectangle on the page is what all pointer positions are measured against. */
  canvas: HTMLElement
  /** Holds the canvas and hears the pointers. */
  canvasWrap: HTMLElement
  container: HTMLElement
  /** Name of the tool that moves the camera now. */
  getActiveNavigationTool(): string
  /** Without a name the default tool. False when it can't change now. */
  setActiveNavigationTool(toolName?: string): boolean
  isolate(dbId: number, model?: RenderModel): void
  showAll(): void
  hide(dbId: number, model?: RenderModel): void
  show(dbId: number, model?: RenderModel): void
  toggleVisibility(dbId: number, model?: RenderModel): void
  /** Tells the host page, and opens the context menu: true when there is one. */
  triggerContextMenu(event: GestureEvent): boolean
  triggerSelectionChanged(dbIds: number[] | null): void
  triggerSingleTapCallback(event: GestureEvent): void
  triggerDoubleTapCallback(event: GestureEvent): void
}
