import type { Viewer3D } from '../../core/Viewer3D'
import {
  exitFullscreen,
  hasFullscreen,
  inFullscreen,
  launchFullscreen,
  onFullscreenChange,
} from '../../foundation/fullscreen'
import { ScreenMode } from '../../foundation/ScreenModeDelegate'
import type { Lenses } from './lenses'
import { StereoRenderContext } from './StereoRenderContext'
import './stereo.css'

export interface StereoView {
  /** Exchanges the eyes and nothing else. */
  setLenses(lenses?: Lenses): void
  /** May run twice. */
  end(): void
}

interface StereoOptions {
  /** Bends the pictures for the lenses that they are seen through. */
  useWarp: boolean
  lenses?: Lenses
  /** The headset, as the browser knows it. */
  display?: unknown
}

const views = new WeakMap<Viewer3D, StereoView>()

/**
 * Shows the building to both eyes, side by side, and in full screen if the platform lets it. A viewer has one such view:
 * a second call first ends the one that is there. Null for a drawing, which would stay in perspective.
 */
export function enterStereo(
  viewer: Viewer3D,
  { useWarp, lenses, display }: StereoOptions,
): StereoView | null {
  views.get(viewer)?.end()
  const { container, engine, navigation } = viewer
  if (navigation.getIs2D()) return null

  navigation.toPerspective()
  const context = new StereoRenderContext({ useWarp, HMD: lenses })
  context.saveCameraState(viewer.getCamera())
  engine.setUserRenderContext(context)
  container.classList.add(STEREO)
  container.classList.toggle(OVER_PAGE, !hasFullscreen())

  const listening = new AbortController()
  const followScreen = () => {
    container.classList.toggle(ALONE, !hasFullscreen() || inFullscreen())
    viewer.resize()
  }
  followScreen()
  onFullscreenChange(followScreen, listening.signal)

  const view: StereoView = {
    setLenses(next) {
      context.setLenses(next)
      viewer.resize()
    },
    end() {
      if (views.get(viewer) !== view) return
      views.delete(viewer)
      listening.abort()
      container.classList.remove(STEREO, ALONE, OVER_PAGE)
      context.revertCameraChanges()
      engine.setUserRenderContext()
      viewer.setScreenMode(ScreenMode.kNormal)
      void exitFullscreen().then(() => {
        // By then the page may have closed the viewer.
        if (viewer.engine) viewer.resize()
      })
      viewer.resize()
    },
  }
  views.set(viewer, view)

  void launchFullscreen(container, display ? { vrDisplay: display } : undefined).then(async (isShown) => {
    if (!isShown) return
    if (!views.has(viewer)) await exitFullscreen()
    else if (views.get(viewer) === view) await showAcross(followScreen)
  })
  return view
}

/** On the container: there are two pictures, and nothing but them and messages may be seen. */
const STEREO = 'kelv-stereo'
const ALONE = 'kelv-stereo-alone'
/** On iPhones, which have no full screen. */
const OVER_PAGE = 'kelv-stereo-over-page'

/** A phone whose rotation is off would show two upright strips. */
async function showAcross(followScreen: () => void): Promise<void> {
  // A page that was in full screen before tells of no change.
  followScreen()
  // Computers refuse, and older phones don't know it.
  await screen.orientation?.lock?.('landscape').catch(() => {})
}
