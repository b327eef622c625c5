import { convertUnits } from './convertUnits'
import { formatValueWithUnits } from './formatValueWithUnits'
import {
  initializeEnvironmentVariable,
  initializeLocalization,
  initializeServiceEndPoints,
  initializeUserInfo,
} from './Initializer'
import { MobileCallbacks } from './MobileCallbacks'
import { PREF_CHANGED_EVENT, PREF_RESET_EVENT, Preferences } from './Preferences'

/** What classic host pages find of this floor, by the path of the namespace. */
export const published = {
  'Kelvoran.Viewing.Private': {
    convertUnits,
    formatValueWithUnits,
    // The class stands from the start; classic pages ask for it before they make a camera.
    init_UnifiedCamera() {},
    initializeEnvironmentVariable,
    initializeLocalization,
    initializeServiceEndPoints,
    initializeUserInfo,
    PREF_CHANGED_EVENT,
    PREF_RESET_EVENT,
    Preferences,
  },
  globalThis: { MobileCallbacks },
}
