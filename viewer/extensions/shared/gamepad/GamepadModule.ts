import type { Viewer3D } from '../../../core/Viewer3D'
import type { UnifiedCamera } from '../../../navigation/UnifiedCamera'
import type { GuiViewer3D } from '../../../ui/gui/GuiViewer3D'
import { Savepoints } from '../savepoints'
import { TimedMessage } from '../TimedMessage'
import { aimedObject, goHome, showWhole, toggleAimedObject } from '../viewCommands'
import { FrameClock } from '../walking/FrameClock'
import { modelScale } from '../walking/modelScale'
import { takeStep } from '../walking/takeStep'
import { HEAD_TRACKER, PAD_BUTTONS, type PadAction } from './buttons'
import { DEAD_ZONE, readSticks } from './sticks'

/** What some triggers report until they are touched. */
const UNTOUCHED = 0.5
/** Steps, which the model's size gives, in a second, and the factors of a free and of a pulled right trigger. */
const SPEED = 2
const FAST = 6
const SLOW = 0.5
/** Radians in a second, for the same factors. */
const TURN_SPEED = 1
/** Degrees, and how many the left trigger takes away. */
const FIELD_OF_VIEW = 75
const ZOOM = 45
/** Milliseconds. */
const MESSAGE_TIME = 2000

/** Moves the camera by the first game controller while a tool for walking is active, and acts on its buttons. */
export class GamepadModule {
  private scale = 1
  private factor = FAST
  private toolName = ''
  /** By index: those that are down, and those that were down before the tool started, which do nothing. */
  private readonly pressed = new Set<number>()
  private readonly ignored = new Set<number>()
  private isHeightLocked = false
  /** What the shoulder buttons want in this frame: 1 up, -1 down. */
  private lift = 0
  private readonly clock = new FrameClock()
  private readonly savepoints: Savepoints
  private readonly message: TimedMessage

  constructor(private readonly viewer: Viewer3D) {
    this.savepoints = new Savepoints(viewer)
    this.message = new TimedMessage(viewer)
  }

  activate(toolName: string): void {
    this.toolName = toolName
    this.scale = modelScale(this.viewer)
    this.savepoints.clear()
    this.clock.restart()
    const pad = findPad()
    for (const { index } of PAD_BUTTONS) if (isDown(pulled(pad, index))) this.ignored.add(index)
  }

  deactivate(): void {
    this.letGo()
    this.toolName = ''
  }

  /** For owners that stand still for a while. */
  pause(): void {
    this.clock.restart()
  }

  /** Once a frame. Answers the camera that it has moved. */
  update(): UnifiedCamera | null {
    const { navigation } = this.viewer
    const camera = navigation.getCamera()
    const seconds = this.clock.read()
    this.message.update()
    const pad = findPad()
    if (!pad) this.letGo()
    if (!pad || !camera) return camera
    if (!camera.isPerspective) navigation.toPerspective()
    // What a trigger changes now counts from the next step on.
    const way = seconds * SPEED * this.scale * this.factor
    const angle = seconds * TURN_SPEED * this.factor
    this.lift = 0
    for (const button of PAD_BUTTONS) this.handle(button, pulled(pad, button.index))
    const step = { ...readSticks(pad, way, angle), upwards: this.lift * way }
    takeStep(navigation, step, { keepsHeight: this.isHeightLocked })
    return camera
  }

  // --- Buttons ----------------------------------------------------------------------------------------------

  private handle(
    { index, isHeld, isTrigger, ...actions }: (typeof PAD_BUTTONS)[number],
    value: number,
  ): void {
    const { ignored, pressed } = this
    const name = this.toolName === HEAD_TRACKER ? actions.withHeadset : actions.action
    const act = name ? this.actions[name] : () => {}
    if (!isDown(value)) {
      ignored.delete(index)
      if (pressed.delete(index) && !isHeld) act(0)
    } else if (!ignored.has(index)) {
      pressed.add(index)
      if (isHeld || isTrigger) act(value)
    }
  }

  /** Triggers spring back. Other buttons act when they are released, and nobody has released them. */
  private letGo(): void {
    for (const button of PAD_BUTTONS) {
      if (button.isTrigger) this.handle(button, 0)
    }
    this.pressed.clear()
    this.ignored.clear()
    this.message.hide()
  }

  private readonly actions: Record<PadAction, (value: number) => void> = {
    select: () => toggleAimedObject(this.viewer),
    hide: () => {
      const { viewer } = this
      const { dbId, model } = aimedObject(viewer) ?? {}
      if (dbId === undefined) return
      const isHidden = viewer.engine.visibilityManager.getHiddenNodes(model).includes(dbId)
      if (isHidden) viewer.show(dbId, model)
      else viewer.hide(dbId, model)
    },
    keepView: () => this.savepoints.keep(),
    previousView: () => this.savepoints.go(-1),
    nextView: () => this.savepoints.go(1),
    showProperties: () => {
      const panel = (this.viewer as Partial<GuiViewer3D>).getPropertyPanel?.(true)
      panel?.setVisible(!panel.isVisible())
    },
    goHome: () => goHome(this.viewer),
    showAll: () => showWhole(this.viewer),
    deselect: () => this.viewer.clearSelection(),
    lockHeight: () => {
      this.isHeightLocked = !this.isHeightLocked
      const messageKey = this.isHeightLocked ? 'Vertical Lock Mode' : 'Fly mode'
      this.message.show({ msgTitleKey: 'View Orientation Drag Mode Toggled', messageKey }, MESSAGE_TIME)
    },
    sink: () => {
      this.lift--
    },
    rise: () => {
      this.lift++
    },
    zoom: (value) => this.viewer.navigation.setVerticalFov(FIELD_OF_VIEW - ZOOM * value),
    explode: (value) => this.viewer.explode(Math.min(value, 1)),
    slowDown: (value) => {
      this.factor = FAST - (FAST - SLOW) * value
    },
  }
}

function isDown(value: number): boolean {
  return value > DEAD_ZONE
}

function pulled(pad: Gamepad | null, index: number): number {
  const value = pad?.buttons[index]?.value ?? 0
  return value === UNTOUCHED ? 0 : value
}

function findPad(): Gamepad | null {
  try {
    return navigator.getGamepads?.()[0] ?? null
  } catch {
    // A page may be forbidden to ask.
    return null
  }
}
