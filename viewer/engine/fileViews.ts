/*
 * Brings a view, stored in a file or worked out from the model's box, to the camera. The
 * description is changed in place on the way: an orthographic one gets its distance adjusted, and
 * its up vector gives way to the world up. Then the camera is either set at once or sent there by
 * a transition of the navigation, and the engine is told in both cases. The two functions at the
 * end stand apart from that path and only work out axes.
 */
import { type Box3, Matrix4, Vector3 } from '../foundation/three'
import { Navigation } from '../navigation/Navigation'
import { UnifiedCamera } from '../navigation/UnifiedCamera'
import type { RenderModel } from '../scene/RenderModel'
import type { Viewer3DImpl } from './Viewer3DImpl'

/** A view as files and saved states hold it. */
export interface CameraDescription {
  position: Vector3
  target: Vector3
  up: Vector3
  /** Vertical, in degrees. */
  fov: number
  isPerspective: boolean
  /** Height of an orthographic view in world units. */
  orthoScale?: number
}

/** The file's camera, or one that sees the whole model from above its z axis. */
export function viewOfModel(model: RenderModel, { fov, up, aspect }: UnifiedCamera): CameraDescription {
  const camera = model.getDefaultCamera()
  if (camera) {
    const { position, target } = camera
    // The vectors are copied because adjustOrthoCamera later moves position or target in place,
    // which must not reach the model's own camera.
    return { ...camera, position: position.clone(), target: target.clone(), up: camera.up.clone() }
  }
  const box = model.getBoundingBox() as Box3
  const target = box.getCenter(new Vector3())
  const size = box.getSize(new Vector3())
  // An upright screen is narrower than it is high.
  const distance = (1.5 * Math.max(size.x, size.y, size.z)) / Math.min(aspect, 1)
  // With sides of 10, 20 and 4 the distance is 1.5 * 20 = 30; at an aspect of 0.5 it becomes 60.
  const position = target.clone().add(new Vector3(0, 0, distance))
  return { position, target, up: up.clone(), fov, isPerspective: true }
}

/** The camera tells the height of an orthographic view by its distance from the target. */
export function adjustOrthoCamera(box: Box3 | null | undefined, description: CameraDescription): void {
  const { position, target, isPerspective, orthoScale } = description
  if (isPerspective || !box) return
  const view = target.clone().sub(position)
  const distance = view.length()
  view.normalize()
  if (distance > 1000 * box.min.distanceTo(box.max)) {
    // The position stays here, and the target comes to the depth of the model's centre.
    target.copy(position).addScaledVector(view, position.distanceTo(box.getCenter(new Vector3())))
  } else {
    // An orthoScale of 8 puts the camera 8 units from the target; without one, or with 0, the
    // distance stays.
    position.copy(target).addScaledVector(view, -(orthoScale || distance))
  }
}

export function setViewFromCamera(
  engine: Viewer3DImpl,
  description: CameraDescription,
  skipTransition = false,
): void {
  const { camera, model } = engine
  const { navigation } = engine.api
  adjustOrthoCamera(model?.getBoundingBox(), description)
  const fileUp = model?.getUpVector()
  // The model's own up vector goes before that of the description, which is snapped to an axis.
  const worldUp = fileUp ? new Vector3().fromArray(fileUp) : Navigation.snapToAxis(description.up.clone())
  description.up = worldUp
  if (navigation && skipTransition) placeCamera(engine, description)
  else if (navigation) {
    switchProjection(camera, description.isPerspective)
    const { position, target, fov } = description
    const up = navigation.computeOrthogonalUp(position, target)
    navigation.setRequestTransitionWithUp(true, position, target, fov, up, worldUp)
  }
  engine.cameraChanged()
}

export function switchProjection(camera: UnifiedCamera, isPerspective: boolean): void {
  if (isPerspective) camera.toPerspective()
  else camera.toOrthographic()
}

function placeCamera(engine: Viewer3DImpl, description: CameraDescription): void {
  const { camera } = engine
  engine.controls.endTransition()
  const { up, position, target, fov, isPerspective, orthoScale } = description
  camera.up.copy(up)
  camera.position.copy(position)
  camera.target.copy(target)
  camera.fov = isPerspective ? fov : UnifiedCamera.ORTHO_FOV
  // The orthographic camera has a fixed angle, so the one from the description is kept aside.
  if (!isPerspective) camera.saveFov = fov
  camera.isPerspective = isPerspective
  camera.orthoScale = orthoScale
  camera.dirty = true
  const { navigation } = engine.api
  navigation?.setWorldUpVector(up)
  navigation?.setView(position, target)
  navigation?.setPivotPoint(target)
  engine.syncCamera(true)
}

const STANDARD_UP = new Vector3(0, 1, 0)
const ANY_SIDE = new Vector3(1, 0, 0)

/** The axis along which the vector is longest. */
export function dominantAxis({ x, y, z }: Vector3): 'x' | 'y' | 'z' {
  // On a tie x goes before y and y before z, as the comparisons are strict: (1, 1, 0) gives x.
  if (Math.abs(y) > Math.abs(x)) return Math.abs(z) > Math.abs(y) ? 'z' : 'y'
  return Math.abs(z) > Math.abs(x) ? 'z' : 'x'
}

/** Carries the world up onto (0, 1, 0). */
export function worldUpTransform(up: Vector3): Matrix4 {
  const axis = up.clone().cross(STANDARD_UP)
  // Parallel vectors have no cross product to turn about. Then the angle is 0 or half a turn, and
  // a sideways axis serves both.
  if (axis.lengthSq() === 0) axis.copy(ANY_SIDE)
  // The vector must have length 1. Rounding may still bring the product just above 1, where acos
  // gives NaN.
  const angle = Math.acos(Math.min(Math.max(up.dot(STANDARD_UP), -1), 1))
  return new Matrix4().makeRotationAxis(axis.normalize(), angle)
}
