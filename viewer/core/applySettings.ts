import type { PreferenceValue } from './Preferences'
import { showLooks } from './pictureLooks'
import type { Viewer3D } from './Viewer3D'
import {
  DefaultSettings,
  SETTINGS,
  type SettableViewer,
  type Setting,
  type SettingName,
  settingList,
} from './viewerSettings'

/** Brings back what the user had chosen. */
export function initSettings(viewer: Viewer3D): void {
  const { prefs } = viewer
  prefs.load(DefaultSettings)
  prefs.tag('3d')
  prefs.tag(
    '2d',
    settingList.filter(([, { for3D }]) => !for3D).map(([name]) => name),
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
  for (const [name, { withScene }] of settingList) if (withScene) applySetting(viewer, name)
}

function applySettings(viewer: Viewer3D, kind: '2d' | '3d'): void {
  for (const [name, { byInterface, for3D }] of settingList) {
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
  const { apply }: Setting = SETTINGS[name]
  viewer.prefs.set(name, value)
  if (apply) apply(viewer, value)
  else showLooks(viewer, { [name]: value })
}
