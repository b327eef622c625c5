import type { Navigation } from '../../navigation/Navigation'
import type { UnifiedCamera } from '../../navigation/UnifiedCamera'
import type { Tool } from '../ToolInterface'
import type { CameraMoves } from './CameraMoves'
import type { Motion } from './Motion'
import { isHeld, type Mode, type Situation, Trigger, triggeredMode } from './modes'

/**
 * One use of the tool, from a press, touch, wheel step or key to its end. A button or a touch keeps its mode until it
 * is up, and meanwhile no other tool can be chosen.
 */
export class Interaction {
  readonly now: Situation = {
    activated: 'orbit',
    first: 'orbit',
    trigger: Trigger.NONE,
    touch: null,
    shift: false,
    control: false,
    alt: false,
    dollying: false,
    is2D: false,
  }
  mode: Mode = 'orbit'
  private active = false
  private modeLocked = false
  /** Knows what the pointer moves, or what the view turns about. */
  private hasHold = false

  constructor(
    /** While it is registered, it has the utilities and the controller. */
    private readonly tool: Pick<Tool, 'utilities' | 'controller'>,
    private readonly navigation: Navigation,
    private readonly camera: UnifiedCamera,
    private readonly motion: Motion,
    private readonly moves: CameraMoves,
  ) {}

  /** A trigger of lower rank than the running one changes nothing, unless it is forced. */
  start(trigger: number, force = false): void {
    this.closeEnded()
    if (!force && trigger <= this.now.trigger) return
    this.now.trigger = trigger
    this.active = true
    if (isHeld(trigger) && !this.modeLocked) this.enter(this.chooseMode())
    else this.startEngine()
    this.showPivot()
  }

  /** Its last movement still counts; then `closeEnded` closes it. */
  end(trigger: number): void {
    if (trigger !== this.now.trigger) return
    if (trigger !== Trigger.WHEEL) this.tool.utilities?.pivotActive(false)
    this.active = false
  }

  /** Called in every frame, before the camera moves. */
  update(): void {
    if (!this.modeLocked) {
      const mode = this.chooseMode()
      if (mode !== this.mode) this.enter(mode)
    }
    this.lockMode(isHeld(this.now.trigger))
    this.takeHold()
  }

  closeEnded(): void {
    const { now, tool } = this
    if (this.active || now.trigger === Trigger.NONE) return
    if (isHeld(now.trigger)) {
      this.motion.drop()
      tool.utilities?.removeTemporaryPivot()
    }
    tool.utilities?.gyrel.endInteraction()
    now.trigger = Trigger.NONE
    now.touch = null
    this.lockMode(false)
  }

  /** The pivot stays while something is held, and fades otherwise. */
  showPivot(): void {
    this.tool.utilities?.pivotActive(this.navigation.getPivotSetFlag(), !isHeld(this.now.trigger))
  }

  private chooseMode(): Mode {
    this.now.dollying = this.motion.delta.z !== 0
    this.now.is2D = this.navigation.getIs2D()
    return triggeredMode(this.now)
  }

  private enter(mode: Mode): void {
    this.mode = mode
    this.hasHold = false
    this.takeHold()
  }

  /** Once for each press or touch, and again when the view has gone somewhere by itself. */
  private takeHold(): void {
    const { utilities } = this.tool
    if (!utilities || !isHeld(this.now.trigger)) return
    const isCarried = this.navigation.getTransitionActive()
    if (!isCarried && !this.hasHold) {
      if (this.mode === 'pan' || this.mode === 'dollypan') this.moves.takeHold(this.motion.start, utilities)
      // What lies behind the camera is nothing to turn about or to move to.
      else if (this.mode !== 'freeorbit') {
        utilities.setTemporaryPivot(this.moves.isPivotBehind() ? this.camera.target : null)
      }
      this.startEngine()
    }
    this.hasHold = !isCarried
  }

  private startEngine(): void {
    const { x, y } = this.motion.startPixel
    const gyrel = this.tool.utilities?.gyrel
    gyrel?.sync(this.camera)
    gyrel?.startInteraction(x, y)
  }

  private lockMode(state: boolean): void {
    if (state || this.modeLocked) this.tool.controller?.setIsLocked(state)
    this.modeLocked = state
  }
}
