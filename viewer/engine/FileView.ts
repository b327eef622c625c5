import { type Box3, Sphere, Vector3 } from '../foundation/three'
import { isSamePlace, type Placement } from '../navigation/fitBox'
import type { RenderModel } from '../scene/RenderModel'
import type { EngineControls } from './EngineOwner'
import type { ModelKind } from './ModelKind'
import {
  adjustOrthoCamera,
  type CameraDescription,
  setViewFromCamera,
  type ViewHost,
} from './setViewFromCamera'

/** Whose models are opened. */
interface FileViewHost extends ViewHost {
  readonly controls: EngineControls
  getVisibleBounds(includeGhosted: boolean): Box3
  kindOf(model: RenderModel): Pick<ModelKind, 'firstView'>
}

/** The view that a model opens with: its file names it, or its kind has one. "Home" leads there. */
export class FileView {
  /** Where it was taken from last. */
  private place: Placement = { position: new Vector3(), target: new Vector3() }

  constructor(private readonly engine: FileViewHost) {}

  show(model: RenderModel, skipTransition: boolean): void {
    const view = this.of(model)
    setViewFromCamera(this.engine, view, skipTransition)
    this.place = view
  }

  /**
   * The screen has another shape, or a drawing has grown: the model opens with another view now. "Home" leads there, and
   * whoever has done no more than turn the model since it was opened is taken along. Answers whether that was so.
   */
  renew(): boolean {
    const { engine, place: before } = this
    const { model, camera, controls } = engine
    if (!model) return false
    const { navigation } = engine.api
    const view = this.of(model)
    adjustOrthoCamera(model.getBoundingBox(), view)
    this.place = view
    controls.moveHomeView(view.position, view.target)
    const eye = this.isLeaving() ? null : eyeInNewView(camera, before, view, engine.getVisibleBounds(true))
    if (!eye) return false
    navigation.setView(eye, view.target)
    navigation.setPivotPoint(view.target)
    return true
  }

  /** The camera stands where the model was opened, and is on its way to nowhere else. */
  isShown(): boolean {
    return !this.isLeaving() && isSamePlace(this.engine.camera, this.place)
  }

  /** The camera is on its way somewhere, or asked to be. */
  isLeaving(): boolean {
    const { navigation } = this.engine.api
    return navigation.getRequestTransition() !== null || navigation.getTransitionActive()
  }

  private of(model: RenderModel): CameraDescription {
    const { camera } = this.engine
    return viewOfFile(model, camera.aspect) ?? this.engine.kindOf(model).firstView(model, camera)
  }
}

/** The camera that the model's file names, if it does. On a narrower screen than it was made for it stands further back. */
function viewOfFile(model: RenderModel, aspect: number): CameraDescription | null {
  const camera = model.getDefaultCamera()
  if (!camera) return null
  const { target, up, orthoScale } = camera
  const scale = Math.max(camera.aspect / aspect || 1, 1)
  const position = camera.position.clone().sub(target).multiplyScalar(scale).add(target)
  return { ...camera, position, target: target.clone(), up: up.clone(), orthoScale: orthoScale * scale }
}

/**
 * Where an eye stands after the model's first view has changed. Whoever has only turned the model keeps his side of it,
 * if nothing that is shown can lie between the two places. Null for all others: they stay.
 */
export function eyeInNewView(
  eye: Placement,
  before: Placement,
  after: Placement,
  visible: Box3,
): Vector3 | null {
  if (isSamePlace(eye, before)) return after.position
  const back = eye.position.clone().sub(eye.target)
  const distances = [before, after].map(({ position, target }) => position.distanceTo(target))
  const [position, newPosition] = [before, after].map(({ target }, i) =>
    back.clone().setLength(distances[i]).add(target),
  )
  const { center, radius } = visible.getBoundingSphere(new Sphere())
  const isOutside = Math.min(...distances) > center.distanceTo(eye.target) + radius
  return isOutside && isSamePlace(eye, { position, target: before.target }) ? newPosition : null
}
