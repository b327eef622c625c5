/** Copies what may go to a worker, and throws if it may not. Browsers have a function for it only since 2022. */
export function copyMessage<Message>(message: Message): Message {
  return copy(message) as Message
}

function copy(value: unknown): unknown {
  if (typeof value === 'function' || typeof value === 'symbol')
    throw new TypeError(`${String(value)} is no data`)
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return value.map(copy)
  if (value instanceof ArrayBuffer) return value.slice(0)
  if (ArrayBuffer.isView(value)) return (value as Uint8Array).slice()
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, copy(part)]))
}
