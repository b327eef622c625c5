import type { Vector3 } from '../../foundation/three'

export type Axis = 'x' | 'y' | 'z'

/**
 * The parts of a distance along the axes: a way from one point to the other that first runs on the level, and then up
 * or down.
 */
export function legsOf(
  from: Vector3,
  to: Vector3,
  up: Vector3,
): { axis: Axis; from: Vector3; to: Vector3 }[] {
  let corner = from
  return axesFor(up).map((axis) => {
    const start = corner
    corner = start.clone()
    corner[axis] = to[axis]
    return { axis, from: start, to: corner }
  })
}

function axesFor({ x, y, z }: Vector3): Axis[] {
  const [ax, ay, az] = [Math.abs(x), Math.abs(y), Math.abs(z)]
  if (az > ax && az > ay) return ['x', 'y', 'z']
  return ay > ax && ay > az ? ['x', 'z', 'y'] : ['y', 'z', 'x']
}
