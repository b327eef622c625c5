import type { Viewer3DImpl } from '../engine/Viewer3DImpl'
import { type PictureLooks, type Setting, type SettingName, settingList } from './viewerSettings'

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

/** Changes what isn't so already. What is `undefined` stays. A viewer's `prefs` are the looks that the user has chosen. */
export function showLooks({ impl }: Shown, wanted: Partial<PictureLooks>): void {
  for (const [name, { read, show }] of inOrder) {
    const value = wanted[name as keyof PictureLooks]
    if (value !== undefined && value !== read(impl)) show(impl, value, wanted)
  }
}
