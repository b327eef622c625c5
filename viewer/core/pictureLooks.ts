import type { Viewer3DImpl } from '../engine/Viewer3DImpl'
import { type PictureLooks, SETTINGS, type Setting, type SettingName, settingList } from './viewerSettings'

type Look = Required<Setting>['look']

const looks = settingList.flatMap(([name, { look }]): [SettingName, Look][] => (look ? [[name, look]] : []))
/** A light comes first: it brings an occlusion and a background of its own. */
const inOrder = [
  ...looks.filter(([name]) => name === 'lightPreset'),
  ...looks.filter(([name]) => name !== 'lightPreset'),
]

interface Shown {
  impl: Viewer3DImpl
}

/** How the picture is asked to look now, also while a headset shows it plainly. */
export function looksOf({ impl }: Shown): PictureLooks {
  return Object.fromEntries(looks.map(([name, { read }]) => [name, read(impl)])) as never
}

/** By the names that saved views have for them. */
export function savedLooks(viewer: Shown): Record<string, unknown> {
  const now: Record<string, unknown> = looksOf(viewer)
  return Object.fromEntries(looks.flatMap(([name, { savedAs }]) => (savedAs ? [[savedAs, now[name]]] : [])))
}

/** Those that a saved view brings, as far as the scene has a use for them. Drawings, too, have lines to hide. */
export function looksSavedIn(saved: Record<string, unknown>, is2D: boolean): Partial<PictureLooks> {
  const isUsed = (name: SettingName) =>
    !is2D || name === 'lineRendering' || !(SETTINGS[name] as Setting).for3D
  return Object.fromEntries(
    looks.flatMap(([name, { savedAs }]) => (savedAs && isUsed(name) ? [[name, saved[savedAs]]] : [])),
  )
}

/** What makes a picture easy to read. */
export const clearLooks: Partial<PictureLooks> = Object.fromEntries(
  looks.map(([name, { whenClear }]) => [name, whenClear]),
)

/** Changes what isn't so already. What is `undefined` stays. A viewer's `prefs` are the looks that the user has chosen. */
export function showLooks({ impl }: Shown, wanted: Partial<PictureLooks>): void {
  for (const [name, { read, show }] of inOrder) {
    const value = wanted[name as keyof PictureLooks]
    if (value !== undefined && value !== read(impl)) show(impl, value, wanted)
  }
}
