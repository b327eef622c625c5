export interface ViewerEvent {
  type: string
  /** The object that fired the event first. */
  target?: unknown
}

export type EventListener<E extends ViewerEvent = ViewerEvent> = (event: E) => void

/**
 * Synchronous notifications between objects. Classes derive from it; a class with another base takes its
 * operations through `EventDispatcher.prototype.apply(TheClass.prototype)`.
 */
export class EventDispatcher {
  /** Made at first use. An owner drops all listeners by putting an empty map here. */
  declare listeners?: Map<string, EventListener[]>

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

  /** A listener added twice is called twice. */
  addEventListener<E extends ViewerEvent>(type: string, listener: EventListener<E>): void {
    this.listeners ??= new Map()
    const list = this.listeners.get(type)
    if (list) list.push(listener as EventListener)
    else this.listeners.set(type, [listener as EventListener])
  }

  hasEventListener<E extends ViewerEvent>(type: string, listener: EventListener<E>): boolean {
    return this.listeners?.get(type)?.includes(listener as EventListener) ?? false
  }

  removeEventListener<E extends ViewerEvent>(type: string, listener: EventListener<E>): void {
    this.listeners ??= new Map()
    const list = this.listeners.get(type)
    const at = list?.indexOf(listener as EventListener) ?? -1
    if (at >= 0) list?.splice(at, 1)
  }

  /** Calls the listeners that the type has now; changes that they make to the list count from the next event. */
  fireEvent<E extends ViewerEvent>(event: E | string): void {
    this.listeners ??= new Map()
    const record: ViewerEvent = typeof event === 'string' ? { type: event } : event
    record.target ??= this
    if (!record.type) throw new Error('event type unknown.')
    for (const listener of [...(this.listeners.get(record.type) ?? [])]) listener.call(this, record)
  }

  dispatchEvent<E extends ViewerEvent>(event: E | string): void {
    this.fireEvent(event)
  }
}
