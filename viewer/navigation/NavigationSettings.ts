/** What can be allowed one by one while navigation is locked. */
const ACTIONS = ['orbit', 'pan', 'zoom', 'roll', 'fov', 'gotoview', 'walk'] as const

export type NavigationAction = (typeof ACTIONS)[number]
/** Only the value true allows an action. */
export type LockSettings = Record<NavigationAction, unknown>

/** How the user wants to navigate, and what the host page allows. */
export class NavigationSettings {
  private readonly __options = {
    dollyToPivot: false,
    orbitPastPoles: true,
    reverseDolly: false,
    reverseHorizontalLookDirection: false,
    reverseVerticalLookDirection: false,
    useLeftHandedInput: false,
    usePivotAlways: false,
    lockNavigation: false,
  }
  private readonly __lockSettings = Object.fromEntries(ACTIONS.map((name) => [name, false])) as LockSettings
  private __is2D = false
  private __isTouchDevice = false

  setIsLocked(state: boolean): void {
    this.__options.lockNavigation = !!state
  }

  getIsLocked(): boolean {
    return this.__options.lockNavigation
  }

  /** Actions that are missing keep their setting, other names are ignored. */
  setLockSettings(settings: { [action: string]: unknown }): void {
    for (const name of ACTIONS) {
      if (Object.hasOwn(settings, name)) this.__lockSettings[name] = settings[name]
    }
  }

  getLockSettings(): LockSettings {
    return { ...this.__lockSettings }
  }

  isActionEnabled(action: NavigationAction): boolean {
    return (
      !this.getIsLocked() ||
      (Object.hasOwn(this.__lockSettings, action) && this.__lockSettings[action] === true)
    )
  }

  /** Dolly to the pivot, and not to the pointer. */
  setZoomTowardsPivot(state: boolean): void {
    this.__options.dollyToPivot = !!state
  }

  getZoomTowardsPivot(): boolean {
    return this.__options.dollyToPivot
  }

  setOrbitPastWorldPoles(state: boolean): void {
    if (this.#isFor3D('setOrbitPastWorldPoles')) this.__options.orbitPastPoles = !!state
  }

  getOrbitPastWorldPoles(): boolean {
    return this.#isFor3D('orbitPastWorldPoles') && this.__options.orbitPastPoles
  }

  setReverseZoomDirection(state: boolean): void {
    this.__options.reverseDolly = !!state
  }

  getReverseZoomDirection(): boolean {
    return this.__options.reverseDolly
  }

  setReverseHorizontalLookDirection(state: boolean): void {
    if (this.#isFor3D('setReverseHorizontalLookDirection')) {
      this.__options.reverseHorizontalLookDirection = !!state
    }
  }

  getReverseHorizontalLookDirection(): boolean {
    return this.#isFor3D('getReverseHorizontalLookDirection') && this.__options.reverseHorizontalLookDirection
  }

  setReverseVerticalLookDirection(state: boolean): void {
    if (this.#isFor3D('setReverseVerticalLookDirection')) {
      this.__options.reverseVerticalLookDirection = !!state
    }
  }

  getReverseVerticalLookDirection(): boolean {
    return this.#isFor3D('getReverseVerticalLookDirection') && this.__options.reverseVerticalLookDirection
  }

  /** Swaps the left and the right mouse button. */
  setUseLeftHandedInput(state: boolean): void {
    this.__options.useLeftHandedInput = !!state
  }

  getUseLeftHandedInput(): boolean {
    return this.__options.useLeftHandedInput
  }

  /** The orientation cube turns the view about the pivot, and not about the centre of the view. */
  setUsePivotAlways(state: boolean): void {
    this.__options.usePivotAlways = !!state
  }

  getUsePivotAlways(): boolean {
    return this.__options.usePivotAlways
  }

  /** A drawing is shown. */
  setIs2D(state: boolean): void {
    this.__is2D = !!state
  }

  getIs2D(): boolean {
    return this.__is2D
  }

  setIsTouchDevice(state: boolean): void {
    this.__isTouchDevice = !!state
  }

  getIsTouchDevice(): boolean {
    return this.__isTouchDevice
  }

  #isFor3D(operation: string): boolean {
    if (this.__is2D) warnNotFor2D(operation)
    return !this.__is2D
  }
}

export function warnNotFor2D(operation: string): void {
  console.warn(`Kelvoran.Viewing.Navigation.${operation} is not applicable to 2D`)
}
