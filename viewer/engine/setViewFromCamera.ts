import { type Box3, Matrix4, Vector3 } from '../foundation/three'
import { isFiniteVector } from '../navigation/motion'
import { Navigation } from '../navigation/Navigation'
import { UnifiedCamera } from '../navigation/UnifiedCamera'
import type { RenderModel } from '../scene/RenderModel'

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

/** Whose camera is set. */
export interface ViewHost {
  camera: UnifiedCamera
  model: RenderModel | null
  api: { navigation: Navigation }
  controls: { endTransition(): void }
  syncCamera(worldUpChanged: boolean): void
  cameraChanged(): void
}

/** The camera tells the height of an orthographic view by its distance from the target. */
export function adjustOrthoCamera(box: Box3 | null | undefined, description: CameraDescription): void {
  const { position, target, isPerspective, orthoScale } = description
  if (isPerspective || !box) return
  const size = box.min.distanceTo(box.max)
  const view = target.clone().sub(position)
  const distance = view.length()
  view.normalize()
  // Of a drawing that has just begun to load there is nothing to measure the view by.
  if (size > 0 && distance > 1000 * size) {
    target.copy(position).addScaledVector(view, position.distanceTo(box.getCenter(new Vector3())))
  } else {
    position.copy(target).addScaledVector(view, -(orthoScale || distance))
  }
}

/** A view that is incomplete changes nothing. */
export function setViewFromCamera(
  engine: ViewHost,
  description: CameraDescription,
  skipTransition = false,
): void {
  const { camera, model } = engine
  const { navigation } = engine.api
  if (![description.position, description.target, description.up].every(isFiniteVector)) return
  if (!Number.isFinite(description.fov)) description.fov = camera.fov
  if (!Number.isFinite(description.orthoScale)) description.orthoScale = undefined
  adjustOrthoCamera(model?.getBoundingBox(), description)
  const fileUp = new Vector3().fromArray(model?.getUpVector() ?? [0, 0, 0])
  const isUpKnown = isFiniteVector(fileUp) && fileUp.lengthSq() > 0
  const worldUp = isUpKnown ? fileUp : Navigation.snapToAxis(description.up.clone())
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

function placeCamera(engine: ViewHost, description: CameraDescription): void {
  const { camera } = engine
  engine.controls.endTransition()
  const { up, position, target, fov, isPerspective, orthoScale } = description
  camera.up.copy(up)
  // A lock is for the user's hands: whatever is locked, a model stands on its feet.
  camera.worldup.copy(up).normalize()
  camera.position.copy(position)
  camera.target.copy(target)
  camera.fov = isPerspective ? fov : UnifiedCamera.ORTHO_FOV
  if (!isPerspective) camera.saveFov = fov
  camera.isPerspective = isPerspective
  camera.orthoScale = orthoScale
  camera.dirty = true
  const { navigation } = engine.api
  navigation?.setView(position, target)
  navigation?.setPivotPoint(target)
  engine.syncCamera(true)
}

const STANDARD_UP = new Vector3(0, 1, 0)
const ANY_SIDE = new Vector3(1, 0, 0)

/** The axis along which the vector is longest. */
export function dominantAxis({ x, y, z }: Vector3): 'x' | 'y' | 'z' {
  if (Math.abs(y) > Math.abs(x)) return Math.abs(z) > Math.abs(y) ? 'z' : 'y'
  return Math.abs(z) > Math.abs(x) ? 'z' : 'x'
}

/** Carries the world up onto (0, 1, 0). */
export function worldUpTransform(up: Vector3): Matrix4 {
  const axis = up.clone().cross(STANDARD_UP)
  if (axis.lengthSq() === 0) axis.copy(ANY_SIDE)
  const angle = Math.acos(Math.min(Math.max(up.dot(STANDARD_UP), -1), 1))
  return new Matrix4().makeRotationAxis(axis.normalize(), angle)
}
