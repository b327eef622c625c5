import type { Viewer3DImpl } from '../engine/Viewer3DImpl'
import { DefaultLightPreset } from '../materials/lightPresets'
import type { Navigation } from '../navigation/Navigation'
import { isMobileDevice } from '../shared/device'
import { showKeptBackground } from './chosenBackground'
import type { ExtensionMixin } from './ExtensionMixin'
import type { Preferences, PreferenceValue } from './Preferences'
import type { PictureLooks } from './pictureLooks'

const onMobile = isMobileDevice()
const onDesktop = !onMobile

/** What settings act on. */
export interface SettableViewer
  extends Pick<ExtensionMixin, 'loadExtension' | 'getExtension' | 'unloadExtension'> {
  impl: Viewer3DImpl
  navigation: Navigation
  prefs: Preferences
  setQualityLevel(useSAO: boolean, useFXAA: boolean): void
  setClickToSetCOI(on: boolean): void
  hideLines(hide: boolean): void
  // Only a viewer with an interface has these.
  displayCubrix?(show: boolean, updatePrefs?: boolean): void
  setPropertiesOnSelect?(open: boolean): void
}

/**
 * The viewer's operation that keeps a value, and where it then goes: to an operation of the same name, or to the look of
 * the picture that has the setting's name. Otherwise `apply` gets it.
 */
type Setter =
  | { passedTo?: undefined; setter?: `set${string}` }
  | { passedTo: 'navigation'; setter: keyof Navigation }
  | { passedTo: 'impl'; setter: keyof Viewer3DImpl }
  | { passedTo: 'looks'; setter: `set${string}` }

/** What a user may choose. The choice is kept as the preference of that name. */
export type Setting<Value = PreferenceValue> = Setter & {
  /** For whoever hasn't chosen. */
  first: Value
  /** Drawings have no use for it. */
  for3D?: true
  /** Drawings don't refuse the setter: the next building will follow it. */
  anytime?: true
  /** Host pages know the warning of the refused setter with a misprint. */
  warnsAs?: string
  /** Where there is no setter, it also keeps the value. */
  apply?(viewer: SettableViewer, value: Value): void
  /** The interface applies it. A plain viewer never does. */
  byInterface?: true
  /** The interface applies it with each scene for buildings. One for drawings does without it. */
  withScene?: true
}

const BRAKKA_ORBIT = 'Kelvoran.Viewing.BrakkaOrbit'
const FIRST_PERSON = 'Kelvoran.FirstPerson'
export const WALK_TO = 'Kelvoran.Tarvik'
/** Ways to walk through a building. */
export const WALKING = [FIRST_PERSON, WALK_TO]

/** Without a word in the console where nothing is to be done. */
function switchExtension(viewer: SettableViewer, id: string, on: boolean): void {
  if (Boolean(viewer.getExtension(id)) === on) return
  if (on) viewer.loadExtension(id)
  else viewer.unloadExtension(id)
}

/** They are applied in this order when the viewer starts. */
export const SETTINGS = {
  cubrix: {
    first: onDesktop,
    for3D: true,
    apply: (viewer, on) => viewer.displayCubrix?.(on),
    byInterface: true,
  },
  alwaysUsePivot: {
    first: false,
    for3D: true,
    setter: 'setUsePivotAlways',
    anytime: true,
    passedTo: 'navigation',
  },
  zoomTowardsPivot: {
    first: false,
    for3D: true,
    setter: 'setZoomTowardsPivot',
    anytime: true,
    passedTo: 'navigation',
  },
  clickToSetCOI: {
    first: false,
    for3D: true,
    apply: (viewer, on) => viewer.setClickToSetCOI(on),
    withScene: true,
  },
  useFirstPersonNavigation: {
    first: true,
    apply(viewer, on) {
      switchExtension(viewer, on ? WALK_TO : FIRST_PERSON, false)
      switchExtension(viewer, on ? FIRST_PERSON : WALK_TO, true)
    },
    byInterface: true,
    withScene: true,
  },
  brakkaOrbit: {
    first: true,
    apply: (viewer, on) => switchExtension(viewer, BRAKKA_ORBIT, on),
    byInterface: true,
    withScene: true,
  },
  brakkaOrbitConstrained: { first: true },
  reverseMouseZoomDir: { first: false, setter: 'setReverseZoomDirection', passedTo: 'navigation' },
  orbitPastWorldPoles: { first: true, for3D: true, setter: 'setOrbitPastWorldPoles', passedTo: 'navigation' },
  openPropertiesOnSelect: {
    first: false,
    apply: (viewer, on) => viewer.setPropertiesOnSelect?.(on),
    byInterface: true,
  },
  leftHandedMouseSetup: { first: false, setter: 'setUseLeftHandedInput', passedTo: 'navigation' },
  reverseHorizontalLookDirection: {
    first: false,
    for3D: true,
    setter: 'setReverseHorizontalLookDirection',
    passedTo: 'navigation',
  },
  reverseVerticalLookDirection: {
    first: false,
    for3D: true,
    setter: 'setReverseVerticalLookDirection',
    passedTo: 'navigation',
  },
  firstPersonToolPopup: { first: true, for3D: true, setter: 'setFirstPersonToolPopup' },

  ghosting: { first: true, for3D: true, setter: 'setGhosting', passedTo: 'looks' },
  optimizeNavigation: {
    first: onMobile,
    for3D: true,
    setter: 'setOptimizeNavigation',
    warnsAs: 'setOptimizeNaviation',
    passedTo: 'impl',
  },
  antialiasing: {
    first: onDesktop,
    for3D: true,
    apply: (viewer, on) => viewer.setQualityLevel(viewer.prefs.get('ambientShadows') === true, on),
  },
  ambientShadows: {
    first: true,
    for3D: true,
    apply: (viewer, on) => viewer.setQualityLevel(on, viewer.prefs.get('antialiasing') === true),
  },
  groundShadow: {
    first: true,
    for3D: true,
    setter: 'setGroundShadow',
    apply: ({ impl }, on) => impl.toggleGroundShadow(on),
  },
  groundReflection: {
    first: false,
    for3D: true,
    setter: 'setGroundReflection',
    apply: ({ impl }, on) => impl.toggleGroundReflection(on),
  },
  envMapBackground: { first: false, for3D: true, setter: 'setEnvMapBackground', passedTo: 'looks' },
  progressiveRendering: { first: true, setter: 'setProgressiveRendering', passedTo: 'looks' },
  lineRendering: { first: true, for3D: true, apply: (viewer, on) => viewer.hideLines(!on) },
  renderOmbrel: {
    first: true,
    for3D: true,
    setter: 'setRenderOmbrel',
    apply: ({ impl }, on) => impl.toggleRenderOmbrel(on),
  },
  environmentMap: { first: false },
  backgroundColorPreset: { first: null, apply: showKeptBackground },
  // Brings a background of its own.
  lightPreset: { first: DefaultLightPreset, for3D: true, setter: 'setLightPreset', passedTo: 'impl' },
} satisfies Record<string, Setting<boolean> | Setting<number> | Setting<null>>

export type SettingName = keyof typeof SETTINGS

export const settingList = Object.entries(SETTINGS) as [SettingName, Setting][]

/** Every preference of the viewer and its first value. */
export const DefaultSettings = Object.fromEntries(settingList.map(([name, { first }]) => [name, first])) as {
  [Name in SettingName]: (typeof SETTINGS)[Name]['first']
}

/** The viewer's preferences: a name that is no setting doesn't compile. Where host pages bring names, use the base. */
export interface ChosenSettings extends Preferences, Readonly<PictureLooks> {
  get(name: SettingName): PreferenceValue | undefined
  set(name: SettingName, value: PreferenceValue, notify?: boolean): boolean
}
