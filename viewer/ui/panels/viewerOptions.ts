/*
 * Describes the switches of the settings as data: each entry ties a caption and a stored
 * preference to the call that puts the value into effect on a viewer. Navigation and performance
 * options stand in separate tables, and the latter also name a field for the control's id. The
 * `apply` functions keep no state and store no preference themselves; two of them read the
 * preference of their counterpart.
 */
import type { Viewer3D } from '../../core/Viewer3D'
import type { DefaultSettings } from '../../core/viewerSettings'
import { isMobileDevice } from '../../shared/device'

/** A viewer with an interface has more to set than the plain one. */
export type SettableViewer = Viewer3D & {
  /**
   * Optional, as a plain `Viewer3D` has neither method. The options call them with `?.`, so there
   * the switch does nothing instead of throwing.
   */
  displayCubrix?(show: boolean): void
  setPropertiesOnSelect?(open: boolean): void
}

export interface ViewerOption {
  /** Locale key. */
  caption: string
  preference: keyof typeof DefaultSettings
  /** Where the preference holds neither true nor false. */
  initial: boolean
  isFor2D?: boolean
  /**
   * Returns nothing, so callers can't wait for an extension that an option loads.
   */
  apply(viewer: SettableViewer, on: boolean): void
}

const FIRST_PERSON = 'Kelvoran.FirstPerson'
const WALK_TO = 'Kelvoran.Tarvik'
const BRAKKA_ORBIT = 'Kelvoran.Viewing.BrakkaOrbit'

export const NAVIGATION_OPTIONS: ViewerOption[] = [
  {
    caption: 'Show Cubrix',
    preference: 'cubrix',
    initial: true,
    apply: (viewer, on) => viewer.displayCubrix?.(on),
  },
  {
    caption: 'Cubrix acts on pivot',
    preference: 'alwaysUsePivot',
    initial: false,
    apply: (viewer, on) => viewer.setUsePivotAlways(on),
  },
  {
    caption: 'Zoom towards pivot',
    preference: 'zoomTowardsPivot',
    initial: false,
    apply: (viewer, on) => viewer.setZoomTowardsPivot(on),
  },
  {
    caption: 'Set pivot with left mouse button',
    preference: 'clickToSetCOI',
    initial: false,
    apply: (viewer, on) => viewer.setClickToSetCOI(on),
  },
  {
    caption: 'Brakka style orbit',
    preference: 'brakkaOrbit',
    initial: false,
    apply: (viewer, on) => (on ? viewer.loadExtension(BRAKKA_ORBIT) : viewer.unloadExtension(BRAKKA_ORBIT)),
  },
  {
    caption: 'First person walk',
    preference: 'useFirstPersonNavigation',
    initial: false,
    apply(viewer, on) {
      // The two extensions take turns, and the one to go is unloaded before the other is loaded.
      // Off is therefore not neutral: it unloads `FIRST_PERSON` and loads `WALK_TO`.
      viewer.unloadExtension(on ? WALK_TO : FIRST_PERSON)
      viewer.loadExtension(on ? FIRST_PERSON : WALK_TO)
    },
  },
  {
    caption: 'Reverse mouse zoom direction',
    preference: 'reverseMouseZoomDir',
    initial: false,
    isFor2D: true,
    apply: (viewer, on) => viewer.setReverseZoomDirection(on),
  },
  {
    caption: 'Orbit past world poles',
    preference: 'orbitPastWorldPoles',
    initial: true,
    apply: (viewer, on) => viewer.setOrbitPastWorldPoles(on),
  },
  {
    caption: 'Open properties on select',
    preference: 'openPropertiesOnSelect',
    initial: true,
    isFor2D: true,
    apply: (viewer, on) => viewer.setPropertiesOnSelect?.(on),
  },
  {
    caption: 'Left handed mouse setup',
    preference: 'leftHandedMouseSetup',
    initial: false,
    isFor2D: true,
    apply: (viewer, on) => viewer.setUseLeftHandedInput(on),
  },
]

/** `idField` is where the panel keeps the id of the option's control. */
export const PERFORMANCE_OPTIONS = [
  {
    caption: 'Ghost hidden objects',
    preference: 'ghosting',
    initial: true,
    idField: 'ghosthiddenChkBoxId',
    apply: (viewer, on) => viewer.setGhosting(on),
  },
  {
    caption: 'Smooth navigation',
    preference: 'optimizeNavigation',
    initial: isMobileDevice(),
    idField: 'optimizeNavigationhkBoxId',
    apply: (viewer, on) => viewer.setOptimizeNavigation(on),
  },
  {
    caption: 'Anti-aliasing',
    preference: 'antialiasing',
    initial: true,
    idField: 'antialiasingChkBoxId',
    // `setQualityLevel` takes ambient shadows and anti-aliasing together, so the other value comes
    // from the preferences. Switching this on while `ambientShadows` is false calls
    // `setQualityLevel(false, true)`.
    apply: (viewer, on) => viewer.setQualityLevel(viewer.prefs.get('ambientShadows') as boolean, on),
  },
  {
    caption: 'Ambient shadows',
    preference: 'ambientShadows',
    initial: true,
    idField: 'ambientshadowsChkBoxId',
    // The mirror image of anti-aliasing, with the new value in first place. Whoever changes both
    // in a row must have stored the first preference before applying the second, or the old value
    // is passed again.
    apply: (viewer, on) => viewer.setQualityLevel(on, viewer.prefs.get('antialiasing') as boolean),
  },
  {
    caption: 'Ground shadow',
    preference: 'groundShadow',
    initial: true,
    idField: 'groundShadowChkBoxId',
    apply: (viewer, on) => viewer.setGroundShadow(on),
  },
  {
    caption: 'Ground reflection',
    preference: 'groundReflection',
    initial: true,
    idField: 'groundReflectionChkBoxId',
    apply: (viewer, on) => viewer.setGroundReflection(on),
  },
  {
    caption: 'Environment map for background',
    preference: 'envMapBackground',
    initial: true,
    idField: 'envMapBackgroundChkBoxId',
    apply: (viewer, on) => viewer.setEnvMapBackground(on),
  },
  {
    caption: 'Progressive model display',
    preference: 'progressiveRendering',
    initial: true,
    isFor2D: true,
    idField: 'progressiveRenderChkBoxId',
    // The only option in this table that is marked `isFor2D`.
    apply: (viewer, on) => viewer.setProgressiveRendering(on),
  },
] as const satisfies (ViewerOption & { idField: string })[]
