import type { Box3, Vector3 } from '../foundation/three'

export interface ClipPlanes {
  near: number
  far: number
}

/** Planes close around a box in the camera's own space, where it looks along -z; with room for a ground shadow. */
export function clipPlanes({ min, max }: Box3, isPerspective: boolean): ClipPlanes {
  const margin = 0.00001 * (max.z - min.z)
  const room = 0.5 * (max.y - min.y)
  let near = -(max.z + margin) - room
  const far = -(min.z - margin) + room
  // Depth steps get too coarse when the near plane is too close.
  if (isPerspective) near = Math.max(near, Math.min(1, Math.abs(far - near) * 0.0001))
  return { near, far: Math.max(far, near) }
}

/** Grows the box by its own mirror image below the ground. */
export function addMirrorImage(box: Box3, up: Vector3): void {
  for (const axis of ['x', 'y', 'z'] as const) {
    const height = (box.max[axis] - box.min[axis]) * up[axis]
    if (height >= 0) box.min[axis] -= height
    else box.max[axis] -= height
  }
}
