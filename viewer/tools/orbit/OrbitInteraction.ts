import type { Navigation } from '../../navigation/Navigation'
import type { UnifiedCamera } from '../../navigation/UnifiedCamera'
import { Interaction, isHeld } from '../Interaction'
import type { Motion } from '../Motion'
import type { Tool } from '../ToolInterface'
import type { CameraMoves } from './CameraMoves'
import { FREE_ORBIT, type Mode, ORBIT, PAN, type Situation, triggeredMode } from './modes'

/** One use of the standard tool. A button or a touch keeps its mode until it is up. */
export class OrbitInteraction extends Interaction {
  readonly now: Omit<Situation, 'trigger'> = {
    activated: ORBIT,
    first: ORBIT,
    touch: null,
    shift: false,
    control: false,
    alt: false,
    dollying: false,
    is2D: false,
  }
  mode: Mode = ORBIT
  /** A button or a touch has seen its first frame. Until then, modifier keys still choose the mode. */
  private isSettled = false
  /** Knows what the pointer moves, or what the view turns about. */
  private hasHold = false

  constructor(
    tool: Pick<Tool, 'utilities' | 'controller'>,
    motion: Motion,
    private readonly navigation: Navigation,
    private readonly camera: UnifiedCamera,
    private readonly moves: CameraMoves,
  ) {
    super(tool, motion)
  }

  override start(trigger: number, force = false): boolean {
    const counts = super.start(trigger, force)
    if (!counts) return false
    if (isHeld(trigger) && !this.isSettled) this.enter(this.chooseMode())
    else this.startEngine()
    this.showPivot()
    return true
  }

  /** Called in every frame, before the camera moves. */
  update(): void {
    if (!this.isSettled) {
      const mode = this.chooseMode()
      if (mode !== this.mode) this.enter(mode)
    }
    this.isSettled = isHeld(this.trigger)
    this.takeHold()
  }

  protected override close(): void {
    const { utilities } = this.tool
    if (isHeld(this.trigger)) utilities?.removeTemporaryPivot()
    utilities?.gyrel.endInteraction()
    this.now.touch = null
    this.isSettled = false
    super.close()
  }

  /** The pivot stays while something is held, and fades otherwise. */
  showPivot(): void {
    this.tool.utilities?.pivotActive(this.navigation.getPivotSetFlag(), !isHeld(this.trigger))
  }

  private chooseMode(): Mode {
    this.now.dollying = this.motion.delta.z !== 0
    this.now.is2D = this.navigation.getIs2D()
    return triggeredMode({ ...this.now, trigger: this.trigger })
  }

  private enter(mode: Mode): void {
    this.mode = mode
    this.hasHold = false
    this.takeHold()
  }

  /** Once for each press or touch, and again when the view has gone somewhere by itself. */
  private takeHold(): void {
    const { utilities } = this.tool
    if (!utilities || !isHeld(this.trigger)) return
    const isCarried = this.navigation.getTransitionActive()
    if (!isCarried && !this.hasHold) {
      if (this.mode === PAN || this.mode === 'dollypan') this.moves.takeHold(this.motion.start, utilities)
      // What lies behind the camera is nothing to turn about or to move to.
      else if (this.mode !== FREE_ORBIT) {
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
}
