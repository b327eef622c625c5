import type { Viewer3D } from './Viewer3D'
import type { ViewerStateRecord } from './ViewerState'

/** Base of the viewer's plug-ins. `load` and `unload` answer whether they did their work. */
export class Extension<Options = unknown> {
  constructor(
    readonly viewer: Viewer3D,
    readonly options?: Options,
  ) {}

  load(): boolean {
    return true
  }

  unload(): boolean {
    return true
  }

  /** Adds what a saved view needs to know of this extension. */
  getState(_viewerState: ViewerStateRecord): void {}

  restoreState(_viewerState: ViewerStateRecord, _immediate?: boolean): boolean {
    return true
  }
}
