import { MathUtils, Quaternion, Vector3 } from '../../foundation/three'

/** Radians. To follow a head that turns by less would only start the picture anew. */
export const LEAST_TURN = MathUtils.degToRad(0.1)

/** Where a head is, in metres, and how it is turned. With y up, ahead is -z. */
export class HeadPose {
  readonly position = new Vector3()
  readonly orientation = new Quaternion()
}
