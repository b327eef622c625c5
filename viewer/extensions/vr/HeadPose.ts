import { Quaternion, Vector3 } from '../../foundation/three'

/** Where a head is, in metres, and how it is turned. With y up, ahead is -z. */
export class HeadPose {
  readonly position = new Vector3()
  readonly orientation = new Quaternion()
}
