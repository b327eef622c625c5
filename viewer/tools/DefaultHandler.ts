/*
 * Turns clicks, taps and held fingers into selection, pivot, fit, home view or context menu. A
 * left click looks up a list of action names by its modifier keys and by whether something was
 * hit; the other inputs have fixed effects. Each handler answers whether it took the event.
 * Positions for hit tests come from the normalized coordinates of the event, while the client
 * coordinates of touches are filled in for the callbacks of the viewer.
 */
import type { Navigation } from '../navigation/Navigation'
import { LEFT_BUTTON, MIDDLE_BUTTON } from './buttons'
import { CLICK_ACTIONS, type ClickConfig, type ClickHost, selectHit, setPivotToHit } from './clickActions'
import type { Hit, ToolEngine, ToolViewer } from './host'
import type { CanvasPosition, Tool, ToolGestureEvent, ToolMouseEvent } from './ToolInterface'
import type { ViewingUtilities } from './ViewingUtilities'

export const DEFAULT_TOOL = 'default'

/** CSS pixels that a finger may miss a line by. */
const FINGER_REACH = 10

/** Takes the clicks, taps and presses that no tool on the stack wants: they select, fit, go home or open a menu. */
export class DefaultHandler implements Tool {
  /**
   * While this is null, single left clicks are refused.
   */
  private clickConfig: ClickConfig | null = null
  private readonly viewer: ToolViewer

  constructor(
    private readonly engine: ToolEngine,
    private readonly navigation: Navigation,
    private readonly viewingUtilities: ViewingUtilities,
  ) {
    this.viewer = engine.api
  }

  getNames(): string[] {
    return [DEFAULT_TOOL]
  }

  getName(): string {
    return DEFAULT_TOOL
  }

  activate(): void {}
  deactivate(): void {}

  /** Keeps the record itself, so that later changes to it count. */
  setClickBehavior(config: ClickConfig): void {
    this.clickConfig = config
  }

  /**
   * Gives out the same record that clicks read, so a change made to it acts from the next click
   * on.
   */
  getClickBehavior(): ClickConfig | null {
    return this.clickConfig
  }

  /**
   * Runs the actions in the order of the list, all with the same hit. A name that CLICK_ACTIONS
   * doesn't know is skipped.
   */
  handleAction(actions: string[], hit: Hit | null): void {
    for (const name of actions) CLICK_ACTIONS.get(name)?.(this.host(), hit)
  }

  handleSingleClick(event: ToolMouseEvent, button: number): boolean {
    const ctrl = event.ctrlKey || event.metaKey
    if (button === LEFT_BUTTON) {
      // The order Ctrl, Shift, Alt is part of the key: Shift and Alt together look up
      // "clickShiftAlt". The const assertion keeps the literal type, so the lookup in the
      // configuration is checked by the compiler.
      const held =
        `${ctrl ? 'Ctrl' : ''}${event.shiftKey ? 'Shift' : ''}${event.altKey ? 'Alt' : ''}` as const
      const hit = this.hitTest(event)
      // A hit without a dbId, such as the cap of a cut, still counts as onObject; each action has
      // to cope with the missing id.
      const actions = this.clickConfig?.[`click${held}`]?.[hit ? 'onObject' : 'offObject']
      if (actions) this.handleAction(actions, hit)
      // An empty list is truthy: it does nothing, yet the click counts as handled. A missing entry
      // refuses it.
      return Boolean(actions)
    }
    if (button !== MIDDLE_BUTTON || !event.shiftKey || event.altKey || ctrl) return false
    const hit = this.hitTest(event)
    setPivotToHit(this.host(), hit)
    return Boolean(hit?.intersectPoint)
  }

  handleDoubleClick(event: ToolMouseEvent, button: number): boolean {
    // Without a selector a left double click goes on to the test for the middle button and is
    // refused there.
    if (button === LEFT_BUTTON && this.engine.selector) {
      selectHit(this.host(), this.hitTest(event))
      this.viewingUtilities.fitToView()
      return true
    }
    if (button !== MIDDLE_BUTTON) return false
    this.navigation.fitBounds(false, this.viewingUtilities.getBoundingBox(true))
    this.navigation.setPivotSetFlag(false)
    return true
  }

  handleSingleTap(event: ToolGestureEvent): boolean {
    placeAtFirstFinger(event)
    this.viewer.triggerSingleTapCallback(event)
    // Two fingers ask for the home view and leave the selection alone. This comes before the
    // selector is looked at, so it works without one.
    if (event.pointers?.length === 2) {
      this.navigation.setRequestHomeView(true)
      return true
    }
    if (!this.engine.selector) return false
    const hit = this.hitTest(event, FINGER_REACH)
    selectHit(this.host(), hit)
    // Nothing hit reports null, an object reports its id, and a hit without an id reports nothing.
    // Comparing with undefined lets an id of 0 through.
    if (!hit) this.viewer.triggerSelectionChanged(null)
    else if (hit.dbId !== undefined) this.viewer.triggerSelectionChanged([hit.dbId])
    return true
  }

  handleDoubleTap(event: ToolGestureEvent): boolean {
    placeAtFirstFinger(event)
    this.viewer.triggerDoubleTapCallback(event)
    // Does all the work of a single tap, its callback included. The fit follows even if that
    // answers false, so two fingers ask for home and then fit.
    const handled = this.handleSingleTap(event)
    this.viewingUtilities.fitToView()
    return handled
  }

  handlePressHold(event: ToolGestureEvent): boolean {
    if (event.type !== 'press') return false
    placeAtFirstFinger(event)
    return this.viewer.triggerContextMenu(event)
  }

  private hitTest({ normalizedX: x, normalizedY: y }: CanvasPosition, pixels?: number): Hit | null {
    return this.engine.hitTestViewport({ x, y }, false, pixels)
  }

  /**
   * Built for each use, so that actions get the selector the engine has at that moment.
   */
  private host(): ClickHost {
    return { selector: this.engine.selector, viewer: this.viewer, utilities: this.viewingUtilities }
  }
}

/**
 * Changes the event in place; one without pointers keeps its coordinates.
 */
function placeAtFirstFinger(event: ToolGestureEvent): void {
  const finger = event.pointers?.[0]
  if (!finger) return
  event.clientX = finger.clientX
  event.clientY = finger.clientY
}
