/**
 * Brings along what browsers before 2022 lack: phones with a built-in browser that nobody updates, and iPhones before
 * iOS 15.4. Whatever runs by itself imports it first: pages, the viewer, each worker. Other people's pages see it, too,
 * so a function stands here only if it is all that browsers make of it.
 */

type Listener = Parameters<EventTarget['addEventListener']>

function bring(owner: object, name: string, value: unknown): void {
  if (!(name in owner)) Object.defineProperty(owner, name, { value, configurable: true, writable: true })
}

function at(this: ArrayLike<unknown>, index: number): unknown {
  const place = Math.trunc(index) || 0
  return this[place < 0 ? place + this.length : place]
}
for (const { prototype } of [Array, String, Object.getPrototypeOf(Int8Array)]) bring(prototype, 'at', at)

const isOwn = Object.prototype.hasOwnProperty
bring(Object, 'hasOwn', (owner: object, name: PropertyKey) => isOwn.call(owner, name))

const page = globalThis as { Element?: { prototype: object } }
if (page.Element) bring(page.Element.prototype, 'replaceChildren', replaceChildren)

function replaceChildren(
  this: { textContent: string; append(...parts: unknown[]): void },
  ...parts: unknown[]
) {
  this.textContent = ''
  this.append(...parts)
}

if (!('reason' in AbortSignal.prototype)) {
  const { abort } = AbortController.prototype
  AbortController.prototype.abort = function (
    reason = new DOMException('It is no longer wanted.', 'AbortError'),
  ) {
    if (!this.signal.aborted) Object.assign(this.signal, { reason })
    abort.call(this)
  }
}
bring(AbortSignal.prototype, 'throwIfAborted', function (this: AbortSignal) {
  if (this.aborted) throw this.reason
})

// Chrome before 88 would leave listeners where they are when their signal ends.
let knowsSignals = false
new EventTarget().addEventListener('', null, {
  get signal() {
    knowsSignals = true
    return undefined
  },
})
if (!knowsSignals) {
  const { addEventListener } = EventTarget.prototype
  EventTarget.prototype.addEventListener = function (...[type, listener, options]: Listener) {
    // Whoever calls it without an object means the page.
    const target = this ?? globalThis
    const signal = typeof options === 'object' ? options.signal : undefined
    if (signal?.aborted) return
    addEventListener.call(target, type, listener, options)
    signal?.addEventListener('abort', () => target.removeEventListener(type, listener, options))
  }
}
