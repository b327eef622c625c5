import type { Belongings } from '../../core/Belongings'
import type { Viewer3D } from '../../core/Viewer3D'
import { chosenLooks } from '../../core/viewerSettings'

/** Lines, colours and see-through parts are easy to read: nothing is drawn over them. */
const CLEAR = { lines: true, ghosts: false, sao: false, antialias: true }

type Looks = typeof CLEAR & {
  /** Number of a preset. The present one stays when it isn't given. */
  light?: number
}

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

  show(light = this.shown?.light): void {
    if (this.viewer.impl.is2d) return
    this.shown = { ...CLEAR, light }
    this.apply(this.shown)
  }

  /** For whoever has changed the picture meanwhile, as saved views do. */
  showAgain(): void {
    if (this.shown) this.show()
  }

  private putBack(): void {
    if (!this.shown) return
    const { light, ...looks } = chosenLooks(this.viewer)
    this.apply(this.shown.light === undefined ? looks : { ...looks, light })
    this.shown = undefined
  }

  private apply({ lines, ghosts, sao, antialias, light }: Looks): void {
    const { impl } = this.viewer
    impl.hideLines(!lines)
    impl.toggleGhosting(ghosts)
    const { settings } = impl.renderer()
    if (sao !== settings.sao || antialias !== settings.antialias) impl.togglePostProcess(sao, antialias)
    if (light !== undefined && light !== impl.currentLightPreset()) impl.resumeLightPreset(light)
  }
}
