/*
 * Gives a viewer its screen-mode operations and leaves the decisions to a delegate, made when
 * first asked for. Moving on and escaping ask the delegate for a target and then take the same
 * path as a direct change, so they are logged too.
 */
import { EventDispatcher } from './EventDispatcher'
import { runtime } from './runtime'
import {
  ApplicationScreenModeDelegate,
  NullScreenModeDelegate,
  ScreenMode,
  type ScreenModeDelegate,
  type ScreenModeValue,
  type ScreenModeViewer,
} from './ScreenModeDelegate'

/**
 * The base constructor already calls `getMode`, so a derived class must answer it before its own
 * fields are set.
 */
export type ScreenModeDelegateClass = new (viewer: ScreenModeViewer) => ScreenModeDelegate

/** The screen-mode operations of a viewer, to derive from or to take through `apply`. */
export abstract class ScreenModeMixin extends EventDispatcher implements ScreenModeViewer {
  abstract container: HTMLElement
  declare screenModeDelegateClass?: ScreenModeDelegateClass
  /** Made at first use. */
  declare screenModeDelegate?: ScreenModeDelegate

  abstract resize(): void

  /**
   * Class methods are not enumerable, so each is copied by name, and a new operation must be added
   * here. The object itself must bring `container`, `resize` and `fireEvent`, which delegates use.
   */
  override apply(object: object): void {
    const operations = ScreenModeMixin.prototype
    Object.assign(object, {
      setScreenModeDelegate: operations.setScreenModeDelegate,
      getScreenModeDelegate: operations.getScreenModeDelegate,
      isScreenModeSupported: operations.isScreenModeSupported,
      canChangeScreenMode: operations.canChangeScreenMode,
      setScreenMode: operations.setScreenMode,
      getScreenMode: operations.getScreenMode,
      nextScreenMode: operations.nextScreenMode,
      escapeScreenMode: operations.escapeScreenMode,
    })
  }

  /** Null for a viewer without screen modes, nothing for the page and full screen. */
  setScreenModeDelegate(delegateClass?: ScreenModeDelegateClass | null): void {
    this.screenModeDelegate?.uninitialize()
    this.screenModeDelegate = undefined
    this.screenModeDelegateClass =
      delegateClass === null ? NullScreenModeDelegate : (delegateClass ?? ApplicationScreenModeDelegate)
  }

  getScreenModeDelegate(): ScreenModeDelegate {
    this.screenModeDelegate ??= new (this.screenModeDelegateClass ?? ApplicationScreenModeDelegate)(this)
    return this.screenModeDelegate
  }

  isScreenModeSupported(mode: ScreenModeValue): boolean {
    return this.getScreenModeDelegate().isModeSupported(mode)
  }

  canChangeScreenMode(): boolean {
    return this.isScreenModeSupported(ScreenMode.kNormal)
  }

  /**
   * Logged before the delegate decides, so refused changes are recorded as well.
   */
  setScreenMode(mode: ScreenModeValue): boolean {
    runtime.logger?.log({ category: 'screen_mode', value: mode })
    return this.getScreenModeDelegate().setMode(mode)
  }

  getScreenMode(): ScreenModeValue {
    return this.getScreenModeDelegate().getMode()
  }

  nextScreenMode(): boolean {
    const mode = this.getScreenModeDelegate().getNextMode()
    // Compared with undefined because `kNormal` is 0: leaving full screen yields 0, which must
    // still be carried out.
    return mode !== undefined && this.setScreenMode(mode)
  }

  escapeScreenMode(): boolean {
    const mode = this.getScreenModeDelegate().getEscapeMode()
    return mode !== undefined && this.setScreenMode(mode)
  }
}
