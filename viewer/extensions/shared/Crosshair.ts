import { element } from '../../foundation/dom'
import './crosshair.css'

/** Marks the middle of the view. Two of them may show at once. */
export class Crosshair {
  private readonly mark = element('div', '', {}, element('div', 'crosshair-v'), element('div', 'crosshair-h'))

  constructor() {
    this.mark.id = 'remote-crosshair'
  }

  showIn(canvasWrap: HTMLElement): void {
    canvasWrap.append(this.mark)
  }

  hide(): void {
    this.mark.remove()
  }
}
