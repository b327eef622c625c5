/*
 * Times the building of a tree over 300,000 random boxes and relates it to sorting their
 * coordinates, so that the figure depends less on the speed of the machine.
 */
import { test } from 'vitest'
import { fastest, figure } from '../../test/figure'
import { BVHBuilder } from './BVHBuilder'

const FRAGMENTS = 300_000

test('hierarchy of boxes of a large building', () => {
  const boxes = new Float32Array(FRAGMENTS * 6)
  for (let fragment = 0; fragment < FRAGMENTS; fragment++) {
    for (let axis = 0; axis < 3; axis++) {
      const low = Math.random() * (axis === 2 ? 300 : 60)
      boxes[fragment * 6 + axis] = low
      boxes[fragment * 6 + 3 + axis] = low + Math.random()
    }
  }
  const fragments = { length: FRAGMENTS, boxes, materials: new Int32Array(FRAGMENTS) }
  const coordinates = Float32Array.from({ length: FRAGMENTS * 3 }, () => Math.random())

  // `sort` works in place, so each run needs a fresh copy in random order.
  const sort = fastest(() => coordinates.slice().sort())
  const build = fastest(() => new BVHBuilder(fragments).build({}))
  figure('hierarchy of 300,000 boxes ÷ sorting their 900,000 coordinates', build / sort, 5)
})
