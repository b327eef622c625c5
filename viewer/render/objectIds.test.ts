/*
 * Checks how ids are read from pixels, found in a block and turned into colours, and how a block
 * is cut at the target's edge.
 */
import { expect, test } from 'vitest'
import { blockAround, idAsColor, idFromPixel, nearestId } from './objectIds'

// 5 + 1 * 256 = 261. Bit 23 is the sign, so a blue of 128 gives the lowest id.
test.each([
  [[5, 1, 0], 261],
  [[255, 255, 255], -1],
  [[0, 0, 128], -8388608],
  [[255, 255, 127], 8388607],
])('bytes %j are id %i', ([r, g, b], id) => {
  // The leading 9 shifts the pixel to index 1.
  expect(idFromPixel(Uint8Array.of(9, r, g, b, 255), 1)).toBe(id)
  if (id !== -1) expect(idAsColor(id).map((channel) => channel * 255)).toEqual([r, g, b])
})

test('of a block, the object nearest to a pixel counts', () => {
  const block = (...ids: number[]) => Uint8Array.from(ids.flatMap((id) => [id, id >> 8, id >> 16, 255]))
  const ids = block(42, -1, -1, -1, -1, 7)
  // 7 is one column away, 42 a column and a row.
  expect(nearestId(ids, 3, 1, 1)).toBe(7)
  expect(nearestId(ids, 3, 0, 1)).toBe(42)
  expect(nearestId(block(-1, -3), 2, 0, 0)).toBe(-3)
  expect(nearestId(block(-1, -1), 2, 0, 0)).toBe(-1)
})

test('a block is centred on its pixel and ends at the edge of the target', () => {
  const target = { width: 100, height: 50 }
  expect(blockAround(0.01, 0.01, 1, target)).toEqual({ x: 50, y: 25, width: 1, height: 1 })
  expect(blockAround(0.01, 0.01, 5, target)).toEqual({ x: 48, y: 23, width: 5, height: 5 })
  // Left is 0 - 2 = -2, so 3 of 5 columns remain.
  expect(blockAround(-1, 0.999, 5, target)).toEqual({ x: 0, y: 47, width: 3, height: 3 })
  expect(blockAround(1.2, 0, 5, target)).toBeNull()
})
