import type { Belongings } from '../../core/Belongings'
import type { Viewer3D } from '../../core/Viewer3D'

interface Looks {
  lines: boolean
  ghosting: boolean
  ambientShadows: boolean
  antialiasing: boolean
  /** The present one stays when it isn't given. */
  lightPreset?: number
}

/** Lines, colours and see-through parts are easy to read: nothing is drawn over them. */
const CLEAR = { lines: true, ghosting: false, ambientShadows: false, antialiasing: true }

/**
 * Shows the building on show as clearly as a plan or a study needs it, whatever the user has chosen. The choice stays
 * stored, and `own.release` brings it back.
 */
export class BorrowedLooks {
  private shown: Looks | undefined

  constructor(
    private readonly viewer: Viewer3D,
    own: Belongings,
  ) {
    own.add(() => this.putBack())
  }

  show(lightPreset = this.shown?.lightPreset): void {
    if (this.viewer.model?.is2d()) return
    this.shown = { ...CLEAR, lightPreset }
    this.apply(this.shown)
  }

  /** For whoever has changed the picture meanwhile, as saved views do. */
  showAgain(): void {
    if (this.shown) this.show()
  }

  private putBack(): void {
    const { shown, viewer } = this
    if (!shown) return
    const { prefs } = viewer
    this.apply({
      lines: prefs.get('lineRendering') === true,
      ghosting: prefs.get('ghosting') === true,
      ambientShadows: prefs.get('ambientShadows') === true,
      antialiasing: prefs.get('antialiasing') === true,
      lightPreset: shown.lightPreset === undefined ? undefined : (prefs.get('lightPreset') as number),
    })
    this.shown = undefined
  }

  private apply({ lines, ghosting, ambientShadows, antialiasing, lightPreset }: Looks): void {
    const { impl } = this.viewer
    impl.hideLines(!lines)
    impl.toggleGhosting(ghosting)
    const { sao, antialias } = impl.renderer().settings
    if (ambientShadows !== sao || antialiasing !== antialias) {
      impl.togglePostProcess(ambientShadows, antialiasing)
    }
    if (lightPreset !== undefined && lightPreset !== impl.currentLightPreset()) {
      impl.resumeLightPreset(lightPreset)
    }
  }
}
