import { Raycaster } from '../foundation/three'

/** A ray in the world. It derives from the library's, so that the library's own objects can be hit as well. */
export class PickRay extends Raycaster {
  /** Nearer hits are dropped; world units. */
  precision = 1e-4
  /** How far a line may lie beside the ray, in the line's own units. */
  linePrecision = 1
}
