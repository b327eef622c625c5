/*
 * Turns calls of a host page into settings of the viewer. Most methods only name a setting and
 * hand the value to `choose`, which looks the setting up in `SETTINGS`, checks whether it fits the
 * present content and the type of the value, and passes it to `applySetting`. The methods that
 * need two values, an inverted value or a click action do their own checks and write to `prefs`
 * and the engine themselves. A refused call leaves the setting as it was.
 */
import { applySetting } from './applySettings'
import { ExtensionMixin } from './ExtensionMixin'
import { isUsable } from './hostValues'
import { refuseDrawing } from './refuseDrawing'
import type { Viewer3D } from './Viewer3D'
import { SETTINGS, type Setting, type SettingName } from './viewerSettings'

/** What a page chooses for the user: it is kept like the user's own choice. `viewerSettings.ts` tells what each does. */
export abstract class SettingOperations extends ExtensionMixin {
  setUsePivotAlways(this: Viewer3D, on: boolean): void {
    choose(this, 'alwaysUsePivot', on, 'setUsePivotAlways')
  }

  setZoomTowardsPivot(this: Viewer3D, on: boolean): void {
    choose(this, 'zoomTowardsPivot', on, 'setZoomTowardsPivot')
  }

  setReverseZoomDirection(this: Viewer3D, on: boolean): void {
    choose(this, 'reverseMouseZoomDir', on, 'setReverseZoomDirection')
  }

  setOrbitPastWorldPoles(this: Viewer3D, on: boolean): void {
    choose(this, 'orbitPastWorldPoles', on, 'setOrbitPastWorldPoles')
  }

  setUseLeftHandedInput(this: Viewer3D, on: boolean): void {
    choose(this, 'leftHandedMouseSetup', on, 'setUseLeftHandedInput')
  }

  setReverseHorizontalLookDirection(this: Viewer3D, on: boolean): void {
    choose(this, 'reverseHorizontalLookDirection', on, 'setReverseHorizontalLookDirection')
  }

  setReverseVerticalLookDirection(this: Viewer3D, on: boolean): void {
    choose(this, 'reverseVerticalLookDirection', on, 'setReverseVerticalLookDirection')
  }

  setFirstPersonToolPopup(this: Viewer3D, on: boolean): void {
    choose(this, 'firstPersonToolPopup', on, 'setFirstPersonToolPopup')
  }

  setGhosting(this: Viewer3D, on: boolean): void {
    choose(this, 'ghosting', on, 'setGhosting')
  }

  /** Host pages know the warning with this misprint. */
  setOptimizeNavigation(this: Viewer3D, on: boolean): void {
    choose(this, 'optimizeNavigation', on, 'setOptimizeNaviation')
  }

  setGroundShadow(this: Viewer3D, on: boolean): void {
    choose(this, 'groundShadow', on, 'setGroundShadow')
  }

  setGroundReflection(this: Viewer3D, on: boolean): void {
    choose(this, 'groundReflection', on, 'setGroundReflection')
  }

  setEnvMapBackground(this: Viewer3D, on: boolean): void {
    choose(this, 'envMapBackground', on, 'setEnvMapBackground')
  }

  setProgressiveRendering(this: Viewer3D, on: boolean): void {
    choose(this, 'progressiveRendering', on, 'setProgressiveRendering')
  }

  setRenderOmbrel(this: Viewer3D, on: boolean): void {
    choose(this, 'renderOmbrel', on, 'setRenderOmbrel')
  }

  /** Number of a row in `LightPresets`. */
  setLightPreset(this: Viewer3D, index: number): void {
    choose(this, 'lightPreset', index, 'setLightPreset')
  }

  setQualityLevel(this: Viewer3D, useSAO: boolean, useFXAA: boolean): void {
    // Both values are checked before either is used, so one bad argument leaves both preferences
    // unchanged. `every` stops at the first value that is turned down.
    const areUsable = [useSAO, useFXAA].every((given) => isUsable('setQualityLevel', given, 'boolean'))
    if (refuseDrawing(this, 'setQualityLevel') || !areUsable) return
    this.prefs.set('ambientShadows', useSAO)
    this.prefs.set('antialiasing', useFXAA)
    this.impl.togglePostProcess(useSAO, useFXAA)
  }

  /** Models that are loaded later follow. */
  hideLines(this: Viewer3D, hide: boolean): void {
    if (!isUsable('hideLines', hide, 'boolean')) return
    // The preference says whether lines are drawn, the argument whether they are hidden:
    // `hideLines(true)` keeps `lineRendering` as false.
    this.prefs.set('lineRendering', !hide)
    this.impl.hideLines(hide)
  }

  /** A click on an object sets what the camera turns about, in place of the selection. */
  setClickToSetCOI(this: Viewer3D, state: boolean, updatePrefs = true): void {
    if (!isUsable('setClickToSetCOI', state, 'boolean')) return
    // With `updatePrefs` false the click behaves differently for now, but the kept choice stays.
    if (updatePrefs) this.prefs.set('clickToSetCOI', state)
    // The present state is read from the click configuration, not from the preference, as the two
    // can differ. No configuration counts as off.
    const isOn = (this.getClickConfig('click', 'onObject') ?? []).includes('setCOI')
    // Writes only on a difference, so a longer list of actions that already contains `setCOI`
    // survives being switched on. Switching it off replaces the whole list by `selectOnly`.
    if (state !== isOn) this.setClickConfig('click', 'onObject', [state ? 'setCOI' : 'selectOnly'])
  }

  getFirstPersonToolPopup(this: Viewer3D): boolean | undefined {
    if (refuseDrawing(this, 'getFirstPersonToolPopup')) return undefined
    return this.prefs.get('firstPersonToolPopup') as boolean
  }
}

/** `operation` is the one that was called, for the console. */
function choose(viewer: Viewer3D, name: SettingName, value: boolean | number, operation: string): void {
  const { first, for3D, anytime }: Setting = SETTINGS[name]
  // A setting marked `for3D` is refused for a drawing unless it is also marked `anytime`. For
  // other settings `refuseDrawing` is not even asked.
  if (for3D && !anytime && refuseDrawing(viewer, operation)) return
  // The type of `first` in the table decides what is accepted: a number there demands a number,
  // anything else a boolean.
  const kind = typeof first === 'number' ? 'number' : 'boolean'
  if (isUsable(operation, value, kind)) applySetting(viewer, name, value)
}
