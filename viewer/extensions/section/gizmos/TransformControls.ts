import type { Viewer3D } from '../../../core/Viewer3D'
import {
  type Mesh,
  Object3D,
  type Object3DEventMap,
  Quaternion,
  type Ray,
  Raycaster,
  Vector3,
} from '../../../foundation/three'
import { screenScale } from '../../shared/screenScale'
import { beginDrag, type Drag, type Grip, meetPlane, rotate, scale, snapAngle, translate } from './drags'
import {
  type GizmoKind,
  TransformGizmoRotate,
  TransformGizmoScale,
  TransformGizmoTranslate,
  TransformGizmoTranslateRotate,
} from './kinds'
import { RotationMarks } from './RotationMarks'
import { TransformGizmo } from './TransformGizmo'

export type TransformMode = 'translate' | 'rotate' | 'transrotate' | 'scale'

interface TransformEvents extends Object3DEventMap {
  /** The gizmo looks different, or its object has moved. */
  change: object
  objectChange: object
  /** A press on a handle, and its release. */
  mouseDown: object
  mouseUp: { mode: TransformMode }
}

interface Place {
  clientX: number
  clientY: number
}
/** What a tool is told of a mouse, or of fingers. */
export type PointerInput = (Place & { button?: number }) | { pointers: readonly Place[] }

const KINDS: Record<TransformMode, () => GizmoKind> = {
  translate: TransformGizmoTranslate,
  rotate: TransformGizmoRotate,
  transrotate: TransformGizmoTranslateRotate,
  scale: TransformGizmoScale,
}

/** CSS pixels of the gizmo's unit. */
const UNIT = 100
/** CSS pixels around a finger, in eight directions: a drag begins only when it has left its place. */
const FINGER = 12
const AROUND = Array.from({ length: 8 }, (_, i) => [
  FINGER * Math.cos((i * Math.PI) / 4),
  FINGER * Math.sin((i * Math.PI) / 4),
])

const ownScale = new Vector3()

/**
 * A gizmo that stands at an object, as large on the screen wherever the camera is, and moves the object when it is
 * dragged. It hears no input by itself: a tool hands on what it gets, and is told what was of use.
 */
export class TransformControls extends Object3D<TransformEvents> {
  readonly gizmo: TransformGizmo
  object: Object3D | null = null
  /** The handle under the pointer, or the one that was dragged last. */
  axis: string | null = null
  /** Whether things may be turned. */
  useAllPickers = true
  /** Sizes change only in "local". */
  space: 'world' | 'local' = 'world'
  /** Only kept: the gizmo has one size. */
  size = 1
  /** Radians between angles that catch a turn, and from how far. */
  snap: number | null = null
  snapDelta = 0
  /** The object's axes in the world. */
  readonly unitX = new Vector3(1, 0, 0)
  readonly unitY = new Vector3(0, 1, 0)
  readonly unitZ = new Vector3(0, 0, 1)

  private readonly marks: RotationMarks | undefined
  private readonly caster = new Raycaster()
  private isDragging = false
  /** None while nothing has been grasped, though a button may be down. */
  private drag: Drag | null = null

  constructor(
    private readonly viewer: Viewer3D,
    private readonly mode: TransformMode,
  ) {
    super()
    this.gizmo = new TransformGizmo(KINDS[mode]())
    this.add(this.gizmo)
    if (mode === 'transrotate') this.marks = new RotationMarks(() => viewer.engine?.redrawOverlays())
  }

  // --- The object ---------------------------------------------------------------------------------------------

  override attach(object: Object3D): this {
    if (this.object !== object) this.detach()
    this.object = object
    this.gizmo.show()
    this.update()
    return this
  }

  /** Ends a drag, too. */
  detach(): void {
    this.onPointerUp()
    this.object = null
    this.axis = null
    this.gizmo.highlight(null)
    this.gizmo.hide()
  }

  /** In the object's parent. */
  setPosition(position: Vector3): void {
    this.object?.position.copy(position)
    this.update()
  }

  /** The direction in which the object's z axis points. */
  get normal(): Vector3 {
    return this.unitZ
  }

  setNormal(normal: Vector3): void {
    this.object?.quaternion.premultiply(new Quaternion().setFromUnitVectors(this.normal, normal))
    this.update()
  }

  // --- The gizmo ----------------------------------------------------------------------------------------------

  setMode(mode: TransformMode): void {
    if (mode !== this.mode) return
    if (mode === 'scale') this.space = 'local'
    if (this.object) this.gizmo.show()
    this.changed()
  }

  setSnap(step: number | null, reach: number): void {
    this.snap = step
    this.snapDelta = reach
  }

  setSize(size: number): void {
    this.size = size
    this.changed()
  }

  setSpace(space: 'world' | 'local'): void {
    this.space = space
    this.changed()
  }

  showRotationGizmos(isShown: boolean): void {
    this.gizmo.showRotation(isShown)
    this.useAllPickers = isShown
  }

  /** Shapes that a ray meets when the pointer is near the gizmo. */
  getPicker(): Object3D[] {
    return this.gizmo.hemiPicker
  }

  highlight(): void {
    this.gizmo.highlight(this.axis ?? 'Z')
  }

  /** After each change of the view, and after the object was moved by others. */
  update(highlight = false): void {
    const { object, position, quaternion, viewer } = this
    if (!object) return
    object.updateWorldMatrix(true, true)
    object.matrixWorld.decompose(position, quaternion, ownScale)
    this.updateUnitVectors()
    this.scale.setScalar(screenScale(viewer, position, UNIT))
    this.updateMatrixWorld(true)
    if (highlight) this.gizmo.highlight(this.axis)
  }

  updateUnitVectors(): void {
    this.unitX.set(1, 0, 0).applyQuaternion(this.quaternion)
    this.unitY.set(0, 1, 0).applyQuaternion(this.quaternion)
    this.unitZ.set(0, 0, 1).applyQuaternion(this.quaternion)
  }

  override dispose(): void {
    this.detach()
    this.gizmo.dispose()
    this.marks?.dispose()
    super.dispose()
  }

  private changed(): void {
    this.update()
    this.dispatchEvent({ type: 'change' })
  }

  // --- The pointer --------------------------------------------------------------------------------------------

  /** True over a handle. */
  onPointerHover(event: PointerInput): boolean {
    if (!this.object || this.isDragging) return false
    const handle = this.handleAt(placeOf(event))
    const isOther = handle !== this.axis
    this.axis = handle
    if (isOther) this.update(true)
    const isBack = !handle && this.gizmo.show()
    if (isOther || isBack) this.dispatchEvent({ type: 'change' })
    return handle !== null
  }

  /** True on a handle. With any other button than the first one nothing is grasped. */
  onPointerDown(event: PointerInput, button = 'button' in event ? event.button : 0): boolean {
    const { object } = this
    if (!object || this.isDragging) return false
    this.isDragging = true
    if (button) return false
    const place = placeOf(event)
    const handle = this.handleAt(place) ?? ('pointers' in event ? this.handleAround(place) : null)
    this.axis = handle
    if (!handle) return false
    this.dispatchEvent({ type: 'mouseDown' })
    this.update()
    this.drag = beginDrag(object, this.gripOf(handle), this.rayAt(place))
    if (this.drag?.action === 'rotate') this.marks?.show(this, handle, object as Mesh)
    return true
  }

  /** True while something follows the pointer. */
  onPointerMove(event: PointerInput): boolean {
    const { object, drag } = this
    if (!object || !drag) return false
    const point = meetPlane(this.rayAt(placeOf(event)), drag)
    if (point) this.follow(object, drag, point)
    this.update(true)
    this.dispatchEvent({ type: 'change' })
    this.dispatchEvent({ type: 'objectChange' })
    return point !== null
  }

  /** Always false: whoever else has a gizmo sees the release as well. */
  onPointerUp(): boolean {
    if (this.isDragging && this.axis) this.dispatchEvent({ type: 'mouseUp', mode: this.mode })
    this.isDragging = false
    this.drag = null
    this.marks?.hide()
    if (this.object) this.gizmo.show()
    return false
  }

  private follow(object: Object3D, drag: Drag, point: Vector3): void {
    if (drag.action === 'translate') translate(object, drag, point)
    else if (drag.action === 'rotate') {
      rotate(object, drag, point, (angle) => snapAngle(angle, this.snap, this.snapDelta))
      this.marks?.turn(this)
    } else if (this.space === 'local') scale(object, drag, point)
  }

  private gripOf(handle: string): Grip {
    const { position, target, isPerspective } = this.viewer.getCamera()
    return {
      handle,
      action: handle.includes('R') ? 'rotate' : this.mode === 'scale' ? 'scale' : 'translate',
      centre: this.position.clone(),
      axes: { x: this.unitX.clone(), y: this.unitY.clone(), z: this.unitZ.clone() },
      eye: new Vector3().subVectors(position, isPerspective ? this.position : target).normalize(),
      isPerspective,
    }
  }

  private handleAround({ clientX, clientY }: Place): string | null {
    for (const [x, y] of AROUND) {
      const handle = this.handleAt({ clientX: clientX + x, clientY: clientY + y })
      if (handle) return handle
    }
    return null
  }

  private handleAt(place: Place): string | null {
    const { pickers, subPickers } = this.gizmo
    this.rayAt(place)
    const [hit] = this.caster.intersectObjects(this.useAllPickers ? pickers : subPickers, false)
    return hit?.object.name ?? null
  }

  private rayAt({ clientX, clientY }: Place): Ray {
    const { engine, canvas } = this.viewer
    const { left, top } = canvas.getBoundingClientRect()
    return engine.viewportToRay(engine.clientToViewport(clientX - left, clientY - top), this.caster.ray)
  }
}

function placeOf(event: PointerInput): Place {
  return 'pointers' in event ? event.pointers[0] : event
}
