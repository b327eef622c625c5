import { element, showKeyIn } from '../../foundation/dom'
import { giveUpFocus } from '../../ui/gui/menuRows'
import { Button } from '../../ui/toolbar/Button'
import { Control } from '../../ui/toolbar/Control'
import { ControlGroup } from '../../ui/toolbar/ControlGroup'
import { convertSecsToHMS } from './timeLabel'

/** What the timeline asks for. */
export interface TimelineActions {
  prevKeyframe(): void
  nextKeyframe(): void
  /** From 0 at the start to 1 at the end. */
  setTimelineValue(scale: number): void
  hideAnimateToolbar(): void
}

/** Milliseconds in which the second tap of two comes. */
export const DOUBLE_TAP = 400

/** Steps from key to key, the times, and a slider to drag. */
export class Timeline extends ControlGroup {
  private readonly lapse = timeField()
  private readonly lapseLeft = timeField()
  /** Whole per cent. */
  private readonly input = element('input', 'animationTimeline')

  /** By the clock of events. */
  private shownAt = 0

  constructor(actions: TimelineActions) {
    super('animationTools')
    const { input } = this
    Object.assign(input, { type: 'range', min: '0', max: '100', step: '1', value: '0' })
    input.addEventListener('input', () => actions.setTimelineValue(input.valueAsNumber / 100))
    showKeyIn(input, 'Click-drag to scrub')
    giveUpFocus(input)
    // The slider opens where the play button was: a double tap there is not for the slider.
    for (const type of ['mousedown', 'touchstart'] as const) {
      input.addEventListener(type, (event) => {
        if (event.timeStamp < this.shownAt + DOUBLE_TAP) event.preventDefault()
      })
    }
    const timeline = holder('Timeline', input)
    timeline.addClass('toolbar-animationTimeline')
    timeline.setToolTip('Click-drag to scrub')

    const controls = [
      button('Backward', 'Previous keyframe', () => actions.prevKeyframe()),
      button('Forward', 'Next keyframe', () => actions.nextKeyframe()),
      holder('TimeLapse', this.lapse),
      timeline,
      holder('RemainingTime', this.lapseLeft),
      // A phone has no Escape key.
      button('Close', 'Close animation timeline', () => actions.hideAnimateToolbar(), { collapsible: false }),
    ]
    for (const control of controls) {
      control.addClass('toolbar-animationButton')
      this.addControl(control)
    }
  }

  override setVisible(visible: boolean): boolean {
    const isChange = super.setVisible(visible)
    if (isChange) this.shownAt = performance.now()
    return isChange
  }

  /** Both in seconds. */
  showTime(time: number, duration: number): void {
    const { input } = this
    input.value = String(duration > 0 ? (time / duration) * 100 : 0)
    input.style.setProperty('--played', `${input.value}%`)
    this.lapse.value = convertSecsToHMS(time)
    this.lapseLeft.value = convertSecsToHMS(time - duration)
  }
}

function timeField(): HTMLOutputElement {
  const field = element('output', 'animationTimeLapse', { text: '0' })
  // Else a screen reader speaks in every frame.
  field.ariaLive = 'off'
  return field
}

function button(name: string, tip: string, onClick: () => void, options?: { collapsible: boolean }): Button {
  const made = new Button(`toolbar-animation${name}`, options)
  made.setToolTip(tip)
  made.setIcon(`toolbar-animation${name}Icon`)
  made.onClick = onClick
  return made
}

function holder(name: string, content: HTMLElement): Control {
  const made = new Control(`toolbar-animation${name}`)
  made.container.append(content)
  return made
}
