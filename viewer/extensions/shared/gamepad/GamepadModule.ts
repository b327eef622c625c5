import type { Viewer3D } from '../../../core/Viewer3D'
import { Vector3 } from '../../../foundation/three'
import type { UnifiedCamera } from '../../../navigation/UnifiedCamera'
import { upOfView } from '../../../navigation/viewAxes'
import type { GuiViewer3D } from '../../../ui/gui/GuiViewer3D'
import { Savepoints } from '../savepoints'
import { TimedMessage } from '../TimedMessage'
import { aimedObject, goHome, showWhole, toggleAimedObject } from '../viewCommands'
import { FrameClock } from '../walking/FrameClock'
import { modelScale } from '../walking/modelScale'
import { turnView } from '../walking/turnView'
import { HEAD_TRACKER, PAD_BUTTONS, type PadAction } from './buttons'

/** Sticks and triggers rest nowhere exactly. */
const DEAD_ZONE = 0.1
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

const eye = new Vector3()
const up = new Vector3()
const place = new Vector3()
const right = new Vector3()

/** Moves the camera by the first game controller while a tool for walking is active, and acts on its buttons. */
export class GamepadModule {
  private scale = 1
  private factor = FAST
  private toolName = ''
  /** By index: those that are down, and those that were down before the tool started, which do nothing. */
  private readonly pressed = new Set<number>()
  private readonly ignored = new Set<number>()
  private isHeightLocked = false
  /** Units that the shoulder buttons lift the camera by in this frame. */
  private lift = 0
  private step = 0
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
    this.step = seconds * SPEED * this.scale * this.factor
    this.lift = 0
    const angle = seconds * TURN_SPEED * this.factor
    for (const button of PAD_BUTTONS) this.handle(button, pulled(pad, button.index))
    this.move(camera, pad, angle)
    return camera
  }

  private move(camera: UnifiedCamera, { axes }: Gamepad, angle: number): void {
    const [x, y, left, upwards] = [0, 1, 2, 3].map((axis) => {
      const value = axes[axis] ?? 0
      return Math.abs(value) > DEAD_ZONE ? value : 0
    }) as [number, number, number, number]
    if (!x && !y && !left && !upwards && !this.lift) return
    const { navigation } = this.viewer
    const { position, target, worldup } = camera
    eye.subVectors(target, position)
    upOfView(eye, camera.up, up)
    right.crossVectors(eye, up).normalize()
    place.copy(position).addScaledVector(right, x * this.step)
    place.addScaledVector(eye, (-y * this.step) / eye.length())
    if (this.isHeightLocked) {
      const risen = place.dot(worldup) - position.dot(worldup)
      place.addScaledVector(worldup, this.lift - risen)
    } else {
      place.addScaledVector(up, this.lift)
    }
    turnView(eye, up, worldup, -left * angle, -upwards * angle)
    navigation.setView(place, eye.add(place))
    navigation.setCameraUpVector(up)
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
      const isHidden = viewer.impl.visibilityManager.getHiddenNodes(model).includes(dbId)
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
      this.lift -= this.step
    },
    rise: () => {
      this.lift += this.step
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
