import type { GestureEvent } from '../tools/gestures'
import type { ErrorView } from './plainErrorView'
import type { Viewer3D } from './Viewer3D'

export interface ContextMenu {
  show(event: GestureEvent | MouseEvent): void
  /** Answers whether it was open. */
  hide(): boolean
}

export interface MenuItem {
  /** A locale key. */
  title: string
  /** An action, or the items of a sub-menu. */
  target: (() => void) | MenuItem[]
}

/** What a menu about objects depends on, whichever models they belong to. Callbacks of the viewer may change it. */
export interface MenuStatus {
  numSelected: number
  hasSelected: boolean
  /** Among the selected objects. */
  hasVisible: boolean
  hasHidden: boolean
}

export interface LiveReviewClient {
  joinLiveReviewSession(sessionId: string): void
  leaveLiveReviewSession(): void
  destroy(): void
}

/** What the viewer's user interface and live review put here, when a page has them. A model shows without. */
export const upperFloors: {
  createContextMenu?(viewer: Viewer3D): ContextMenu
  createLiveReviewClient?(viewer: Viewer3D): LiveReviewClient
  /** The user as live review shows them, named at the `Initializer`. */
  setUserName?(name: string): void
  /** A better way to show errors than a plain box. */
  errorView?: ErrorView
} = {}
