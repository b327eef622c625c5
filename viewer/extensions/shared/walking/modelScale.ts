import type { Viewer3D } from '../../../core/Viewer3D'
import { Vector3 } from '../../../foundation/three'

const SHARE = 0.1
/** Flat models have a size as well. */
const LEAST = 0.0001

const size = new Vector3()

/** How far a step through the model goes, in its units. */
export function modelScale({ engine }: Viewer3D): number {
  const bounds = engine.model?.getBoundingBox()
  if (!bounds) return 1
  bounds.getSize(size)
  return Math.max(SHARE * Math.min(size.x, size.y, size.z), LEAST)
}
