import type {
  FULLSCREEN_MODE_EVENT,
  NAVIGATION_MODE_CHANGED_EVENT,
  PROGRESS_UPDATE_EVENT,
  VIEWER_RESIZE_EVENT,
  VIEWER_STATE_RESTORED_EVENT,
} from '../shared/eventNames'
import { callPage } from './callPage'
import type { ScreenModeValue } from './ScreenModeDelegate'

export interface ViewerEvent {
  type: string
  /** The object that fired the event first. */
  target?: unknown
}

/**
 * Name of each event to what it carries. Events about models, the camera and tools are added by the floors that know
 * these (`declare module` in `sceneEvents.ts`, `UnifiedCamera.ts`, `ToolInterface.ts` and `Preferences.ts`). An event
 * that carries nothing has no entry.
 */
export interface ViewerEvents {
  /** `percent` from 0 to 100 */
  [PROGRESS_UPDATE_EVENT]: { percent: number; message: string }
  [FULLSCREEN_MODE_EVENT]: { mode: ScreenModeValue }
  /** The navigation tool that is now active. */
  [NAVIGATION_MODE_CHANGED_EVENT]: { id: string }
  [VIEWER_STATE_RESTORED_EVENT]: { value: true }
  /** In CSS pixels. */
  [VIEWER_RESIZE_EVENT]: { width: number; height: number }
}

/** What a listener of that event gets. Host pages may use names of their own, whose fields only they know. */
export type EventOf<Type extends string> = Type extends keyof ViewerEvents
  ? ViewerEvent & ViewerEvents[Type]
  : // biome-ignore lint/suspicious/noExplicitAny: the listener says what its event carries
    any

/** What somebody fires: the fields that the name asks for. */
export type FiredEvent<Type extends string> = {
  type: Type
  target?: unknown
} & (Type extends keyof ViewerEvents ? ViewerEvents[Type] : { [field: string]: unknown })

export type EventListener<Type extends string = string> = (event: EventOf<Type>) => void

/**
 * Synchronous notifications between objects. Classes derive from it; a class with another base takes its
 * operations through `EventDispatcher.prototype.apply(TheClass.prototype)`.
 */
export class EventDispatcher {
  /** Made at first use. An owner drops all listeners by putting an empty map here. */
  declare listeners?: Map<string, EventListener[]>
  /** An error in a listener goes to the browser, and the others are still called. Otherwise it ends the event. */
  declare survivesListeners?: boolean

  /** A name of its own tells libraries that keep a page's state to leave the object as it is: wrapped, it can't work. */
  get [Symbol.toStringTag](): string {
    return 'EventDispatcher'
  }

  /** Gives the operations to a class or an object. */
  apply(object: object): void {
    const { addEventListener, hasEventListener, removeEventListener, fireEvent } = EventDispatcher.prototype
    Object.assign(object, {
      addEventListener,
      hasEventListener,
      removeEventListener,
      fireEvent,
      dispatchEvent: fireEvent,
    })
  }

  /** A listener added twice is called twice. The signal's end removes it. */
  addEventListener<Type extends string>(
    type: Type,
    listener: EventListener<Type>,
    { signal }: { signal?: AbortSignal } = {},
  ): void {
    if (signal?.aborted) return
    this.listeners ??= new Map()
    const list = this.listeners.get(type)
    if (list) list.push(listener as EventListener)
    else this.listeners.set(type, [listener as EventListener])
    signal?.addEventListener('abort', () => this.removeEventListener(type, listener), { once: true })
  }

  hasEventListener<Type extends string>(type: Type, listener: EventListener<Type>): boolean {
    return this.listeners?.get(type)?.includes(listener as EventListener) ?? false
  }

  removeEventListener<Type extends string>(type: Type, listener: EventListener<Type>): void {
    this.listeners ??= new Map()
    const list = this.listeners.get(type)
    const at = list?.indexOf(listener as EventListener) ?? -1
    if (at >= 0) list?.splice(at, 1)
  }

  /** Calls the listeners that the type has now; changes that they make to the list count from the next event. */
  fireEvent<Type extends string>(event: FiredEvent<Type> | Type): void {
    this.listeners ??= new Map()
    const record: ViewerEvent = typeof event === 'string' ? { type: event } : event
    record.target ??= this
    if (!record.type) throw new Error('event type unknown.')
    for (const listener of [...(this.listeners.get(record.type) ?? [])]) {
      if (this.survivesListeners) callPage(() => listener.call(this, record))
      else listener.call(this, record)
    }
  }

  dispatchEvent<Type extends string>(event: FiredEvent<Type> | Type): void {
    this.fireEvent(event)
  }
}
