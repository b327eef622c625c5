import type { BackgroundGradient } from '../materials/lightPresets'
import type { PreferenceValue } from './Preferences'
import type { SettableViewer } from './viewerSettings'

/** Also for the next start. The list is stored as its text. */
export function chooseBackground({ impl, prefs }: SettableViewer, colors: BackgroundGradient): void {
  prefs.set('backgroundColorPreset', JSON.stringify(colors))
  impl.setClearColors(...colors)
}

export function showKeptBackground({ impl, prefs }: SettableViewer, kept: PreferenceValue): void {
  const colors = gradientOf(kept)
  if (colors) impl.setClearColors(...colors)
  else if (kept) prefs.set('backgroundColorPreset', null)
}

/** Red, green and blue of the top, then of the bottom, from 0 to 255. */
function gradientOf(kept: PreferenceValue): BackgroundGradient | null {
  try {
    const colors = typeof kept === 'string' ? JSON.parse(kept) : kept
    return Array.isArray(colors) && colors.length === 6 && colors.every(Number.isFinite)
      ? (colors as BackgroundGradient)
      : null
  } catch {
    return null
  }
}
