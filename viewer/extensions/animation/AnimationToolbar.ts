import type { Belongings } from '../../core/Belongings'
import { isTouchDevice } from '../../shared/device'
import { VIEWER_RESIZE_EVENT } from '../../shared/eventNames'
import type { GuiViewer3D } from '../../ui/gui/GuiViewer3D'
import { ControlGroup } from '../../ui/toolbar/ControlGroup'
import { ToolBar } from '../../ui/toolbar/ToolBar'
import { DOUBLE_TAP, Timeline, type TimelineActions } from './Timeline'
import './animation.css'

/** Lifts the viewer's own toolbar, and all that stands above it. */
const LIFTED = 'toolbar-animationMenuplacer'

// Pixels.
const MARGIN = 10
const LEAST_WIDTH = 480

/** The timeline below the viewer's own toolbar. Hidden at first. */
export class AnimationToolbar extends ToolBar {
  readonly timeline: Timeline
  /** By the clock of events. */
  private closedAt = Number.NEGATIVE_INFINITY

  constructor(
    private readonly gui: GuiViewer3D,
    actions: TimelineActions,
    own: Belongings,
  ) {
    super('animation-toolbar')
    this.timeline = new Timeline(actions)
    this.timeline.setVisible(false)
    this.addClass('toolbar-animationSubtoolbar')
    this.addControl(this.timeline)
    gui.container.append(this.container)
    own.add(() => {
      this.close()
      this.container.remove()
    })
    // When it closes, the toolbar above comes down to where its cross was: a second click there is for none of its buttons.
    const skip = (event: MouseEvent) => {
      if (event.detail > 0 && event.timeStamp < this.closedAt + DOUBLE_TAP) event.stopPropagation()
    }
    gui.toolbar?.container.addEventListener('click', skip, { capture: true, signal: own.signal })
    own.listen(VIEWER_RESIZE_EVENT, () => this.fit())
    gui.toolbar?.addEventListener(ControlGroup.Event.SIZE_CHANGED, () => this.fit(), own)
  }

  open(): void {
    if (!this.timeline.setVisible(true)) return
    this.gui.toolbar?.addClass(LIFTED)
    this.fit()
    this.moveOthers()
  }

  close(): void {
    if (!this.timeline.setVisible(false)) return
    this.closedAt = performance.now()
    this.gui.toolbar?.removeClass(LIFTED)
    this.moveOthers()
  }

  /** As wide as the toolbar above. In a narrow viewer only the times, the slider and the close button stay. */
  private fit(): void {
    if (!this.timeline.isVisible()) return
    const { container, toolbar } = this.gui
    const { clientWidth } = container
    const isNarrow = clientWidth < (isTouchDevice() ? 560 : 600)
    this.setCollapsed(isNarrow)
    const room = clientWidth - 2 * MARGIN
    const wanted = Math.max(toolbar?.getDimensions().width ?? 0, LEAST_WIDTH)
    const width = isNarrow ? room : Math.min(wanted, room)
    this.container.style.width = `${width}px`
    this.container.style.left = `calc(50% - ${width / 2}px)`
  }

  /** Panels and menus end above the toolbars. */
  private moveOthers(): void {
    this.gui.resizePanels()
    this.gui.centerToolBar?.()
  }
}
