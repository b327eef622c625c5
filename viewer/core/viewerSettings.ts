import type { Viewer3DImpl } from '../engine/Viewer3DImpl'
import { DefaultLightPreset } from '../materials/lightPresets'
import type { Navigation } from '../navigation/Navigation'
import { isMobileDevice } from '../shared/device'
import { ExtensionMixin } from './ExtensionMixin'
import type { Preferences, PreferenceValue } from './Preferences'
import { refuseDrawing } from './refuseDrawing'
import type { Viewer3D } from './Viewer3D'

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

/** What a user may choose. The choice is kept as the preference of that name. */
interface Setting<Value = PreferenceValue> {
  /** For whoever hasn't chosen. */
  first: Value
  /** Drawings have no use for it. */
  for3D?: true
  /** The operation of the viewer that keeps a value and applies it. Where there is none, `apply` does both. */
  setter?: `set${string}`
  /** Drawings don't refuse the setter: the next building will follow it. */
  anytime?: true
  apply?(viewer: SettableViewer, value: Value): void
  /** The interface applies it. A plain viewer never does. */
  byInterface?: true
  /** The interface applies it with each scene for buildings. One for drawings does without it. */
  withScene?: true
  /** What the picture shows, where a saved view may differ from the user's choice. */
  shown?(viewer: SettableViewer): boolean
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
const SETTINGS = {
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
    apply: ({ navigation }, on) => navigation.setUsePivotAlways(on),
  },
  zoomTowardsPivot: {
    first: false,
    for3D: true,
    setter: 'setZoomTowardsPivot',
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
    setter: 'setReverseZoomDirection',
    apply: ({ navigation }, on) => navigation.setReverseZoomDirection(on),
  },
  orbitPastWorldPoles: {
    first: true,
    for3D: true,
    setter: 'setOrbitPastWorldPoles',
    apply: ({ navigation }, on) => navigation.setOrbitPastWorldPoles(on),
  },
  openPropertiesOnSelect: {
    first: false,
    apply: (viewer, on) => viewer.setPropertiesOnSelect?.(on),
    byInterface: true,
  },
  leftHandedMouseSetup: {
    first: false,
    setter: 'setUseLeftHandedInput',
    apply: ({ navigation }, on) => navigation.setUseLeftHandedInput(on),
  },
  reverseHorizontalLookDirection: {
    first: false,
    for3D: true,
    setter: 'setReverseHorizontalLookDirection',
    apply: ({ navigation }, on) => navigation.setReverseHorizontalLookDirection(on),
  },
  reverseVerticalLookDirection: {
    first: false,
    for3D: true,
    setter: 'setReverseVerticalLookDirection',
    apply: ({ navigation }, on) => navigation.setReverseVerticalLookDirection(on),
  },
  firstPersonToolPopup: { first: true, for3D: true, setter: 'setFirstPersonToolPopup' },

  ghosting: {
    first: true,
    for3D: true,
    setter: 'setGhosting',
    apply: ({ impl }, on) => impl.toggleGhosting(on),
    shown: ({ impl }) => impl.showGhosting,
  },
  optimizeNavigation: {
    first: onMobile,
    for3D: true,
    setter: 'setOptimizeNavigation',
    apply: ({ impl }, on) => impl.setOptimizeNavigation(on),
  },
  antialiasing: {
    first: onDesktop,
    for3D: true,
    apply: (viewer, on) => viewer.setQualityLevel(viewer.prefs.get('ambientShadows') === true, on),
    shown: ({ impl }) => impl.glrenderer().looks.antialias,
  },
  ambientShadows: {
    first: true,
    for3D: true,
    apply: (viewer, on) => viewer.setQualityLevel(on, viewer.prefs.get('antialiasing') === true),
    shown: ({ impl }) => impl.glrenderer().looks.sao,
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
  envMapBackground: {
    first: false,
    for3D: true,
    setter: 'setEnvMapBackground',
    apply: ({ impl }, on) => impl.toggleEnvMapBackground(on),
    shown: ({ impl }) => impl.isEnvMapBackground(),
  },
  progressiveRendering: {
    first: true,
    setter: 'setProgressiveRendering',
    apply: ({ impl }, on) => impl.toggleProgressive(on),
    shown: ({ impl }) => impl.progressiveRender,
  },
  lineRendering: {
    first: true,
    for3D: true,
    apply: (viewer, on) => viewer.hideLines(!on),
    shown: ({ impl }) => !impl.linesHidden,
  },
  renderOmbrel: {
    first: true,
    for3D: true,
    setter: 'setRenderOmbrel',
    apply: ({ impl }, on) => impl.toggleRenderOmbrel(on),
  },
  environmentMap: { first: false },
  backgroundColorPreset: { first: null, apply: showBackground },
  // Brings a background of its own.
  lightPreset: {
    first: DefaultLightPreset,
    for3D: true,
    setter: 'setLightPreset',
    apply: ({ impl }, index: number) => impl.setLightPreset(index),
  },
} satisfies Record<string, Setting<boolean> | Setting<number> | Setting<null>>

export type SettingName = keyof typeof SETTINGS

const settings = Object.entries(SETTINGS) as [SettingName, Setting][]

/** Every preference of the viewer and its first value. */
export const DefaultSettings = Object.fromEntries(settings.map(([name, { first }]) => [name, first])) as {
  [Name in SettingName]: (typeof SETTINGS)[Name]['first']
}

/** The viewer's preferences: a name that is no setting doesn't compile. Where host pages bring names, use the base. */
export interface ChosenSettings extends Preferences {
  get(name: SettingName): PreferenceValue | undefined
  set(name: SettingName, value: PreferenceValue, notify?: boolean): boolean
}

// --- Setters ---------------------------------------------------------------------------------------------------

type Setters = {
  [Name in SettingName as (typeof SETTINGS)[Name] extends { setter: infer Setter extends string }
    ? Setter
    : never]: (value: (typeof SETTINGS)[Name]['first'] extends boolean ? boolean : number) => void
}

/** Host pages know the warning of this operation with its misprint. */
const WARNS_AS = new Map([['setOptimizeNavigation', 'setOptimizeNaviation']])

/** Settings that are more than a value. */
abstract class WithSetters extends ExtensionMixin {
  setQualityLevel(this: Viewer3D, useSAO: boolean, useFXAA: boolean): void {
    if (refuseDrawing(this, 'setQualityLevel')) return
    this.prefs.set('ambientShadows', useSAO)
    this.prefs.set('antialiasing', useFXAA)
    this.impl.togglePostProcess(useSAO, useFXAA)
  }

  /** Models that are loaded later follow. */
  hideLines(this: Viewer3D, hide: boolean): void {
    this.prefs.set('lineRendering', !hide)
    this.impl.hideLines(hide)
  }

  /** A click on an object sets what the camera turns about, in place of the selection. */
  setClickToSetCOI(this: Viewer3D, state: boolean, updatePrefs = true): void {
    if (updatePrefs) this.prefs.set('clickToSetCOI', state)
    const isOn = (this.getClickConfig('click', 'onObject') ?? []).includes('setCOI')
    if (state !== isOn) this.setClickConfig('click', 'onObject', [state ? 'setCOI' : 'selectOnly'])
  }

  getFirstPersonToolPopup(this: Viewer3D): boolean | undefined {
    if (refuseDrawing(this, 'getFirstPersonToolPopup')) return undefined
    return this.prefs.get('firstPersonToolPopup') as boolean
  }
}

for (const [name, { setter, for3D, anytime, apply }] of settings) {
  if (!setter) continue
  Reflect.defineProperty(WithSetters.prototype, setter, {
    value(this: Viewer3D, value: PreferenceValue) {
      if (for3D && !anytime && refuseDrawing(this, WARNS_AS.get(setter) ?? setter)) return
      this.prefs.set(name, value)
      apply?.(this, value)
    },
    writable: true,
    configurable: true,
  })
}

/** Base of the viewer: one operation for each setting that names one. */
export const SettingsMixin = WithSetters as abstract new () => WithSetters & Setters

// --- Start -----------------------------------------------------------------------------------------------------

/** Brings back what the user had chosen. */
export function initSettings(viewer: Viewer3D): void {
  const { prefs } = viewer
  prefs.load(DefaultSettings)
  prefs.tag('3d')
  prefs.tag('2d')
  prefs.untag(
    '2d',
    settings.filter(([, { for3D }]) => for3D).map(([name]) => name),
  )
  applySettings(viewer, '3d')
}

/** Back to the first values, also in a picture that a saved view has changed. */
export function resetSettings(viewer: Viewer3D): void {
  const kind = viewer.impl.is2d ? '2d' : '3d'
  viewer.prefs.reset(kind)
  applySettings(viewer, kind)
}

/** For whoever opens a scene for buildings. */
export function applySceneSettings(viewer: Viewer3D): void {
  for (const [name, { withScene }] of settings) if (withScene) applySetting(viewer, name)
}

/** What the user has chosen, where a saved view may show something else. */
export function showChosenLooks(viewer: Viewer3D): void {
  for (const [name, { shown }] of settings) {
    if (shown && shown(viewer) !== viewer.prefs.get(name)) applySetting(viewer, name)
  }
  viewer.impl.resumeLightPreset(viewer.prefs.get('lightPreset') as number)
}

function applySettings(viewer: Viewer3D, kind: '2d' | '3d'): void {
  for (const [name, { byInterface, for3D }] of settings) {
    if (byInterface || (for3D && kind === '2d')) continue
    applySetting(viewer, name)
  }
}

/** Without a value, the one that the user has chosen. */
export function applySetting(
  viewer: SettableViewer,
  name: SettingName,
  value = viewer.prefs.get(name) as PreferenceValue,
): void {
  const { setter, apply }: Setting = SETTINGS[name]
  if (setter) (viewer as unknown as Record<string, (value: PreferenceValue) => void>)[setter](value)
  else apply?.(viewer, value)
}

type Gradient = Parameters<Viewer3D['setBackgroundColor']>

/** Also for the next start. The list is stored as its text. */
export function chooseBackground({ impl, prefs }: SettableViewer, colors: Gradient): void {
  prefs.set('backgroundColorPreset', JSON.stringify(colors))
  impl.setClearColors(...colors)
}

function showBackground({ impl, prefs }: SettableViewer, kept: PreferenceValue): void {
  const colors = gradientOf(kept)
  if (colors) impl.setClearColors(...colors)
  else if (kept) prefs.set('backgroundColorPreset', null)
}

/** Red, green and blue of the top, then of the bottom, from 0 to 255. */
function gradientOf(kept: PreferenceValue): Gradient | null {
  try {
    const colors = typeof kept === 'string' ? JSON.parse(kept) : kept
    return Array.isArray(colors) && colors.length === 6 && colors.every(Number.isFinite)
      ? (colors as Gradient)
      : null
  } catch {
    return null
  }
}

// --- What others ask for and keep ------------------------------------------------------------------------------

type Owner = Pick<SettableViewer, 'prefs'>

const isOn = ({ prefs }: Owner, name: SettingName) => Boolean(prefs.get(name))

export const wantsCube = (viewer: Owner) => isOn(viewer, 'cubrix')
/** A click on an object opens its properties. */
export const wantsProperties = (viewer: Owner) => isOn(viewer, 'openPropertiesOnSelect')
/** The ring keeps the building upright. */
export const wantsUprightOrbit = (viewer: Owner) => isOn(viewer, 'brakkaOrbitConstrained')
export const wantsZoomToPivot = (viewer: Owner) => isOn(viewer, 'zoomTowardsPivot')

export const keepCube = ({ prefs }: Owner, isShown: boolean) => prefs.set('cubrix', isShown)
export const keepUprightOrbit = ({ prefs }: Owner, isUpright: boolean) =>
  prefs.set('brakkaOrbitConstrained', isUpright)

/** How the user wants to see buildings, whatever is on show. */
export function chosenLooks(viewer: Owner) {
  return {
    lines: isOn(viewer, 'lineRendering'),
    ghosts: isOn(viewer, 'ghosting'),
    sao: isOn(viewer, 'ambientShadows'),
    antialias: isOn(viewer, 'antialiasing'),
    light: viewer.prefs.get('lightPreset') as number,
  }
}

// --- The settings panel ----------------------------------------------------------------------------------------

/** The checkbox in the settings panel. */
interface Row {
  tab: 'navigationtab' | 'performancetab'
  /** Locale key. */
  caption: string
  /** The panel of a drawing has no such row, though it resets the setting with the others. */
  for3D?: true
  /** The extension that brings the row along. */
  extension?: string
  /** Field of the panel with the id of the checkbox. */
  idField?: string
}

/** In the panel's order. Apart from the settings, so that pages without the panel don't carry its texts. */
const ROWS: { [Name in SettingName]?: Row } = {
  cubrix: { tab: 'navigationtab', caption: 'Show Cubrix' },
  alwaysUsePivot: { tab: 'navigationtab', caption: 'Cubrix acts on pivot' },
  zoomTowardsPivot: { tab: 'navigationtab', caption: 'Zoom towards pivot' },
  clickToSetCOI: { tab: 'navigationtab', caption: 'Set pivot with left mouse button' },
  brakkaOrbit: { tab: 'navigationtab', caption: 'Brakka style orbit', for3D: true },
  useFirstPersonNavigation: { tab: 'navigationtab', caption: 'First person walk', for3D: true },
  reverseMouseZoomDir: { tab: 'navigationtab', caption: 'Reverse mouse zoom direction' },
  orbitPastWorldPoles: { tab: 'navigationtab', caption: 'Orbit past world poles' },
  openPropertiesOnSelect: { tab: 'navigationtab', caption: 'Open properties on select' },
  leftHandedMouseSetup: { tab: 'navigationtab', caption: 'Left handed mouse setup' },
  reverseHorizontalLookDirection: {
    tab: 'navigationtab',
    caption: 'Reverse horizontal look direction',
    extension: WALK_TO,
  },
  reverseVerticalLookDirection: {
    tab: 'navigationtab',
    caption: 'Reverse vertical look direction',
    extension: WALK_TO,
  },
  ghosting: { tab: 'performancetab', caption: 'Ghost hidden objects', idField: 'ghosthiddenChkBoxId' },
  optimizeNavigation: {
    tab: 'performancetab',
    caption: 'Smooth navigation',
    idField: 'optimizeNavigationhkBoxId',
  },
  antialiasing: { tab: 'performancetab', caption: 'Anti-aliasing', idField: 'antialiasingChkBoxId' },
  ambientShadows: { tab: 'performancetab', caption: 'Ambient shadows', idField: 'ambientshadowsChkBoxId' },
  groundShadow: { tab: 'performancetab', caption: 'Ground shadow', idField: 'groundShadowChkBoxId' },
  groundReflection: {
    tab: 'performancetab',
    caption: 'Ground reflection',
    idField: 'groundReflectionChkBoxId',
  },
  envMapBackground: {
    tab: 'performancetab',
    caption: 'Environment map for background',
    idField: 'envMapBackgroundChkBoxId',
  },
  progressiveRendering: {
    tab: 'performancetab',
    caption: 'Progressive model display',
    idField: 'progressiveRenderChkBoxId',
  },
}

/** In the menu of the toolbar: a list of lights, and a checkbox. */
export const MENU_ROWS = {
  light: { name: 'lightPreset', caption: 'Background and lighting' },
  lines: { name: 'lineRendering', caption: 'Display Lines' },
} satisfies Record<string, { name: SettingName; caption: string }>

export interface SettingRow extends Row {
  name: SettingName
  first: boolean
}

/** What the panel offers for a building, or for a drawing: by itself, or while an extension is loaded. */
export function settingRows(kind: '2d' | '3d', extension?: string): SettingRow[] {
  return (Object.entries(ROWS) as [SettingName, Row][]).flatMap(([name, row]) => {
    const { first, for3D }: Setting = SETTINGS[name]
    const isOffered = row.extension === extension && (kind === '3d' || !(for3D || row.for3D))
    return isOffered ? [{ name, first: first === true, ...row }] : []
  })
}

/** Whether a setting is on in the picture; nothing for what can't be seen there, as preferences of a host page. */
export function isShown(viewer: SettableViewer, name: string): boolean | undefined {
  const { shown }: Partial<Setting> = Object.hasOwn(SETTINGS, name) ? SETTINGS[name as SettingName] : {}
  return shown?.(viewer)
}
