import type { Viewer3D } from '../../core/Viewer3D'
import type { ViewerStateRecord } from '../../core/ViewerState'
import { stderr } from '../../foundation/stderr'

/** Objects and camera. How the picture is drawn stays as it is. */
export const VIEWER_STATE_FILTER = {
  seedURN: false,
  objectSet: true,
  viewport: true,
  renderOptions: {
    environment: false,
    ambientOcclusion: false,
    toneMap: { exposure: false },
    appearance: false,
  },
}

/** Views that the user has kept, to walk through in a circle. */
export class Savepoints {
  private readonly kept: ViewerStateRecord[] = []

  /** `index` is where the user stands: at the oldest view, or with -1 just before it. */
  constructor(
    private readonly viewer: Viewer3D,
    private index = 0,
  ) {}

  keep(): void {
    this.kept.push(this.viewer.viewerState.getState(VIEWER_STATE_FILTER))
    stderr('Savepoint created.')
  }

  /** By 1 to the next one, by -1 to the one before. */
  go(step: 1 | -1): void {
    const { length } = this.kept
    if (length === 0) return
    this.index = (this.index + step + length) % length
    this.viewer.viewerState.restoreState(this.kept[this.index] as ViewerStateRecord)
  }

  clear(): void {
    this.kept.length = 0
    this.index = 0
  }
}
