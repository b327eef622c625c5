import { isTouchDevice } from '../shared/device'
import { type GestureEvent, type TouchWatch, watchTouches } from './gestures'
import type { ToolViewer } from './host'
import { locate } from './locate'
import { type ToolGestureEvent, ToolInterface } from './ToolInterface'

export const GESTURES = 'gestures'

/** Brings touches to the tools. It stands on the stack like a tool, but takes no input itself. */
export class GestureHandler extends ToolInterface {
  override names = [GESTURES]
  private readonly listening = new AbortController()
  private readonly touches: TouchWatch | null = null
  private active = false
  /** Whether the mouse was heard before a finger was held; null while none is. */
  private mouseBefore: boolean | null = null

  constructor(private readonly viewer: ToolViewer) {
    super()
    const touch = isTouchDevice()
    viewer.navigation.setIsTouchDevice(touch)
    if (!touch) return
    const { canvasWrap } = viewer
    this.touches = watchTouches(canvasWrap, (event) => this.hand(event))
    // Else the page would scroll, and send mouse events after the touch. While a list still rolls on, it can't.
    const keep = (event: TouchEvent) => event.cancelable && event.preventDefault()
    canvasWrap.addEventListener('touchstart', keep, { passive: false, signal: this.listening.signal })
  }

  override activate(): void {
    this.active = true
  }

  override deactivate(): void {
    this.active = false
    this.restoreMouse()
  }

  override deregister(): void {
    this.deactivate()
    this.touches?.dispose()
    this.listening.abort()
  }

  /** For good: a page around the viewer keeps its own two-finger gestures. */
  disableTwoFingerSwipe(): void {
    this.touches?.dropTwoFinger()
  }

  private hand(gesture: GestureEvent): void {
    const { controller } = this
    if (!this.active || !controller) return
    const event = locate(gesture, gesture.center, this.viewer.canvas)
    switch (event.type) {
      case 'singletap':
      case 'singletap2':
        controller.handleSingleTap(event)
        break
      case 'doubletap':
      case 'doubletap2':
        controller.handleDoubleTap(event)
        break
      case 'press':
        // The page may make up a mouse press while the finger is held.
        this.mouseBefore = controller.enableMouseButtons(false)
        this.offer('handlePressHold', event)
        break
      case 'pressup':
        this.restoreMouse()
        this.offer('handlePressHold', event)
        break
      default:
        this.offer('handleGesture', event)
        if (event.type.endsWith('end') && !event.interrupted) this.touches?.stop()
    }
  }

  private offer(operation: 'handlePressHold' | 'handleGesture', event: ToolGestureEvent): void {
    if (this.controller?.distributeEvent(operation, event)) event.preventDefault()
  }

  private restoreMouse(): void {
    if (this.mouseBefore !== null) this.controller?.enableMouseButtons(this.mouseBefore)
    this.mouseBefore = null
  }
}
