import { PAYLOADS, SHORTEST } from './ops'

/**
 * Where the op ends that begins at `start`, without reading what it says. An answer beyond the last byte means: there
 * or later. It is infinite for an op that nobody can read.
 */
export function endOfOp(bytes: Uint8Array, start: number): number {
  let at = afterVarints(bytes, start, 2)
  if (at > bytes.length) return at
  const payload = PAYLOADS[varintAt(bytes, start)]
  if (!payload) return Infinity
  let repeats = 1
  if (payload.countedBy) {
    const count = at
    at = afterVarints(bytes, at, 1)
    if (at > bytes.length) return at
    repeats = Math.ceil(varintAt(bytes, count) / payload.countedBy)
  }
  for (const field of payload.fields) {
    const length = SHORTEST[field] * repeats
    at = field === 'varint' || field === 'point' ? afterVarints(bytes, at, length) : at + length
  }
  return at
}

function afterVarints(bytes: Uint8Array, start: number, count: number): number {
  let at = start
  let left = count
  for (; left > 0 && at < bytes.length; at++) if (bytes[at] < 0x80) left--
  return at + left
}

/** Its last byte is known to be there. */
function varintAt(bytes: Uint8Array, start: number): number {
  let value = 0
  for (let at = start, shift = 0; ; at++, shift += 7) {
    value |= (bytes[at] & 0x7f) << shift
    if (bytes[at] < 0x80) return value >>> 0
  }
}
