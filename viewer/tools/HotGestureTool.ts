import { borrowTool, giveToolBack } from './borrowedTool'
import { FOV } from './FovTool'
import type { ToolViewer } from './host'
import { type ToolGestureEvent, ToolInterface } from './ToolInterface'
import { WORLD_UP } from './worldUp/WorldUpTool'

/** Tools that a gesture borrows, and what the navigation must allow for it. */
const BORROWED = {
  drag3: { tool: FOV, action: 'fov' },
  rotate: { tool: WORLD_UP, action: 'roll' },
} as const
type Gesture = keyof typeof BORROWED

const GESTURE = /^(drag3|rotate)(start|end)$/

/**
 * Lends two tools to the fingers, without a toolbar: three that drag change the focal length, two that twist roll the
 * view. When they lift, the tool of before is back. It lies below the tools that it lends, and takes no input itself.
 */
export class HotGestureTool extends ToolInterface {
  override names = ['hottouch']
  private readonly running = new Set<Gesture>()
  /** Begins the interaction of the tool that is lent, once. */
  private start: ToolGestureEvent | null = null
  private lent: string | undefined

  constructor(private readonly viewer: ToolViewer) {
    super()
  }

  override handleGesture(event: ToolGestureEvent): boolean {
    const [, gesture, phase] = GESTURE.exec(event.type) ?? []
    // The start comes by again when it is passed on.
    if (!gesture || event === this.start) return false
    if (phase === 'start') {
      this.start = event
      this.running.add(gesture as Gesture)
    } else {
      this.running.delete(gesture as Gesture)
    }
    return false
  }

  /** Tools change between the frames, never inside an event, and not while one of them has hold of the pointer. */
  override update(): boolean {
    if (this.controller?.getIsLocked()) return false
    const wanted = this.wantedTool()
    if (wanted && wanted !== this.viewer.getActiveNavigationTool()) this.lend(wanted)
    if (!wanted && this.lent && giveToolBack(this.viewer, this.lent)) this.lent = undefined
    return false
  }

  /** Both gestures at once want none. */
  private wantedTool(): string | undefined {
    const [gesture, ...others] = this.running
    if (!gesture || others.length > 0) return undefined
    const { navigation } = this.viewer
    const { tool, action } = BORROWED[gesture]
    const isAllowed = navigation.isActionEnabled(action) && !(tool === FOV && navigation.getIs2D())
    return isAllowed && this.controller?.getTool(tool) ? tool : undefined
  }

  private lend(name: string): void {
    if (!borrowTool(this.viewer, name)) return
    this.lent = name
    if (this.start) this.controller?.distributeEvent('handleGesture', this.start)
    this.start = null
  }
}
