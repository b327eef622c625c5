import { type Box3, Sphere, Vector3 } from '../foundation/three'
import { halfHeight, MAX_FOV } from './lens'
import { rightOfView, upOfView } from './viewAxes'

export interface Placement {
  position: Vector3
  target: Vector3
}

/** But for rounding. */
export function isSamePlace(one: Placement, other: Placement): boolean {
  const slack = 1e-6 * one.position.distanceTo(one.target)
  return one.position.distanceTo(other.position) <= slack && one.target.distanceTo(other.target) <= slack
}

/**
 * Steps back from the box along the line of sight until its bounding sphere fills the view.
 * `fov` in degrees, `aspect` is width / height of the screen.
 */
export function fitBox(from: Placement, fov: number, box: Box3, aspect: number, is2D: boolean): Placement {
  const { center, radius } = box.getBoundingSphere(new Sphere())
  // A wide angle sees the front of the sphere larger than its middle.
  const widening = is2D ? 1 : Math.max(1, 0.9 + (fov / MAX_FOV) * 0.5)
  const distance = ((radius || 1) * widening) / halfHeight(fov) / Math.min(1, aspect)
  const back = new Vector3().subVectors(from.position, from.target)
  if (back.lengthSq() === 0) back.set(0, 0, 1)
  return { position: back.setLength(distance).add(center), target: center }
}

/** A part of the view: its edges in shares of the view's size, from the top left corner. */
export interface ViewPart {
  left: number
  right: number
  top: number
  bottom: number
}

export const WHOLE_VIEW: ViewPart = { left: 0, right: 1, top: 0, bottom: 1 }

/** How a view sees: its vertical angle in degrees, and its width over its height. */
export interface Lens {
  fov: number
  aspect: number
  isPerspective: boolean
}

/** Of what is free, that a building may take. */
const FILLED = 0.95

/**
 * From a view that shows the whole box to one with the box in the middle of a part of it. Near corners look larger, so
 * that the middle of a box isn't that of its picture. A sheet fills the part. Buildings are turned, and only step back
 * where they are too large for it.
 */
export function fitIntoPart(
  { position, target }: Placement,
  up: Vector3,
  box: Box3,
  lens: Lens,
  part: ViewPart,
  isSheet: boolean,
): Placement {
  const back = new Vector3().subVectors(position, target)
  const middle = target.clone()
  const axes = axesOf(back, up, lens, part)
  // Each step leaves a small part of what was missing.
  for (let step = 0; step < 6; step++) {
    const seen = axes.map(({ axis }) => seenAlong(axis, box, back, middle, lens.isPerspective))
    const filled = Math.max(...axes.map(({ room }, i) => (seen[i][1] - seen[i][0]) / room))
    for (const [i, { axis, wanted }] of axes.entries()) {
      middle.addScaledVector(axis, ((seen[i][0] + seen[i][1]) / 2 - wanted) * back.length())
    }
    if (isSheet && filled > 0) back.multiplyScalar(filled)
    else if (filled > FILLED) back.multiplyScalar(filled / FILLED)
  }
  return { position: back.add(middle), target: middle }
}

/** Whether a view shows all of a box there. */
export function isInPart(
  { position, target }: Placement,
  up: Vector3,
  box: Box3,
  lens: Lens,
  part: ViewPart,
): boolean {
  const back = new Vector3().subVectors(position, target)
  return axesOf(back, up, lens, part).every(({ axis, wanted, room }) => {
    const [low, high] = seenAlong(axis, box, back, target, lens.isPerspective)
    return low >= wanted - room / 2 && high <= wanted + room / 2
  })
}

/** Across and up the view, with the middle of a part and its size in shares of the distance. */
function axesOf(back: Vector3, up: Vector3, lens: Lens, { left, right, top, bottom }: ViewPart) {
  const eye = back.clone().negate()
  const height = 2 * halfHeight(lens.fov)
  const width = height * lens.aspect
  return [
    { axis: rightOfView(eye, up), wanted: ((left + right - 1) / 2) * width, room: (right - left) * width },
    { axis: upOfView(eye, up), wanted: ((1 - top - bottom) / 2) * height, room: (bottom - top) * height },
  ]
}

/** Between which places a view shows the box, from its middle and in shares of the distance. */
function seenAlong(
  axis: Vector3,
  { min, max }: Box3,
  back: Vector3,
  target: Vector3,
  isPerspective: boolean,
): [number, number] {
  const distance = back.length()
  const places = Array.from({ length: 8 }, (_, corner) => {
    const way = new Vector3(
      corner & 1 ? max.x : min.x,
      corner & 2 ? max.y : min.y,
      corner & 4 ? max.z : min.z,
    ).sub(target)
    return way.dot(axis) / (isPerspective ? distance - way.dot(back) / distance : distance)
  })
  return [Math.min(...places), Math.max(...places)]
}
