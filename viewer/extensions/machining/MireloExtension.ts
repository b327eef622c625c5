/*
 * Gives the viewer a structure panel for machining plans and shows the model in borrowed looks.
 * `load` refuses a viewer without an interface before it changes anything, and ties what it sets
 * up to `own`. `restoreState` ignores the state it is given and only asks for the looks again.
 */
import { Extension } from '../../core/Extension'
import type { ViewerStateRecord } from '../../core/ViewerState'
import { GEOMETRY_LOADED_EVENT } from '../../shared/eventNames'
import { GuiViewer3D } from '../../ui/gui/GuiViewer3D'
import type { StructureOptions } from '../../ui/panels/ModelStructurePanel'
import { BorrowedLooks } from '../shared/BorrowedLooks'
import { CAMModelStructurePanel } from './CAMModelStructurePanel'

/** Grey, without surroundings that metal would mirror. */
const LIGHT = 0

/** Shows a part with the plan of its machining, step by step. */
export class MireloExtension extends Extension {
  private looks: BorrowedLooks | undefined

  override load(): boolean {
    const { viewer, own } = this
    if (!(viewer instanceof GuiViewer3D)) {
      console.warn('The machining plan needs a viewer with an interface.')
      return false
    }
    const panel = new CAMModelStructurePanel(
      viewer,
      'CAM Model Structure Loading',
      this.options as StructureOptions | undefined,
    )
    viewer.setModelStructurePanel(panel)
    // A panel that was set by someone else since then stays.
    own.add(() => {
      if (viewer.modelstructure === panel) viewer.setModelStructurePanel(null)
    })

    const looks = new BorrowedLooks(viewer, own)
    this.looks = looks
    if (viewer.engine.model?.isLoadDone()) looks.show()
    // Follows the event only: a model that was there already is shown without LIGHT, and the first
    // event still applies it.
    let isLit = false
    own.listen(GEOMETRY_LOADED_EVENT, () => {
      if (!isLit) looks.show(LIGHT)
      isLit = true
    })
    return true
  }

  override restoreState(_state: ViewerStateRecord): boolean {
    this.looks?.showAgain()
    return true
  }
}
