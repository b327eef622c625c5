import type { UnifiedCamera } from '../navigation/UnifiedCamera'
import type { RenderModel } from '../scene/RenderModel'
import type { ViewportPoint } from '../shared/screenSpaces'
import type { HitRecord } from './Picking'
import type { CameraDescription } from './setViewFromCamera'

/** What buildings and drawings do differently on the screen. Each kind has one file beside this one. */
export interface ModelKind {
  /** A model has joined the scene. */
  enter(model: RenderModel): void
  /** The viewer's main model is of this kind from now on: it settles how the whole viewer draws and moves. */
  lead(model: RenderModel): void
  /** The main model is of another kind from now on, or there is none. */
  giveWay(): void
  /** Comes after the first view: the light that the model brings along. */
  light(model: RenderModel): void
  /** What a model shows first, when its file doesn't say. */
  firstView(model: RenderModel, camera: UnifiedCamera): CameraDescription
  /** All of its geometry is in. */
  complete(model: RenderModel): void
  /** A model has gone; `others` are those of the kind that are still there. */
  leave(model: RenderModel, others: readonly RenderModel[]): void
  /** What is thin, as a line, is hit from so many pixels beside it. */
  hitTest(point: ViewportPoint, ignoreTransparent?: boolean, pixels?: number): HitRecord | null
  /** The place under the point, for host pages. */
  worldPoint(point: ViewportPoint, ignoreTransparent?: boolean): HitRecord | null
  /** For tools that need the very part under the point, and may look a little around it. */
  snappingHitTest(point: ViewportPoint, ignoreTransparent?: boolean): HitRecord | null
  /** `simpleHighlight` marks in place what lies below a selected object. */
  highlight(model: RenderModel, dbId: number, value: boolean, simpleHighlight?: boolean): void
}
