import { KeyCode } from '../shared/keyCodes'

/** Codes that only some browsers use, and what the tools get for them. */
const SAME_KEY = new Map([
  [KeyCode.EQUALSMOZ, KeyCode.EQUALS],
  [KeyCode.DASHMOZNEW, KeyCode.DASH],
  [KeyCode.DASHMOZ, KeyCode.DASH],
  [KeyCode.LCOMMAND, KeyCode.CONTROL],
  [KeyCode.RCOMMAND, KeyCode.CONTROL],
  [KeyCode.COMMANDMOZ, KeyCode.CONTROL],
])

type Key = Pick<KeyboardEvent, 'keyCode' | 'metaKey' | 'shiftKey'>

/** The key code that tools get, or null for one half of Command with Shift on a Mac. */
export function keyCodeOf(
  { keyCode, metaKey, shiftKey }: Key,
  onMac: boolean,
  skipShift = true,
): number | null {
  const code = SAME_KEY.get(keyCode) ?? keyCode
  if (onMac && metaKey) {
    if (code === KeyCode.CONTROL && keyCode !== KeyCode.CONTROL && shiftKey) return null
    if (code === KeyCode.SHIFT && skipShift) return null
  }
  return code
}

/** A Mac tells of no key-up while Command is held, so such a shortcut would never end. */
export function isMacShortcut({ keyCode, metaKey }: Key, onMac: boolean): boolean {
  return onMac && metaKey && keyCode !== KeyCode.LCOMMAND && keyCode !== KeyCode.RCOMMAND
}
