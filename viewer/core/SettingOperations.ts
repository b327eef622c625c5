import { ExtensionMixin } from './ExtensionMixin'
import { settingFrom } from './hostValues'
import type { PreferenceValue } from './Preferences'
import { showLooks } from './pictureLooks'
import { refuseDrawing } from './refuseDrawing'
import type { Viewer3D } from './Viewer3D'
import { type SETTINGS, settingList } from './viewerSettings'

type Settings = typeof SETTINGS

type Setters = {
  [Name in keyof Settings as Settings[Name] extends { setter: infer Setter extends string }
    ? Setter
    : never]: (value: Settings[Name]['first'] extends boolean ? boolean : number) => void
}

type Receiver = Record<string, (value: PreferenceValue) => void>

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

for (const [name, { first, setter, warnsAs = setter, for3D, anytime, apply, passedTo }] of settingList) {
  if (!setter) continue
  Reflect.defineProperty(WithSetters.prototype, setter, {
    value(this: Viewer3D, given: PreferenceValue) {
      if (for3D && !anytime && refuseDrawing(this, warnsAs as string)) return
      const value = settingFrom(setter, given, first)
      if (value === undefined) return
      this.prefs.set(name, value)
      if (passedTo === 'looks') showLooks(this, { [name]: value })
      else if (passedTo) (this[passedTo] as unknown as Receiver)[setter](value)
      else apply?.(this, value)
    },
    writable: true,
    configurable: true,
  })
}

/** Base of the viewer: one operation for each setting that names one. */
export const SettingOperations = WithSetters as abstract new () => WithSetters & Setters
