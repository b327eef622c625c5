import {
  BufferGeometry,
  CylinderGeometry,
  PlaneGeometry,
  TorusGeometry,
  Vector3,
} from '../../../foundation/three'

/** Shapes of handles. A length of 1 covers 100 pixels on the screen. */

export type Axis = 'X' | 'Y' | 'Z'

const QUARTER = Math.PI / 2
const UNITS = { X: new Vector3(1, 0, 0), Y: new Vector3(0, 1, 0), Z: new Vector3(0, 0, 1) }

export function createLineGeometry(axis: Axis): BufferGeometry {
  return new BufferGeometry().setFromPoints([new Vector3(), UNITS[axis]])
}

/** A line around an axis, in 64 pieces for a whole turn. Half a turn begins at +X around Y, and at +Y around X and Z. */
export function createCircleGeometry(radius: number, axis: Axis, turns = 1): BufferGeometry {
  const points = Array.from({ length: 64 * turns + 1 }, (_, i) => {
    const angle = (i * Math.PI) / 32
    const [cos, sin] = [radius * Math.cos(angle), radius * Math.sin(angle)]
    if (axis === 'X') return new Vector3(0, cos, sin)
    return axis === 'Y' ? new Vector3(cos, 0, sin) : new Vector3(sin, cos, 0)
  })
  return new BufferGeometry().setFromPoints(points)
}

/** A cone or a cylinder, its middle so far out on an axis. Its top is the far end. */
export function along(
  axis: Axis,
  middle: number,
  ...size: [top: number, bottom: number, height: number, sides: number]
) {
  const shape = new CylinderGeometry(...size, 1).translate(0, middle, 0)
  if (axis === 'X') shape.rotateZ(-QUARTER)
  if (axis === 'Z') shape.rotateX(QUARTER)
  return shape
}

/** A part of a ring around an axis. Its middle lies on +Z; around Z, on +X. */
export function ring(
  axis: Axis,
  arc: number,
  ...size: [radius: number, thickness: number, sides: number, pieces: number]
): BufferGeometry {
  const shape = new TorusGeometry(...size, arc)
  if (axis === 'Y') return shape.rotateZ((Math.PI - arc) / 2).rotateX(QUARTER)
  shape.rotateZ(-arc / 2)
  return axis === 'X' ? shape.rotateY(-QUARTER) : shape
}

/** A square between two axes, its middle so far out on both. It is seen from the third axis. */
export function square(plane: 'XY' | 'YZ' | 'XZ', side: number, middle: number): BufferGeometry {
  const shape = new PlaneGeometry(side, side)
  if (plane === 'XY') return shape.translate(middle, middle, 0)
  return plane === 'YZ'
    ? shape.rotateY(QUARTER).translate(0, middle, middle)
    : shape.rotateX(-QUARTER).translate(middle, 0, middle)
}
