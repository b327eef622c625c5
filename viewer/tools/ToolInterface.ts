import type { TOOL_CHANGE_EVENT } from '../shared/eventNames'
import type { GestureEvent } from './gestures'
import type { ToolViewer } from './host'
import type { ToolController } from './ToolController'
import type { ViewingUtilities } from './ViewingUtilities'

declare module '../foundation/EventDispatcher' {
  interface ViewerEvents {
    [TOOL_CHANGE_EVENT]: { toolName: string; tool: Tool; active: boolean }
  }
}

/** Where a pointer is on the canvas: in pixels from the top left, and from -1 to 1 with y up. */
export interface CanvasPosition {
  canvasX: number
  canvasY: number
  normalizedX: number
  normalizedY: number
}

export type ToolMouseEvent = MouseEvent & CanvasPosition
export type ToolGestureEvent = GestureEvent & CanvasPosition

/**
 * What a tool may offer. An input operation answers true when nobody below on the stack may see the input. Buttons
 * (0 left, 1 middle, 2 right) and key codes come as arguments; those of the event may differ.
 */
export interface Tool {
  getNames(): string[]
  /** The first of them. */
  getName(): string
  activate(name: string, viewer?: ToolViewer): void
  deactivate(name: string): void

  /** Set by the controller while the tool is registered. */
  utilities?: ViewingUtilities | null
  controller?: ToolController | null
  /** The name of the latest activation. */
  activeName?: string

  register?(): void
  deregister?(): void
  /** Once a frame, with its time in milliseconds. True when the picture changed. */
  update?(time: number): boolean
  /** A CSS cursor for the canvas. */
  getCursor?(): string | null | undefined
  handleResize?(): void

  handleSingleClick?(event: ToolMouseEvent, button: number): boolean
  handleDoubleClick?(event: ToolMouseEvent, button: number): boolean
  /** One or two fingers, as `pointers` tells. */
  handleSingleTap?(event: ToolGestureEvent): boolean
  handleDoubleTap?(event: ToolGestureEvent): boolean
  /** "press", and "pressup" when the finger has lifted. */
  handlePressHold?(event: ToolGestureEvent): boolean
  handleGesture?(event: ToolGestureEvent): boolean
  handleKeyDown?(event: KeyboardEvent, keyCode: number): boolean
  handleKeyUp?(event: KeyboardEvent, keyCode: number): boolean
  /** 3 for one notch away from the user. */
  handleWheelInput?(delta: number, event?: WheelEvent): boolean
  handleButtonDown?(event: ToolMouseEvent, button: number): boolean
  handleButtonUp?(event: ToolMouseEvent, button: number): boolean
  handleMouseMove?(event: ToolMouseEvent): boolean
  handleBlur?(event: Event): boolean
}

export type InputOperation = Extract<
  keyof Tool,
  | `handle${'SingleClick' | 'DoubleClick' | 'SingleTap' | 'DoubleTap' | 'PressHold' | 'Gesture'}`
  | `handle${'KeyDown' | 'KeyUp' | 'WheelInput' | 'ButtonDown' | 'ButtonUp' | 'MouseMove' | 'Blur'}`
>

/** A tool that does nothing yet: derived ones override what they handle. */
export class ToolInterface implements Tool {
  names = ['unnamed']
  utilities: ViewingUtilities | null = null
  controller: ToolController | null = null
  activeName = ''

  getNames(): string[] {
    return this.names
  }

  getName(): string {
    return this.names[0] ?? ''
  }

  register(): void {}
  deregister(): void {}
  activate(_name: string, _viewer?: ToolViewer): void {}
  deactivate(_name: string): void {}
  handleResize(): void {}

  update(_time: number): boolean {
    return false
  }
  handleSingleClick(_event: ToolMouseEvent, _button: number): boolean {
    return false
  }
  handleDoubleClick(_event: ToolMouseEvent, _button: number): boolean {
    return false
  }
  handleSingleTap(_event: ToolGestureEvent): boolean {
    return false
  }
  handleDoubleTap(_event: ToolGestureEvent): boolean {
    return false
  }
  handleGesture(_event: ToolGestureEvent): boolean {
    return false
  }
  handleKeyDown(_event: KeyboardEvent, _keyCode: number): boolean {
    return false
  }
  handleKeyUp(_event: KeyboardEvent, _keyCode: number): boolean {
    return false
  }
  handleWheelInput(_delta: number, _event?: WheelEvent): boolean {
    return false
  }
  handleButtonDown(_event: ToolMouseEvent, _button: number): boolean {
    return false
  }
  handleButtonUp(_event: ToolMouseEvent, _button: number): boolean {
    return false
  }
  handleMouseMove(_event: ToolMouseEvent): boolean {
    return false
  }
  handleBlur(_event: Event): boolean {
    return false
  }
}
