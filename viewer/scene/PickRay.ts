import { type Box3, Raycaster, Vector3 } from '../foundation/three'

/** How far beside a ray a line may lie: world units at the ray's origin, and more for each unit along it. */
export interface LineReach {
  atOrigin: number
  growth: number
}

const centre = new Vector3()
const size = new Vector3()
const grown = { min: new Vector3(), max: new Vector3() } as Box3

/** A ray in the world. It derives from the library's, so that the library's own objects can be hit as well. */
export class PickRay extends Raycaster {
  /** Nearer hits are dropped; world units. */
  precision = 1e-4
  /** A line is as thin as a pixel, and a finger is not: whoever casts from a screen says how many count. */
  lineReach: LineReach = { atOrigin: 0, growth: 0 }

  /** Whether a line in the box can be hit. */
  reaches(box: Box3): boolean {
    const { atOrigin, growth } = this.lineReach
    const farthest = box.getCenter(centre).distanceTo(this.ray.origin) + box.getSize(size).length() / 2
    const reach = atOrigin + growth * farthest
    grown.min.copy(box.min).subScalar(reach)
    grown.max.copy(box.max).addScalar(reach)
    return this.ray.intersectsBox(grown)
  }
}
