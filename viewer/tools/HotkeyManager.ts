import { KeyCode } from '../shared/keyCodes'
import { ToolInterface } from './ToolInterface'
import { viewerInUse } from './viewerInUse'

/** Gets the key codes held, in ascending order. Answers true when it did its work. */
export type HotkeyCallback = (keycodes: number[]) => boolean | undefined

export interface Hotkey {
  /** In any order. The hotkey is pressed while these keys and no others are held. */
  keycodes: number[]
  onPress?: HotkeyCallback
  onRelease?: HotkeyCallback
}

export interface HotkeyOptions {
  /** Calls a callback that didn't answer true again in every frame, for as long as the keys mean the same. */
  tryUntilSuccess?: boolean
  /** Only its keys are meant, and other viewers may have a set with the same id. */
  viewer?: object
}

interface Entry {
  id: string
  /** Its key codes as one text. */
  keys: string
  onPress?: HotkeyCallback
  onRelease?: HotkeyCallback
  options: HotkeyOptions
}

type Callback = 'onPress' | 'onRelease'

/**
 * Turns held keys into press and release callbacks. It lies at the bottom of the tool stack, so it hears only the
 * keys that no other tool takes, and it takes none itself.
 */
export class HotkeyManager extends ToolInterface {
  readonly KEYCODES = KeyCode
  override names = ['hotkeys']
  private stack: Entry[] = []
  private held: number[] = []
  private waiting: Record<Callback, Entry[]> = { onPress: [], onRelease: [] }

  /** Refused while there is a set with that id. */
  pushHotkeys(id: string, hotkeys: Hotkey[], options: HotkeyOptions = {}): boolean {
    if (this.stack.some((entry) => isIn(entry, id, options.viewer))) return false
    for (const { keycodes, onPress, onRelease } of hotkeys) {
      this.stack.push({ id, keys: combine(keycodes), onPress, onRelease, options })
    }
    return true
  }

  /** Without a viewer, those of all. */
  popHotkeys(id: string, viewer?: object): boolean {
    const count = this.stack.length
    const others = (entry: Entry) => !isIn(entry, id, viewer)
    this.stack = this.stack.filter(others)
    this.waiting.onPress = this.waiting.onPress.filter(others)
    this.waiting.onRelease = this.waiting.onRelease.filter(others)
    return this.stack.length < count
  }

  /** The page has closed its viewer: keys that go up now are not heard any more. */
  override deregister(): void {
    this.held = []
    this.waiting = { onPress: [], onRelease: [] }
  }

  override handleKeyDown(_event: KeyboardEvent | null, keyCode: number): boolean {
    if (!this.held.includes(keyCode)) this.hold([...this.held, keyCode])
    return false
  }

  override handleKeyUp(_event: KeyboardEvent | null, keyCode: number): boolean {
    if (this.held.includes(keyCode)) this.hold(this.held.filter((code) => code !== keyCode))
    return false
  }

  /** The highest key goes up first. */
  override handleBlur(): boolean {
    for (const keyCode of [...this.held].reverse()) this.handleKeyUp(null, keyCode)
    return false
  }

  override update(): boolean {
    this.retry('onRelease')
    this.retry('onPress')
    return false
  }

  private hold(keycodes: number[]): void {
    const before = this.held
    const now = keycodes.sort((a, b) => a - b)
    this.held = now
    const ended = combine(before)
    const begun = combine(now)
    this.waiting.onRelease = this.waiting.onRelease.filter(({ keys }) => keys !== begun)
    this.waiting.onPress = this.waiting.onPress.filter(({ keys }) => keys === begun)

    const inUse = viewerInUse()
    const entries = this.stack
      .filter(({ options: { viewer } }) => !viewer || !inUse || viewer === inUse)
      .reverse()
    this.run(
      entries.filter(({ keys, onRelease }) => onRelease && keys === ended),
      'onRelease',
      before,
    )
    this.run(
      entries.filter(({ keys, onPress }) => onPress && keys === begun),
      'onPress',
      now,
    )
  }

  /** Calls from the latest set down, until one did its work. */
  private run(entries: Entry[], callback: Callback, keycodes: number[]): void {
    for (const entry of entries) {
      if (!this.stack.includes(entry)) continue
      if (entry[callback]?.([...keycodes]) === true) return
      if (entry.options.tryUntilSuccess && this.stack.includes(entry)) this.waiting[callback].unshift(entry)
    }
  }

  private retry(callback: Callback): void {
    for (const entry of [...this.waiting[callback]]) {
      // An earlier callback may have taken it out.
      if (!this.waiting[callback].includes(entry)) continue
      const keycodes = entry.keys.split(',').map(Number)
      if (entry[callback]?.(keycodes) !== true) continue
      this.waiting[callback] = this.waiting[callback].filter((other) => other !== entry)
    }
  }
}

/** A set without a viewer is for all of them. */
function isIn({ id, options }: Entry, wanted: string, viewer?: object): boolean {
  return id === wanted && (!viewer || !options.viewer || options.viewer === viewer)
}

/** The same text for the same keys, in whatever order they are given. */
function combine(keycodes: number[]): string {
  return [...keycodes].sort((a, b) => a - b).join(',')
}

/** All viewers of a page share it. */
export const theHotkeyManager = new HotkeyManager()
