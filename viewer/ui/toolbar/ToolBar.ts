import type { ControlOptions } from './Control'
import { ControlGroup } from './ControlGroup'

/** The outermost group, at the bottom of the viewer. */
export class ToolBar extends ControlGroup {
  constructor(id: string, options?: ControlOptions) {
    super(id, options)
    this.removeClass('kelv-control-group')
    this.addClass('kelv-toolbar')
  }
}
