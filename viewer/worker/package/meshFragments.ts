import type { MeshFragments } from '../../shared/fragments'

/** Finds out which fragments use which mesh. */
export function meshFragments(packIds: Int32Array, entityIndexes: Int32Array): MeshFragments {
  const fragments = sortBy(packIds, sortBy(entityIndexes, Int32Array.from(packIds.keys())))
  const starts: number[] = []
  for (let i = 0; i < fragments.length; i++) {
    const [fragment, before] = [fragments[i], fragments[i - 1]]
    const isSame = packIds[fragment] === packIds[before] && entityIndexes[fragment] === entityIndexes[before]
    if (!isSame) starts.push(i)
  }
  const packs = Int32Array.from(starts, (start) => packIds[fragments[start]])
  const entries = Int32Array.from(starts, (start) => entityIndexes[fragments[start]])
  starts.push(fragments.length)
  return { packs, entries, starts: Int32Array.from(starts), fragments }
}

const DIGITS = [(key: number) => key & 0xffff, (key: number) => (key >>> 16) ^ 0x8000]

/** Sorts positions by their keys, half a key at a time. Equal keys keep the order they had. */
function sortBy(keys: Int32Array, positions: Int32Array): Int32Array {
  let from = positions
  for (const digitOf of DIGITS) {
    const places = new Int32Array(0x10001)
    for (const position of from) places[digitOf(keys[position]) + 1]++
    for (let digit = 1; digit < places.length; digit++) places[digit] += places[digit - 1]
    const to = new Int32Array(from.length)
    for (const position of from) to[places[digitOf(keys[position])]++] = position
    from = to
  }
  return from
}
