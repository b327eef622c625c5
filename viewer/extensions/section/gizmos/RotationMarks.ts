import { loadPicture } from '../../../foundation/loadPicture'
import {
  type BufferAttribute,
  CircleGeometry,
  DoubleSide,
  Group,
  Line,
  Mesh,
  type Object3D,
  PlaneGeometry,
  Vector3,
} from '../../../foundation/three'
import { BasicMaterial } from '../../../render/BasicMaterial'
import { DashedLineMaterial, LineMaterial } from '../../../render/LineMaterial'
import { OVER_ALL, overlayColor } from '../../shared/overlayPaint'
import { createLineGeometry } from './shapes'

const QUARTER = Math.PI / 2
const X = new Vector3(1, 0, 0)

/** A tick stands just outside of the ring, whose radius is 1, and points away from it. */
const TICK = { width: 0.12, length: 0.25, from: 1.15 }

/** Explains the turn of a square: about which line it turns, from where, how far, and where the quarter turns are. */
export class RotationMarks {
  /** Stands still while the square turns. */
  private readonly still = new Group()
  private readonly start = new Group()
  private readonly axis: Line
  /** Turns along with the square. */
  private readonly turning = new Group()

  private readonly black = new LineMaterial({ ...OVER_ALL, color: 0 })
  private readonly yellow = new LineMaterial({ ...OVER_ALL, color: overlayColor(0xffe603) })
  /** In parts of the whole line. */
  private readonly dashes = new DashedLineMaterial({
    ...OVER_ALL,
    color: 0,
    dashSize: 1 / 15,
    gapSize: 1 / 30,
  })
  private readonly tick: BasicMaterial
  private readonly centre: BasicMaterial

  /** `redraw` runs when a picture has arrived. */
  constructor(redraw: () => void) {
    const paint = (name: string, depthTest: boolean) =>
      new BasicMaterial({ ...OVER_ALL, depthTest, map: loadPicture(name, redraw), side: DoubleSide })
    this.tick = paint('cardinalPoint', false)
    this.centre = paint('centerMarker_X', true)

    this.axis = new Line(createLineGeometry('X'), this.dashes).computeLineDistances()
    this.start.add(
      new Line(createLineGeometry('Z'), this.black),
      this.ticksAround('RX'),
      this.ticksAround('RY'),
    )
    this.still.add(this.start, this.axis)
    const disc = new CircleGeometry(0.1, 32).rotateX(QUARTER)
    this.turning.add(new Line(createLineGeometry('Z'), this.yellow), new Mesh(disc, this.centre))
  }

  /** At the press. The gizmo stands at the square and in its directions. */
  show(gizmo: Object3D, handle: string, square: Mesh): void {
    const { start, still } = this
    start.position.copy(gizmo.position)
    start.quaternion.copy(gizmo.quaternion)
    start.scale.copy(gizmo.scale)
    for (const child of start.children) child.visible = !child.name || child.name === handle
    this.placeAxis(handle, square)
    gizmo.parent?.add(still)
  }

  /** At each step of the turn. */
  turn(gizmo: Object3D): void {
    if (this.turning.parent !== gizmo) gizmo.add(this.turning)
  }

  hide(): void {
    this.still.removeFromParent()
    this.turning.removeFromParent()
  }

  dispose(): void {
    this.hide()
    for (const group of [this.still, this.turning]) {
      group.traverse((part) => (part as Partial<Mesh>).geometry?.dispose())
    }
    for (const material of [this.black, this.yellow, this.dashes, this.tick, this.centre]) material.dispose()
    for (const { map } of [this.tick, this.centre]) map?.dispose()
  }

  /** From one side of the square to the other. Its corners come in rows, from the top left. */
  private placeAxis(handle: string, { geometry, matrixWorld }: Mesh): void {
    const corners = geometry.getAttribute('position') as BufferAttribute
    const middle = (one: number, other: number) =>
      new Vector3()
        .fromBufferAttribute(corners, one)
        .lerp(new Vector3().fromBufferAttribute(corners, other), 0.5)
        .applyMatrix4(matrixWorld)
    const [from, to] = handle === 'RX' ? [middle(0, 2), middle(1, 3)] : [middle(0, 1), middle(2, 3)]
    const { position, quaternion, scale } = this.axis
    scale.setScalar(from.distanceTo(to))
    position.copy(from)
    quaternion.setFromUnitVectors(X, to.sub(from).normalize())
  }

  /** Where the turn begins, and each quarter turn from there. */
  private ticksAround(handle: 'RX' | 'RY'): Group {
    const ticks = new Group()
    ticks.name = handle
    for (let quarter = 0; quarter < 4; quarter++) {
      const shape = new PlaneGeometry(TICK.width, TICK.length).translate(0, TICK.from + TICK.length / 2, 0)
      shape.rotateZ(quarter * QUARTER)
      ticks.add(new Mesh(handle === 'RX' ? shape.rotateY(QUARTER) : shape.rotateX(QUARTER), this.tick))
    }
    return ticks
  }
}
