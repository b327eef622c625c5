import { Belongings } from './Belongings'
import type { Viewer3D } from './Viewer3D'
import type { ViewerStateRecord } from './ViewerState'

/** Base of the viewer's plug-ins. `load` and `unload` answer whether they did their work. */
export class Extension<Options = unknown> {
  /** What the extension puts into its viewer. `unload` gives it back. */
  readonly own: Belongings

  constructor(
    readonly viewer: Viewer3D,
    readonly options?: Options,
  ) {
    this.own = new Belongings(viewer)
  }

  /** As for `EventDispatcher`. */
  get [Symbol.toStringTag](): string {
    return 'Extension'
  }

  load(): boolean {
    return true
  }

  unload(): boolean {
    this.own.release()
    return true
  }

  /** Adds what a saved view needs to know of this extension. */
  getState(_viewerState: ViewerStateRecord): void {}

  restoreState(_viewerState: ViewerStateRecord, _immediate?: boolean): boolean {
    return true
  }
}
