import { Color } from '../foundation/three'
import { DefaultLightPreset } from '../materials/lightPresets'
import { isMobileDevice } from '../shared/device'
import { ExtensionMixin } from './ExtensionMixin'
import type { PreferenceValue } from './Preferences'
import { refuseDrawing } from './refuseDrawing'
import type { Viewer3D } from './Viewer3D'

const onMobile = isMobileDevice()

/** Every preference of the viewer and its first value. */
export const DefaultSettings = {
  ambientShadows: true,
  antialiasing: !onMobile,
  groundShadow: true,
  groundReflection: false,
  progressiveRendering: true,
  environmentMap: false,
  openPropertiesOnSelect: false,
  ghosting: true,
  cubrix: !onMobile,
  lineRendering: true,
  lightPreset: DefaultLightPreset,
  /** Red, green and blue of the top, then of the bottom, from 0 to 255. */
  backgroundColorPreset: null,
  reverseMouseZoomDir: false,
  reverseHorizontalLookDirection: false,
  reverseVerticalLookDirection: false,
  alwaysUsePivot: false,
  zoomTowardsPivot: false,
  orbitPastWorldPoles: true,
  leftHandedMouseSetup: false,
  clickToSetCOI: false,
  optimizeNavigation: onMobile,
  brakkaOrbit: true,
  brakkaOrbitConstrained: true,
  useFirstPersonNavigation: true,
  envMapBackground: false,
  renderOmbrel: true,
  firstPersonToolPopup: true,
} satisfies Record<string, PreferenceValue>

type SettingName = keyof typeof DefaultSettings

const ONLY_FOR_3D: SettingName[] = [
  'cubrix',
  'alwaysUsePivot',
  'zoomTowardsPivot',
  'reverseHorizontalLookDirection',
  'reverseVerticalLookDirection',
  'orbitPastWorldPoles',
  'clickToSetCOI',
  'ghosting',
  'optimizeNavigation',
  'ambientShadows',
  'antialiasing',
  'groundShadow',
  'groundReflection',
  'lineRendering',
  'lightPreset',
  'envMapBackground',
  'renderOmbrel',
  'firstPersonToolPopup',
]

// --- Setters: each keeps its value for the next start, and applies it ------------------------------------------

interface Setter<Value> {
  preference: SettingName | null
  apply(viewer: Viewer3D, value: Value): void
  isFor2D: boolean
}

function for3D<Value>(preference: SettingName | null, apply: Setter<Value>['apply']): Setter<Value> {
  return { preference, apply, isFor2D: false }
}

function forAll<Value>(preference: SettingName | null, apply: Setter<Value>['apply']): Setter<Value> {
  return { preference, apply, isFor2D: true }
}

/** Host pages may hand a plain record. */
type ColorRecord = Pick<Color, 'r' | 'g' | 'b'>

const colorOf = ({ r, g, b }: ColorRecord) => new Color(r, g, b)

const SETTERS = {
  setGhosting: for3D('ghosting', ({ impl }, on: boolean) => impl.toggleGhosting(on)),
  setGroundShadow: for3D('groundShadow', ({ impl }, on: boolean) => impl.toggleGroundShadow(on)),
  setGroundShadowColor: for3D(null, ({ impl }, color: ColorRecord) =>
    impl.setGroundShadowColor(colorOf(color)),
  ),
  setGroundShadowAlpha: for3D(null, ({ impl }, alpha: number) => impl.setGroundShadowAlpha(alpha)),
  setGroundReflection: for3D('groundReflection', ({ impl }, on: boolean) => impl.toggleGroundReflection(on)),
  setGroundReflectionColor: for3D(null, ({ impl }, color: ColorRecord) =>
    impl.setGroundReflectionColor(colorOf(color)),
  ),
  setGroundReflectionAlpha: for3D(null, ({ impl }, alpha: number) => impl.setGroundReflectionAlpha(alpha)),
  setEnvMapBackground: for3D('envMapBackground', ({ impl }, on: boolean) => impl.toggleEnvMapBackground(on)),
  setRenderOmbrel: for3D('renderOmbrel', ({ impl }, on: boolean) => impl.toggleRenderOmbrel(on)),
  setFirstPersonToolPopup: for3D<boolean>('firstPersonToolPopup', () => {}),
  setOptimizeNavigation: for3D('optimizeNavigation', ({ impl }, on: boolean) =>
    impl.setOptimizeNavigation(on),
  ),
  setLightPreset: for3D('lightPreset', ({ impl }, index: number) => impl.setLightPreset(index)),
  setReverseHorizontalLookDirection: for3D('reverseHorizontalLookDirection', ({ navigation }, on: boolean) =>
    navigation.setReverseHorizontalLookDirection(on),
  ),
  setReverseVerticalLookDirection: for3D('reverseVerticalLookDirection', ({ navigation }, on: boolean) =>
    navigation.setReverseVerticalLookDirection(on),
  ),
  setOrbitPastWorldPoles: for3D('orbitPastWorldPoles', ({ navigation }, on: boolean) =>
    navigation.setOrbitPastWorldPoles(on),
  ),

  setProgressiveRendering: forAll('progressiveRendering', ({ impl }, on: boolean) =>
    impl.toggleProgressive(on),
  ),
  setUsePivotAlways: forAll('alwaysUsePivot', ({ navigation }, on: boolean) =>
    navigation.setUsePivotAlways(on),
  ),
  setReverseZoomDirection: forAll('reverseMouseZoomDir', ({ navigation }, on: boolean) =>
    navigation.setReverseZoomDirection(on),
  ),
  setZoomTowardsPivot: forAll('zoomTowardsPivot', ({ navigation }, on: boolean) =>
    navigation.setZoomTowardsPivot(on),
  ),
  setUseLeftHandedInput: forAll('leftHandedMouseSetup', ({ navigation }, on: boolean) =>
    navigation.setUseLeftHandedInput(on),
  ),
  setSelectionColor: forAll(null, ({ impl }, color: ColorRecord) => impl.setSelectionColor(colorOf(color))),
}

type Setters = {
  [Name in keyof typeof SETTERS]: (value: Parameters<(typeof SETTERS)[Name]['apply']>[1]) => void
}

/** Host pages know the warning of this operation with its misprint. */
const WARNS_AS = new Map([['setOptimizeNavigation', 'setOptimizeNaviation']])

abstract class WithSetters extends ExtensionMixin {}

for (const [name, { preference, apply, isFor2D }] of Object.entries(SETTERS)) {
  Reflect.defineProperty(WithSetters.prototype, name, {
    value(this: Viewer3D, value: never) {
      if (!isFor2D && refuseDrawing(this, WARNS_AS.get(name) ?? name)) return
      if (preference) this.prefs.set(preference, value)
      apply(this, value)
    },
    writable: true,
    configurable: true,
  })
}

/** Base of the viewer: one operation for each row of the table. */
export const SettingsMixin = WithSetters as abstract new () => WithSetters & Setters

// --- Start -----------------------------------------------------------------------------------------------------

/** Brings back what the user had chosen. */
export function initSettings(viewer: Viewer3D): void {
  const { prefs, navigation, impl } = viewer
  prefs.load(DefaultSettings)
  prefs.tag('3d')
  prefs.tag('2d')
  prefs.untag('2d', ONLY_FOR_3D)

  const kept = <Value = boolean>(name: SettingName) => prefs.get(name) as Value
  viewer.setQualityLevel(kept('ambientShadows'), kept('antialiasing'))
  viewer.setGroundShadow(kept('groundShadow'))
  viewer.setGroundReflection(kept('groundReflection'))
  viewer.setGhosting(kept('ghosting'))
  viewer.setProgressiveRendering(kept('progressiveRendering'))
  viewer.setClickToSetCOI(kept('clickToSetCOI'))
  viewer.setOptimizeNavigation(kept('optimizeNavigation'))
  viewer.hideLines(!kept('lineRendering'))
  viewer.setEnvMapBackground(kept('envMapBackground'))
  viewer.setRenderOmbrel(kept('renderOmbrel'))
  viewer.setFirstPersonToolPopup(kept('firstPersonToolPopup'))

  navigation.setUsePivotAlways(kept('alwaysUsePivot'))
  navigation.setReverseZoomDirection(kept('reverseMouseZoomDir'))
  navigation.setReverseHorizontalLookDirection(kept('reverseHorizontalLookDirection'))
  navigation.setReverseVerticalLookDirection(kept('reverseVerticalLookDirection'))
  navigation.setZoomTowardsPivot(kept('zoomTowardsPivot'))
  navigation.setOrbitPastWorldPoles(kept('orbitPastWorldPoles'))
  navigation.setUseLeftHandedInput(kept('leftHandedMouseSetup'))

  const background = kept<unknown>('backgroundColorPreset')
  const colors = gradientOf(background)
  if (colors) impl.setClearColors(...colors)
  else if (background) prefs.set('backgroundColorPreset', null)
  // Brings a background of its own.
  impl.setLightPreset(kept('lightPreset'))
}

type Gradient = Parameters<Viewer3D['setBackgroundColor']>

/** The render options store the list as its text. */
function gradientOf(kept: unknown): Gradient | null {
  try {
    const colors = typeof kept === 'string' ? JSON.parse(kept) : kept
    return Array.isArray(colors) && colors.length === 6 && colors.every(Number.isFinite)
      ? (colors as Gradient)
      : null
  } catch {
    return null
  }
}
