/*
 * Keeps named values in memory, mirrors them to `localStorage` where that works, and tells changes
 * through the viewer's event dispatcher. A value enters by `load` or `add`, where a stored one
 * beats the default, and changes by `set`, which holds it, stores it and then fires an event.
 * Listeners registered by name are called from those events, not from `set` directly. The maps for
 * values, defaults and tags share the preference's name as key, and an accessor of that name on
 * the store reads from the values.
 */
import type { EventDispatcher } from '../foundation/EventDispatcher'
import { runtime } from '../foundation/runtime'
import { stderr } from '../foundation/stderr'

export const PREF_CHANGED_EVENT = 'PrefChanged'
export const PREF_RESET_EVENT = 'PrefReset'

const DEFAULT_PREFIX = 'Kelvoran.Viewing.Preferences.'

/** What JSON can hold. */
export type PreferenceValue =
  boolean | number | string | null | PreferenceValue[] | { [name: string]: PreferenceValue }

interface NamedValue {
  name: string
  value: PreferenceValue
}

declare module '../foundation/EventDispatcher' {
  interface ViewerEvents {
    [PREF_CHANGED_EVENT]: NamedValue
    [PREF_RESET_EVENT]: NamedValue
  }
}

interface Listeners {
  changed?: (value: PreferenceValue) => void
  reset?: (value: PreferenceValue) => void
}

/**
 * Named settings of the viewer. Their values last in the browser's storage where there is one. Every preference can
 * also be read as a member of the store, by its name.
 */
export class Preferences {
  private readonly values = new Map<string, PreferenceValue>()
  /**
   * Its keys decide which preferences `add`, `remove`, `reset` and untargeted tagging know. A name
   * that was merely `set` is not among them.
   */
  private readonly defaults = new Map<string, PreferenceValue>()
  private readonly tags = new Map<string, Set<string>>()
  private readonly callbacks = new Map<string, Listeners>()
  private readonly useLocalStorage: boolean
  private readonly prefix: string

  constructor(
    private readonly viewer: EventDispatcher,
    prefix?: string,
  ) {
    this.prefix = prefix || DEFAULT_PREFIX
    // Needs the prefix, because the probe writes a key that begins with it.
    this.useLocalStorage = this.isLocalStorageSupported()
    viewer.addEventListener(PREF_CHANGED_EVENT, ({ name, value }) => {
      this.callbacks.get(name)?.changed?.(value)
    })
    viewer.addEventListener(PREF_RESET_EVENT, () => {
      for (const [name, { reset }] of this.callbacks) reset?.(this.get(name) as PreferenceValue)
    })
  }

  /** Takes over a table of defaults; stored values win. */
  load(defaultValues: Record<string, PreferenceValue>): void {
    this.defaults.clear()
    for (const [name, value] of Object.entries(defaultValues)) this.addPref(name, value)
  }

  tag(tag: string, names?: string | string[]): void {
    this.forTagged(tag, names, (tags) => tags.add(tag))
  }

  untag(tag: string, names?: string | string[]): void {
    this.forTagged(tag, names, (tags) => tags.delete(tag))
  }

  /**
   * Refuses a name that has a default already and leaves its value and tags as they are. After a
   * successful call the value may still differ from `defaultValue`, since a stored one wins.
   */
  add(name: string, defaultValue: PreferenceValue, tags: string | string[] = []): boolean {
    if (this.defaults.has(name)) {
      stderr(`Preferences: ${name} already exists`)
      return false
    }
    if (!this.addPref(name, defaultValue)) return false
    for (const tag of [tags].flat()) this.tag(tag, name)
    return true
  }

  remove(name: string, removeFromWebStorage = false): boolean {
    if (!this.defaults.delete(name)) return false
    this.tags.delete(name)
    this.values.delete(name)
    // The accessor has to go too. If it stayed, the name would still be `in this` but no longer in
    // `values`, and `isValid` would refuse to have it added again.
    Reflect.deleteProperty(this, name)
    if (removeFromWebStorage && this.useLocalStorage) localStorage.removeItem(this.prefix + name)
    return true
  }

  /** Back to the defaults: all, those with a tag, or with `include` false those without it. */
  reset(tag?: string, include = true): void {
    for (const [name, value] of this.defaults) {
      // Without a tag nothing is skipped, whatever `include` says. With tag '3d' and `include`
      // false, a preference that has the tag gives `true !== false` and is passed over.
      if (tag && this.tags.get(name)?.has(tag) !== include) continue
      // Setting quietly keeps the change event back, so a reset is told by its own event alone. A
      // value that is at its default already makes `set` answer false and is not told.
      if (this.set(name, value, false)) this.fire(PREF_RESET_EVENT, name, value)
    }
  }

  get(name: string): PreferenceValue | undefined {
    return this.values.get(name)
  }

  /** Answers whether that was a change. */
  set(name: string, value: PreferenceValue, notify = true): boolean {
    // Compares by identity: a new array with equal content counts as a change, while the same
    // array altered in place does not.
    if (!this.isValid(name) || this.values.get(name) === value) return false
    // Memory and storage come before the event, so a listener that reads the preference finds the
    // new value.
    this.hold(name, value)
    this.store(name, value)
    if (notify) this.fire(PREF_CHANGED_EVENT, name, value)
    runtime.logger?.log({ category: 'pref_changed', name, value })
    return true
  }

  /** One pair for each name: a second one takes the place of the first. The answer drops this pair, and no later one. */
  addListeners(
    name: string,
    onChangedCallback?: (value: PreferenceValue) => void,
    onResetCallback?: (value: PreferenceValue) => void,
  ): () => void {
    const pair = { changed: onChangedCallback, reset: onResetCallback }
    this.callbacks.set(name, pair)
    return () => {
      // Comparing the pair itself, not just the name, keeps an old release function from dropping
      // a pair that was registered later.
      if (this.callbacks.get(name) === pair) this.callbacks.delete(name)
    }
  }

  removeListeners(name: string): void {
    this.callbacks.delete(name)
  }

  private addPref(name: string, defaultValue: PreferenceValue): boolean {
    if (!this.isValid(name)) return false
    this.defaults.set(name, defaultValue)
    this.tags.set(name, new Set())
    const stored = this.stored(name)
    // Tests for `undefined` and not for any empty value, because a stored `null` is a real choice
    // and must win over the default.
    this.hold(name, stored === undefined ? defaultValue : stored)
    return true
  }

  /** Names of the store's own members can't be used. */
  private isValid(name: unknown): name is string {
    // A held preference is itself a member of the store, so `values` is asked first; otherwise a
    // second `set` would be refused. `in` also sees inherited names such as `toString`.
    if (typeof name === 'string' && (this.values.has(name) || !(name in this))) return true
    stderr(`Preferences: invalid name=${String(name)}`)
    return false
  }

  private hold(name: string, value: PreferenceValue): void {
    this.values.set(name, value)
    if (name in this) return
    Object.defineProperty(this, name, {
      configurable: true,
      enumerable: true,
      get: () => this.values.get(name),
      // Plain assignment to the member changes memory only. Storing, logging and telling belong to
      // `set`.
      set: (plain: PreferenceValue) => this.values.set(name, plain),
    })
  }

  private forTagged(
    tag: string,
    names: string | string[] | undefined,
    change: (tags: Set<string>) => void,
  ): void {
    if (!tag) return
    // No names means every preference with a default, whereas an empty list means none. Unknown
    // names are passed over.
    for (const name of names === undefined ? this.defaults.keys() : [names].flat()) {
      const tags = this.tags.get(name)
      if (tags) change(tags)
    }
  }

  private fire(type: string, name: string, value: PreferenceValue): void {
    this.viewer.fireEvent({ type, name, value })
  }

  // --- Storage ----------------------------------------------------------------------------------------------

  private isLocalStorageSupported(): boolean {
    try {
      // A trial write is needed because browsers can throw on mere access to the storage, or
      // refuse to write although it exists.
      localStorage.setItem(`${this.prefix}test`, '1')
      localStorage.removeItem(`${this.prefix}test`)
      return true
    } catch {
      return false
    }
  }

  private stored(name: string): PreferenceValue | undefined {
    try {
      // Gives `false` without storage and `null` for a key that is absent; neither is a string, so
      // both end as `undefined`. The stored text `null` is a string and parses to the value
      // `null`.
      const text = this.useLocalStorage && localStorage.getItem(this.prefix + name)
      return typeof text === 'string' ? JSON.parse(text) : undefined
    } catch {
      return undefined
    }
  }

  /** Full storage keeps nobody from using the value. */
  private store(name: string, value: PreferenceValue): void {
    if (!this.useLocalStorage) return
    try {
      localStorage.setItem(this.prefix + name, JSON.stringify(value))
    } catch (error) {
      stderr(`Preferences: ${name} is not stored`, error)
    }
  }
}
