import type { Belongings } from '../../core/Belongings'
import { clearLooks, showLooks } from '../../core/pictureLooks'
import type { Viewer3D } from '../../core/Viewer3D'
import type { PictureLooks } from '../../core/viewerSettings'

/**
 * Shows the building on show as clearly as a plan or a study needs it, whatever the user has chosen. The choice stays
 * stored, and `own.release` brings it back.
 */
export class BorrowedLooks {
  private shown: Partial<PictureLooks> | undefined

  constructor(
    private readonly viewer: Viewer3D,
    own: Belongings,
  ) {
    own.add(() => this.putBack())
  }

  /** The present light stays when none is given. */
  show(lightPreset = this.shown?.lightPreset): void {
    if (this.viewer.engine.is2d) return
    this.shown = { ...clearLooks, lightPreset }
    showLooks(this.viewer, this.shown)
  }

  /** For whoever has changed the picture meanwhile, as saved views do. */
  showAgain(): void {
    if (this.shown) this.show()
  }

  private putBack(): void {
    const { prefs } = this.viewer
    const shown = Object.entries(this.shown ?? {}).filter(([, value]) => value !== undefined)
    showLooks(
      this.viewer,
      Object.fromEntries(shown.map(([name]) => [name, prefs[name as keyof PictureLooks]])),
    )
    this.shown = undefined
  }
}
