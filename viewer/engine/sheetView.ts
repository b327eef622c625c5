import { type Box3, Vector3 } from '../foundation/three'
import { type ViewPart, WHOLE_VIEW } from '../navigation/fitBox'
import { UnifiedCamera } from '../navigation/UnifiedCamera'
import type { CameraDescription } from './setViewFromCamera'

/** Fits a part of a sheet into what is free of a view of that aspect, straight from above. */
export function sheetView(box: Box3, aspect: number, free: ViewPart | null): CameraDescription {
  const { left, right, top, bottom } = free ?? WHOLE_VIEW
  const size = box.getSize(new Vector3())
  const [width, height] = [size.x || 1, size.y || 1]
  const target = box.getCenter(new Vector3())
  const orthoScale = Math.max(height / (bottom - top), width / (right - left) / aspect)
  target.x += ((1 - left - right) / 2) * orthoScale * aspect
  target.y += ((top + bottom - 1) / 2) * orthoScale
  const position = target.clone()
  position.z += orthoScale
  // The up vector lies along the line of sight: a little lean tells what is up on the sheet.
  target.y += 1e-6 * height
  const up = new Vector3(0, 0, 1)
  return { position, target, up, fov: UnifiedCamera.ORTHO_FOV, isPerspective: false, orthoScale }
}
