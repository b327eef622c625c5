/*
 * Cuts the columns of a fragment list down to the fragments of chosen objects: it settles the row
 * numbers first, then picks those rows from each column.
 */
import type { FragmentColumns } from './readFragments'

/** The fragments of the wanted objects, in the order in which those were asked for. */
export function filterFragments(fragments: FragmentColumns, objectIds: number[]): FragmentColumns {
  const found = new Map<number, number[]>(objectIds.map((id) => [id, []]))
  for (let fragment = 0; fragment < fragments.length; fragment++) {
    found.get(fragments.fragId2dbId[fragment])?.push(fragment)
  }
  // An object's fragments keep their order; an id asked for twice counts once.
  const kept = [...found.values()].flat()

  function pick<Column extends Float32Array | Int32Array>(column: Column, size = 1): Column {
    const picked = column.slice(0, kept.length * size) as Column
    for (let at = 0; at < picked.length; at++) {
      // With size 6 and kept rows [4, 2], place 7 is filled from 2 * 6 + 1 = 13.
      picked[at] = column[kept[Math.trunc(at / size)] * size + (at % size)]
    }
    return picked
  }
  return {
    length: kept.length,
    numLoaded: 0,
    boxes: pick(fragments.boxes, 6),
    transforms: pick(fragments.transforms, 12),
    materials: pick(fragments.materials),
    packIds: pick(fragments.packIds),
    entityIndexes: pick(fragments.entityIndexes),
    fragId2dbId: pick(fragments.fragId2dbId),
    polygonCounts: fragments.polygonCounts && pick(fragments.polygonCounts),
    topoIndexes: fragments.topoIndexes && pick(fragments.topoIndexes),
  }
}
