import type { Box3Record, PlaneRecord, Vector3Record } from './vectors'

/** Boxes as six numbers in a flat array: min x, y, z, max x, y, z. `at` is where a box begins. */

export type FlatBoxes = Float32Array

export function clearBox(boxes: FlatBoxes, at: number): void {
  boxes[at] = boxes[at + 1] = boxes[at + 2] = Infinity
  boxes[at + 3] = boxes[at + 4] = boxes[at + 5] = -Infinity
}

/** Fills a box of two corners. */
export function readBox<Box extends Box3Record>(boxes: ArrayLike<number>, at: number, box: Box): Box {
  const { min, max } = box
  min.x = boxes[at]
  min.y = boxes[at + 1]
  min.z = boxes[at + 2]
  max.x = boxes[at + 3]
  max.y = boxes[at + 4]
  max.z = boxes[at + 5]
  return box
}

export function writeBox(boxes: { [place: number]: number }, at: number, { min, max }: Box3Record): void {
  boxes[at] = min.x
  boxes[at + 1] = min.y
  boxes[at + 2] = min.z
  boxes[at + 3] = max.x
  boxes[at + 4] = max.y
  boxes[at + 5] = max.z
}

/** The first box grows to hold the second. */
export function addBox(boxes: FlatBoxes, at: number, added: FlatBoxes, addedAt: number): void {
  if (added[addedAt] < boxes[at]) boxes[at] = added[addedAt]
  if (added[addedAt + 1] < boxes[at + 1]) boxes[at + 1] = added[addedAt + 1]
  if (added[addedAt + 2] < boxes[at + 2]) boxes[at + 2] = added[addedAt + 2]
  if (added[addedAt + 3] > boxes[at + 3]) boxes[at + 3] = added[addedAt + 3]
  if (added[addedAt + 4] > boxes[at + 4]) boxes[at + 4] = added[addedAt + 4]
  if (added[addedAt + 5] > boxes[at + 5]) boxes[at + 5] = added[addedAt + 5]
}

/** The box grows to hold a point of a flat array of points. */
export function addPoint(boxes: FlatBoxes, at: number, points: Float32Array, pointAt: number): void {
  for (let i = 0; i < 3; i++) {
    const value = points[pointAt + i]
    if (value < boxes[at + i]) boxes[at + i] = value
    if (value > boxes[at + 3 + i]) boxes[at + 3 + i] = value
  }
}

/** How far a point is from the box; 0 within it. */
export function distanceToBox(boxes: FlatBoxes, at: number, { x, y, z }: Vector3Record): number {
  const dx = Math.max(boxes[at] - x, x - boxes[at + 3], 0)
  const dy = Math.max(boxes[at + 1] - y, y - boxes[at + 4], 0)
  const dz = Math.max(boxes[at + 2] - z, z - boxes[at + 5], 0)
  return Math.sqrt(dx * dx + dy * dy + dz * dz)
}

/** The numbers of all boxes that a plane crosses, or misses by no more than `slack`. Its normal has length 1. */
export function boxesAcross(boxes: FlatBoxes, { normal, constant }: PlaneRecord, slack: number): number[] {
  const { x, y, z } = normal
  const [sizeX, sizeY, sizeZ] = [x, y, z].map(Math.abs)
  const across: number[] = []
  for (let at = 0; at < boxes.length; at += 6) {
    const ax = boxes[at]
    const ay = boxes[at + 1]
    const az = boxes[at + 2]
    const bx = boxes[at + 3]
    const by = boxes[at + 4]
    const bz = boxes[at + 5]
    // Both are twice what they should be.
    const distance = x * (ax + bx) + y * (ay + by) + z * (az + bz) + 2 * constant
    const reach = sizeX * (bx - ax) + sizeY * (by - ay) + sizeZ * (bz - az) + 2 * slack
    if (Math.abs(distance) <= reach) across.push(at / 6)
  }
  return across
}

/** Surface of the box; 0 when it is empty. */
export function boxArea(boxes: FlatBoxes, at: number): number {
  const x = boxes[at + 3] - boxes[at]
  const y = boxes[at + 4] - boxes[at + 1]
  const z = boxes[at + 5] - boxes[at + 2]
  return x < 0 || y < 0 || z < 0 ? 0 : 2 * (x * y + y * z + z * x)
}

export function extentAlong(boxes: FlatBoxes, at: number, axis: number): number {
  return boxes[at + 3 + axis] - boxes[at + axis]
}

/** 0, 1 or 2; the earlier axis when extents are equal. */
export function widestAxis(boxes: FlatBoxes, at: number): number {
  let widest = extentAlong(boxes, at, 1) > extentAlong(boxes, at, 0) ? 1 : 0
  if (extentAlong(boxes, at, 2) > extentAlong(boxes, at, widest)) widest = 2
  return widest
}
