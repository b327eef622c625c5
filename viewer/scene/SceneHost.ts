import type { EventDispatcher } from '../foundation/EventDispatcher'
import type { RenderModel } from './RenderModel'

/** What selection and visibility need of the viewer. */
export interface SceneHost {
  /** The public viewer, on which events are fired. */
  api: EventDispatcher
  /** `simpleHighlight` marks in place what lies below a selected object. */
  highlightObjectNode(model: RenderModel, dbId: number, value: boolean, simpleHighlight?: boolean): void
  highlightFragment(model: RenderModel, fragId: number, value: boolean, simpleHighlight?: boolean): void
  /** Other parts are shown than before. */
  visibilityChanged(): void
  redraw(): void
}
