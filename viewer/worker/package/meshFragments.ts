import type { MeshFragments } from '../../shared/fragments'

/** Finds out which fragments use which mesh. */
export function meshFragments(packIds: Int32Array, entityIndexes: Int32Array): MeshFragments {
  const fragments = sortBy(
    packIds,
    sortBy(
      entityIndexes,
      packIds.map((_, fragment) => fragment),
    ),
  )
  const starts: number[] = []
  const packs: number[] = []
  const entries: number[] = []
  for (let i = 0; i < fragments.length; i++) {
    const pack = packIds[fragments[i]]
    const entry = entityIndexes[fragments[i]]
    if (pack === packs.at(-1) && entry === entries.at(-1)) continue
    starts.push(i)
    packs.push(pack)
    entries.push(entry)
  }
  starts.push(fragments.length)
  return {
    packs: Int32Array.from(packs),
    entries: Int32Array.from(entries),
    starts: Int32Array.from(starts),
    fragments,
  }
}

/** Sorts positions by their keys, first by the low half of a key. Equal keys keep the order they had. */
function sortBy(keys: Int32Array, positions: Int32Array): Int32Array {
  let from = positions
  for (const shift of [0, 16]) {
    // The sign bit is turned round, so that negative keys come first.
    const digitOf = (position: number) => ((keys[position] ^ 0x80000000) >>> shift) & 0xffff
    const places = new Int32Array(0x10001)
    for (let i = 0; i < from.length; i++) places[digitOf(i) + 1]++
    for (let digit = 1; digit < places.length; digit++) places[digit] += places[digit - 1]
    const to = new Int32Array(from.length)
    for (let i = 0; i < from.length; i++) to[places[digitOf(from[i])]++] = from[i]
    from = to
  }
  return from
}
