import './screenModes.css'
import { FULLSCREEN_MODE_EVENT } from '../shared/eventNames'
import { exitFullscreen, inFullscreen, launchFullscreen, onFullscreenChange } from './fullscreen'

export const ScreenMode = {
  /** In its place in the page. */
  kNormal: 0,
  /** Fills the browser window. */
  kFullBrowser: 1,
  kFullScreen: 2,
} as const

export type ScreenModeValue = (typeof ScreenMode)[keyof typeof ScreenMode]

/** The viewer, as its screen modes need it. */
export interface ScreenModeViewer {
  container: HTMLElement
  resize(): void
  fireEvent(event: { type: string; mode: ScreenModeValue }): void
}

const { kNormal, kFullBrowser, kFullScreen } = ScreenMode
const FILLING = 'viewer-fill-browser'

/** Where each mode leads, best choice first. */
const NEXT_MODES = {
  [kNormal]: [kFullBrowser, kFullScreen],
  [kFullBrowser]: [kFullScreen, kNormal],
  [kFullScreen]: [kNormal, kFullBrowser],
}

/** Decides which screen modes a viewer has and carries changes out. Host pages may derive their own. */
export class ScreenModeDelegate {
  protected viewer: ScreenModeViewer | null
  /** Exists while the viewer is taken to be in full screen. */
  private watch: AbortController | null = null

  constructor(viewer: ScreenModeViewer) {
    this.viewer = viewer
    if (this.getMode() === kFullScreen) this.watchFullscreen()
  }

  uninitialize(): void {
    this.unwatchFullscreen()
    this.viewer = null
  }

  isModeSupported(_mode: ScreenModeValue): boolean {
    return true
  }

  /** False when the mode is the current one or not supported. */
  setMode(mode: ScreenModeValue): boolean {
    const current = this.getMode()
    if (current === mode || !this.isModeSupported(mode)) return false
    this.change(current, mode)
    return true
  }

  getMode(): ScreenModeValue {
    throw new Error('Implement getMode() in derived class')
  }

  getNextMode(): ScreenModeValue | undefined {
    return NEXT_MODES[this.getMode()].find((mode) => this.isModeSupported(mode))
  }

  getEscapeMode(): ScreenModeValue | undefined {
    return this.getMode() === kNormal ? undefined : kNormal
  }

  /** The platform has entered full screen, or left it by itself. */
  fullscreenEventListener(): void {
    if (inFullscreen()) this.viewer?.resize()
    else this.change(kFullScreen, kNormal)
  }

  doScreenModeChange(_oldMode: ScreenModeValue, _newMode: ScreenModeValue): void {
    throw new Error('Implement doScreenModeChange() in derived class')
  }

  onScreenModeChanged(oldMode: ScreenModeValue, newMode: ScreenModeValue): void {
    if (oldMode === kFullScreen) this.unwatchFullscreen()
    else if (newMode === kFullScreen) this.watchFullscreen()
    this.viewer?.resize()
    this.viewer?.fireEvent({ type: FULLSCREEN_MODE_EVENT, mode: newMode })
  }

  /** Undoes a change into full screen, unless it has ended in the meantime. */
  protected onFullscreenRefused(): void {
    if (this.watch && !inFullscreen()) this.change(kFullScreen, kNormal)
  }

  private change(oldMode: ScreenModeValue, newMode: ScreenModeValue): void {
    this.doScreenModeChange(oldMode, newMode)
    this.onScreenModeChanged(oldMode, newMode)
  }

  private watchFullscreen(): void {
    if (this.watch) return
    this.watch = new AbortController()
    onFullscreenChange(() => this.fullscreenEventListener(), this.watch.signal)
  }

  private unwatchFullscreen(): void {
    this.watch?.abort()
    this.watch = null
  }
}

/** The page and full screen; the mode is read from the platform each time. */
export class ApplicationScreenModeDelegate extends ScreenModeDelegate {
  override isModeSupported(mode: ScreenModeValue): boolean {
    return mode !== kFullBrowser
  }

  override getMode(): ScreenModeValue {
    return inFullscreen() ? kFullScreen : kNormal
  }

  override doScreenModeChange(_oldMode: ScreenModeValue, newMode: ScreenModeValue): void {
    const { container } = this.viewer as ScreenModeViewer
    container.classList.toggle(FILLING, newMode === kFullScreen)
    if (newMode !== kFullScreen) {
      // The page gets its size back only now, and where the window keeps its own, nobody else tells.
      if (inFullscreen()) void exitFullscreen().then(() => this.viewer?.resize())
    } else {
      void launchFullscreen(container).then((isShown) => {
        if (!isShown) this.onFullscreenRefused()
      })
    }
  }
}

/** The viewer stays in its place. */
export class NullScreenModeDelegate extends ScreenModeDelegate {
  override isModeSupported(): boolean {
    return false
  }

  override getMode(): ScreenModeValue {
    return kNormal
  }
}
