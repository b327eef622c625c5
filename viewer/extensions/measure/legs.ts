import { Matrix4, type Vector3 } from '../../foundation/three'

export type Axis = 'x' | 'y' | 'z'

/**
 * The parts of a distance along the axes: a way from one point to the other that first runs on the level, and then up
 * or down. The axes are those of a sheet that lies somewhere in the world, or the world's own.
 */
export function legsOf(
  from: Vector3,
  to: Vector3,
  up: Vector3,
  placement = new Matrix4(),
): { axis: Axis; from: Vector3; to: Vector3 }[] {
  const toSheet = placement.clone().invert()
  const end = to.clone().applyMatrix4(toSheet)
  let corner = from.clone().applyMatrix4(toSheet)
  return axesFor(up).map((axis) => {
    const start = corner
    corner = start.clone()
    corner[axis] = end[axis]
    return { axis, from: start.clone().applyMatrix4(placement), to: corner.clone().applyMatrix4(placement) }
  })
}

function axesFor({ x, y, z }: Vector3): Axis[] {
  const [ax, ay, az] = [Math.abs(x), Math.abs(y), Math.abs(z)]
  if (az > ax && az > ay) return ['x', 'y', 'z']
  return ay > ax && ay > az ? ['x', 'z', 'y'] : ['y', 'z', 'x']
}
