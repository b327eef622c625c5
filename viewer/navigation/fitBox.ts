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

/** From a view that is filled to one that shows the same within a part of it. */
export function fitIntoPart(
  { position, target }: Placement,
  up: Vector3,
  fov: number,
  aspect: number,
  { left, right, top, bottom }: ViewPart,
): Placement {
  const back = new Vector3().subVectors(position, target)
  back.multiplyScalar(Math.min(1, aspect) / Math.min(bottom - top, (right - left) * aspect))
  const height = 2 * halfHeight(fov) * back.length()
  const eye = back.clone().negate()
  const middle = target
    .clone()
    .addScaledVector(upOfView(eye, up), ((top + bottom - 1) / 2) * height)
    .addScaledVector(rightOfView(eye, up), ((1 - left - right) / 2) * height * aspect)
  return { position: back.add(middle), target: middle }
}
