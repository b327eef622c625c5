import type { Color } from '../../../foundation/three'
import { BasicMaterial } from '../../../render/BasicMaterial'
import { OVER_ALL, overlayColor } from '../../shared/overlayPaint'

const HIGHLIGHT = overlayColor(0xffe603)

/** Paint of a handle. It is seen through the whole model, and only from its front. */
export class GizmoMaterial extends BasicMaterial {
  readonly oldColor: Color
  readonly oldOpacity: number

  constructor(color: number, opacity = 1) {
    super({ ...OVER_ALL, color: overlayColor(color), opacity })
    this.oldColor = this.color.clone()
    this.oldOpacity = opacity
  }

  highlight(isHighlighted: boolean): void {
    this.color.copy(isHighlighted ? HIGHLIGHT : this.oldColor)
    this.opacity = isHighlighted ? 1 : this.oldOpacity
  }
}
