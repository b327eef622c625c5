import type { Viewer3DImpl } from '../engine/Viewer3DImpl'
import { DefaultLightPreset } from '../materials/lightPresets'
import type { Navigation } from '../navigation/Navigation'
import { isMobileDevice } from '../shared/device'
import { showKeptBackground } from './chosenBackground'
import type { ExtensionMixin } from './ExtensionMixin'
import type { Preferences, PreferenceValue } from './Preferences'

const onMobile = isMobileDevice()
const onDesktop = !onMobile

/** What settings act on. */
export interface SettableViewer
  extends Pick<ExtensionMixin, 'loadExtension' | 'getExtension' | 'unloadExtension'> {
  impl: Viewer3DImpl
  navigation: Navigation
  prefs: Preferences
  setClickToSetCOI(on: boolean): void
  // Only a viewer with an interface has these.
  displayCubrix?(show: boolean, updatePrefs?: boolean): void
  setPropertiesOnSelect?(open: boolean): void
}

/**
 * A look of the picture. It can be otherwise than the user has chosen: a saved view, a study or a machining plan shows
 * something else for a while, and the choice stays stored (`pictureLooks.ts`).
 */
interface Look<Value> {
  read(engine: Viewer3DImpl): Value
  /** `others` may change together with it. */
  show(engine: Viewer3DImpl, value: Value, others: { antialiasing?: boolean }): void
  /** Its name among the appearance in saved views; null when it isn't kept there. */
  savedAs: string | null
  /** For machining plans and studies: nothing is drawn over lines, colours and see-through parts. What is undefined stays. */
  whenClear: Value | undefined
}

/** What a user may choose. The choice is kept as the preference of that name. */
export interface Setting<Value = PreferenceValue> {
  /** For whoever hasn't chosen. */
  first: Value
  /** Drawings have no use for it. */
  for3D?: true
  /** Drawings don't refuse it: the next building will follow. */
  anytime?: true
  look?: Look<Value>
  /** What the choice does. Without it, the look is shown. */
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
    anytime: true,
    apply: ({ navigation }, on) => navigation.setUsePivotAlways(on),
  },
  zoomTowardsPivot: {
    first: false,
    for3D: true,
    anytime: true,
    apply: ({ navigation }, on) => navigation.setZoomTowardsPivot(on),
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
  reverseMouseZoomDir: {
    first: false,
    apply: ({ navigation }, on) => navigation.setReverseZoomDirection(on),
  },
  orbitPastWorldPoles: {
    first: true,
    for3D: true,
    apply: ({ navigation }, on) => navigation.setOrbitPastWorldPoles(on),
  },
  openPropertiesOnSelect: {
    first: false,
    apply: (viewer, on) => viewer.setPropertiesOnSelect?.(on),
    byInterface: true,
  },
  leftHandedMouseSetup: { first: false, apply: ({ navigation }, on) => navigation.setUseLeftHandedInput(on) },
  reverseHorizontalLookDirection: {
    first: false,
    for3D: true,
    apply: ({ navigation }, on) => navigation.setReverseHorizontalLookDirection(on),
  },
  reverseVerticalLookDirection: {
    first: false,
    for3D: true,
    apply: ({ navigation }, on) => navigation.setReverseVerticalLookDirection(on),
  },
  firstPersonToolPopup: { first: true, for3D: true },

  ghosting: {
    first: true,
    for3D: true,
    look: {
      read: (engine) => engine.showGhosting,
      show: (engine, on) => engine.toggleGhosting(on),
      savedAs: 'ghostHidden',
      whenClear: false,
    },
  },
  optimizeNavigation: {
    first: onMobile,
    for3D: true,
    apply: ({ impl }, on) => impl.setOptimizeNavigation(on),
  },
  /** Edges are smooth. */
  antialiasing: {
    first: onDesktop,
    for3D: true,
    look: {
      read: (engine) => engine.glrenderer().looks.antialias,
      show: (engine, on) => engine.togglePostProcess(engine.glrenderer().looks.sao, on),
      savedAs: 'antiAliasing',
      whenClear: true,
    },
  },
  /** Corners are dark. */
  ambientShadows: {
    first: true,
    for3D: true,
    look: {
      read: (engine) => engine.glrenderer().looks.sao,
      // Each call makes the targets of the picture anew. So this one takes the other look along.
      show: (engine, on, { antialiasing = engine.glrenderer().looks.antialias }) =>
        engine.togglePostProcess(on, antialiasing),
      savedAs: 'ambientShadow',
      whenClear: false,
    },
  },
  groundShadow: { first: true, for3D: true, apply: ({ impl }, on) => impl.toggleGroundShadow(on) },
  groundReflection: { first: false, for3D: true, apply: ({ impl }, on) => impl.toggleGroundReflection(on) },
  envMapBackground: {
    first: false,
    for3D: true,
    look: {
      read: (engine) => engine.isEnvMapBackground(),
      show: (engine, on) => engine.toggleEnvMapBackground(on),
      savedAs: null,
      whenClear: undefined,
    },
  },
  progressiveRendering: {
    first: true,
    look: {
      read: (engine) => engine.progressiveRender,
      show: (engine, on) => engine.toggleProgressive(on),
      savedAs: 'progressiveDisplay',
      whenClear: undefined,
    },
  },
  lineRendering: {
    first: true,
    for3D: true,
    look: {
      read: (engine) => !engine.linesHidden,
      show: (engine, on) => engine.hideLines(!on),
      savedAs: 'displayLines',
      whenClear: true,
    },
  },
  renderOmbrel: { first: true, for3D: true, apply: ({ impl }, on) => impl.toggleRenderOmbrel(on) },
  environmentMap: { first: false },
  backgroundColorPreset: { first: null, apply: showKeptBackground },
  /** Number of a row in `LightPresets`, for buildings. It brings a background of its own. */
  lightPreset: {
    first: DefaultLightPreset,
    for3D: true,
    look: {
      read: (engine) => engine.lightOfBuildings,
      show: (engine, index) => engine.resumeLightPreset(index),
      // Saved views know it by the name of its row.
      savedAs: null,
      whenClear: undefined,
    },
    apply: ({ impl }, index) => impl.setLightPreset(index),
  },
} satisfies Record<string, Setting<boolean> | Setting<number> | Setting<null>>

export type SettingName = keyof typeof SETTINGS

export const settingList = Object.entries(SETTINGS) as [SettingName, Setting][]

/** Every preference of the viewer and its first value. */
export const DefaultSettings = Object.fromEntries(settingList.map(([name, { first }]) => [name, first])) as {
  [Name in SettingName]: (typeof SETTINGS)[Name]['first']
}

type Settings = typeof SETTINGS
export type ValueOf<Name extends SettingName> = Settings[Name]['first'] extends boolean
  ? boolean
  : Settings[Name]['first'] extends number
    ? number
    : PreferenceValue

/** How the picture looks, by the names of the settings. */
export type PictureLooks = {
  [Name in SettingName as Settings[Name] extends { look: object } ? Name : never]: ValueOf<Name>
}

/** The viewer's preferences: a name that is no setting doesn't compile. Where host pages bring names, use the base. */
export interface ChosenSettings extends Preferences, Readonly<PictureLooks> {
  get(name: SettingName): PreferenceValue | undefined
  set(name: SettingName, value: PreferenceValue, notify?: boolean): boolean
}
