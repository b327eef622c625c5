import { element } from '../../foundation/dom'
import './messages.css'

/** A thin bar at the bottom of the viewer while it loads. */
export class ProgressBar {
  readonly fg = element('div', 'progressfg')
  readonly bg = element('div', 'progressbg', {}, this.fg)
  lastValue = -1

  constructor(container: HTMLElement) {
    container.append(this.bg)
  }

  /** 0 to 100; from 99 on the bar is gone. */
  setPercent(pct: number): void {
    if (pct === this.lastValue) return
    this.lastValue = pct
    this.bg.style.display = pct >= 99 ? 'none' : 'block'
    if (pct < 99) this.fg.style.width = `${pct}%`
  }
}
