import { applySetting } from '../../core/applySettings'
import type { Viewer3D } from '../../core/Viewer3D'
import { DefaultSettings, type SettingName } from '../../core/viewerSettings'
import type { ViewerSettingsPanel } from './ViewerSettingsPanel'

export const ViewerSettingTab = { Navigation: 'navigationtab', Performance: 'performancetab' } as const

type SettingTab = (typeof ViewerSettingTab)[keyof typeof ViewerSettingTab]

/** A checkbox in the settings panel. */
export interface SettingRow {
  name: SettingName
  /** Locale key. */
  caption: string
  /** The panel of a drawing has it too. */
  for2D?: true
  /** Field of the panel with the id of the checkbox: host pages find it there. */
  idField?: string
}

/** In the panel's order. Rows that an extension brings along stand there. */
export const SETTING_ROWS: Record<SettingTab, SettingRow[]> = {
  [ViewerSettingTab.Navigation]: [
    { name: 'cubrix', caption: 'Show Cubrix' },
    { name: 'alwaysUsePivot', caption: 'Cubrix acts on pivot' },
    { name: 'zoomTowardsPivot', caption: 'Zoom towards pivot' },
    { name: 'clickToSetCOI', caption: 'Set pivot with left mouse button' },
    { name: 'brakkaOrbit', caption: 'Brakka style orbit' },
    { name: 'useFirstPersonNavigation', caption: 'First person walk' },
    { name: 'reverseMouseZoomDir', caption: 'Reverse mouse zoom direction', for2D: true },
    { name: 'orbitPastWorldPoles', caption: 'Orbit past world poles' },
    { name: 'openPropertiesOnSelect', caption: 'Open properties on select', for2D: true },
    { name: 'leftHandedMouseSetup', caption: 'Left handed mouse setup', for2D: true },
  ],
  [ViewerSettingTab.Performance]: [
    { name: 'ghosting', caption: 'Ghost hidden objects', idField: 'ghosthiddenChkBoxId' },
    { name: 'optimizeNavigation', caption: 'Smooth navigation', idField: 'optimizeNavigationhkBoxId' },
    { name: 'antialiasing', caption: 'Anti-aliasing', idField: 'antialiasingChkBoxId' },
    { name: 'ambientShadows', caption: 'Ambient shadows', idField: 'ambientshadowsChkBoxId' },
    { name: 'groundShadow', caption: 'Ground shadow', idField: 'groundShadowChkBoxId' },
    { name: 'groundReflection', caption: 'Ground reflection', idField: 'groundReflectionChkBoxId' },
    {
      name: 'envMapBackground',
      caption: 'Environment map for background',
      idField: 'envMapBackgroundChkBoxId',
    },
    {
      name: 'progressiveRendering',
      caption: 'Progressive model display',
      for2D: true,
      idField: 'progressiveRenderChkBoxId',
    },
  ],
}

/** Answers the id of the checkbox. It shows the user's choice, unless a host page has brought a panel of its own. */
export function addSetting(
  panel: Pick<ViewerSettingsPanel, 'addCheckbox'>,
  viewer: Viewer3D,
  tab: SettingTab,
  { name, caption }: SettingRow,
): string | null {
  const apply = (on: boolean) => applySetting(viewer, name, on)
  return panel.addCheckbox(tab, caption, DefaultSettings[name] === true, apply, name)
}
