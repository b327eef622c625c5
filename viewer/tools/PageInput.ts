import { isMac } from '../shared/device'
import { KeyCode } from '../shared/keyCodes'
import type { CanvasPoint } from '../shared/screenSpaces'
import { LEFT_BUTTON, MIDDLE_BUTTON } from './buttons'
import { isClickApart, PressCounter } from './clicks'
import type { ToolViewer } from './host'
import { isMacShortcut, keyCodeOf } from './keys'
import { locate } from './locate'
import type { ToolController } from './ToolController'
import type { ToolMouseEvent } from './ToolInterface'
import { forgetViewer, useViewer, viewerInUse } from './viewerInUse'

/** Wheel units per step that tools get: a notch is 120. */
const WHEEL_DIVISOR = 40
/** Steps per pixel of scrolling, for browsers that know no wheel units. */
const STEPS_PER_PIXEL = 0.03

/** What every event of mouse and keyboard tells, by the codes that tools get for these keys. */
const MODIFIERS = new Map<number, (event: MouseEvent | KeyboardEvent) => boolean>([
  [KeyCode.SHIFT, ({ shiftKey }) => shiftKey],
  [KeyCode.CONTROL, ({ ctrlKey, metaKey }) => ctrlKey || metaKey],
  [KeyCode.ALT, ({ altKey }) => altKey],
])

/**
 * Hears mouse, wheel, keys and focus of the page, and tells the controller what they mean. Menus and other windows keep
 * some releases for themselves: then the next event tells by its flags that nothing is held.
 */
export class PageInput {
  private readonly listening = new AbortController()
  private readonly onMac = isMac()
  private readonly onFirefox = navigator.userAgent.includes('Firefox')
  private readonly onSafari =
    navigator.userAgent.includes('Safari') && !navigator.userAgent.includes('Chrome')
  private mouseOn = true
  /** Buttons down, as mapped. The pointer is followed all over the window until the last one is up. */
  private readonly held = new Set<number>()
  /** The same as the latest event had it. */
  private mask = 0
  /** Modifier keys down. */
  private readonly modifiers = new Set<number>()
  /** Where a press may still become a click. */
  private pressedAt: CanvasPoint | null = null
  private readonly presses = new PressCounter()
  private wasPointedAt = false

  constructor(
    private readonly viewer: Pick<ToolViewer, 'canvas' | 'canvasWrap' | 'container' | 'navigation'>,
    private readonly controller: ToolController,
  ) {
    const { signal } = this.listening
    const area = viewer.canvasWrap
    area.addEventListener('mousedown', (event) => this.press(event), { signal })
    area.addEventListener('dblclick', (event) => this.doubleClick(event), { signal })
    area.addEventListener('wheel', (event) => this.wheel(event), { signal, passive: false })
    for (const place of [area, window]) {
      const isHere = () => (this.held.size > 0 ? place === window : place === area && this.mouseOn)
      place.addEventListener('mousemove', (event) => isHere() && this.move(event as MouseEvent), { signal })
    }
    const use = () => useViewer(viewer, () => controller.handleBlur(new Event('blur')))
    const point = () => {
      this.wasPointedAt = true
      use()
    }
    viewer.container.addEventListener('focusin', use, { signal })
    viewer.container.addEventListener('pointerdown', point, { signal })
    // A drag that began elsewhere stays there.
    viewer.container.addEventListener('mouseover', ({ buttons }) => buttons === 0 && point(), { signal })
    document.addEventListener('mouseup', (event) => this.release(event), { signal })
    window.addEventListener('keydown', (event) => this.keyDown(event), { signal })
    window.addEventListener('keyup', (event) => this.keyUp(event), { signal })
    window.addEventListener('blur', (event) => controller.handleBlur(event), { signal })
  }

  dispose(): void {
    this.listening.abort()
    this.held.clear()
    forgetViewer(this.viewer)
  }

  /** Answers whether the mouse was heard before. */
  enableMouse(on: boolean): boolean {
    const before = this.mouseOn
    this.mouseOn = on
    return before
  }

  private locate(event: MouseEvent): ToolMouseEvent {
    return locate(event, { x: event.clientX, y: event.clientY }, this.viewer.canvas)
  }

  private press(page: MouseEvent): void {
    if (!this.mouseOn) return
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    const event = this.locate(page)
    this.endLost(event)
    const button = this.controller.applyButtonMappings(event)
    this.controller.handleButtonDown(event, button)
    const at = { x: event.canvasX, y: event.canvasY }
    this.pressedAt = at
    if (this.lacksDoubleClick(event, button)) this.presses.press(at, event.timeStamp)
    this.held.add(button)
  }

  private move(page: MouseEvent): void {
    const event = this.locate(page)
    this.endLost(event)
    this.forgetPressApartFrom(event)
    this.controller.handleMouseMove(event)
  }

  /** Ends what is held no more, though its release was never heard. */
  private endLost(event: ToolMouseEvent): void {
    this.endLostKeys(event)
    const isFree = this.mask !== 0 && event.buttons === 0
    this.mask = event.buttons
    if (!isFree) return
    this.pressedAt = null
    for (const button of this.held) this.controller.handleButtonUp(event, button)
    this.held.clear()
  }

  private endLostKeys(event: MouseEvent | KeyboardEvent): void {
    for (const code of this.modifiers) {
      if (MODIFIERS.get(code)?.(event)) continue
      this.modifiers.delete(code)
      const { shiftKey, ctrlKey, metaKey, altKey } = event
      const release = new KeyboardEvent('keyup', { shiftKey, ctrlKey, metaKey, altKey })
      this.controller.distributeEvent('handleKeyUp', release, code)
    }
  }

  private release(page: MouseEvent): void {
    if (this.held.size === 0) return
    const button = this.controller.applyButtonMappings(page)
    if (!this.held.has(button)) return
    const event = this.locate(page)
    this.controller.handleButtonUp(event, button)
    this.forgetPressApartFrom(event)
    const clicked = this.pressedAt !== null
    this.pressedAt = null
    if (clicked) this.controller.handleSingleClick(event)
    if (this.lacksDoubleClick(event, button) && this.presses.takeDouble()) {
      this.controller.handleDoubleClick(event)
    }
    this.held.delete(button)
    this.endLost(event)
  }

  private forgetPressApartFrom({ canvasX: x, canvasY: y }: ToolMouseEvent): void {
    if (this.pressedAt && isClickApart(this.pressedAt, { x, y })) this.pressedAt = null
  }

  private doubleClick(event: MouseEvent): void {
    if (this.mouseOn) this.controller.handleDoubleClick(this.locate(event))
  }

  /** Browsers report double clicks of the physical left button alone, and a Mac's with Control not at all. */
  private lacksDoubleClick({ ctrlKey }: MouseEvent, button: number): boolean {
    if (button === MIDDLE_BUTTON) return this.onFirefox
    if (button !== LEFT_BUTTON) return false
    return this.viewer.navigation.getUseLeftHandedInput() || (this.onMac && !this.onSafari && ctrlKey)
  }

  private wheel(event: WheelEvent & { wheelDelta?: number }): void {
    if (!this.controller.scrollInputEnabled) return
    const pixels = event.deltaMode === WheelEvent.DOM_DELTA_PIXEL
    // Of a pinch on a trackpad each small step would count as a notch. It comes with a control key.
    const delta =
      event.wheelDelta && !event.ctrlKey
        ? event.wheelDelta / WHEEL_DIVISOR
        : -event.deltaY * (pixels ? STEPS_PER_PIXEL : 1)
    this.controller.handleWheelInput(delta, event)
  }

  /** Keys are the viewer's when the pointer was last over it or something in it has the focus, and nobody types. */
  private keyDown(event: KeyboardEvent): void {
    const { viewer } = this
    const focused = document.activeElement
    if (viewerInUse() !== viewer || !(this.wasPointedAt || viewer.container.contains(focused))) return
    if (isTyping(focused) || isMacShortcut(event, this.onMac)) return
    this.endLostKeys(event)
    const code = keyCodeOf(event, this.onMac)
    if (code && MODIFIERS.has(code)) this.modifiers.add(code)
    this.controller.handleKeyDown(event)
  }

  private keyUp(event: KeyboardEvent): void {
    if (isMacShortcut(event, this.onMac)) return
    this.modifiers.delete(keyCodeOf(event, this.onMac) ?? 0)
    this.controller.handleKeyUp(event)
    this.endLostKeys(event)
  }
}

function isTyping(focused: Element | null): boolean {
  if (focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement) return true
  return ['', 'true'].includes(focused?.getAttribute('contenteditable') ?? 'false')
}
