import { Object3D, type Quaternion } from '../../foundation/three'
import type { UnifiedCamera } from '../../navigation/UnifiedCamera'
import { orient } from '../../navigation/viewAxes'

const turned = new Object3D()

/** How the camera will be turned by what has changed in this frame. Valid until the next call. */
export function turnOfView({ target, position, up }: UnifiedCamera): Quaternion {
  orient(turned, target, position, up)
  return turned.quaternion
}
