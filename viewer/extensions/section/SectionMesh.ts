import {
  type Box3,
  BufferGeometry,
  type Color,
  DoubleSide,
  Float32BufferAttribute,
  LineSegments,
  Mesh,
  type Plane,
  Vector3,
  Vector4,
} from '../../foundation/three'
import { BasicMaterial } from '../../render/BasicMaterial'
import { LineMaterial } from '../../render/LineMaterial'
import { OVER_ALL } from '../shared/overlayPaint'
import { commonPoint } from './commonPoint'

/** By corner: top left, top right, bottom left, bottom right. */
const SIGNS = [
  [-1, 1],
  [1, 1],
  [-1, -1],
  [1, -1],
]
const TRIANGLES = [0, 2, 1, 2, 3, 1]
const EDGES = [0, 1, 1, 3, 3, 2, 2, 0]

const Z = new Vector3(0, 0, 1)
const place = new Vector3()
const size = new Vector3()
const corner = new Vector3()

/**
 * A rectangle that carries one cut plane: whoever moves or turns it moves the cut. Only its outline is seen, but rays
 * hit all of it.
 */
export class SectionMesh extends Mesh<BufferGeometry, BasicMaterial> {
  /** Normal and constant of the plane, as the renderer takes them. Always the same object. */
  readonly planeVec = new Vector4()
  /** Of a box: for each corner the two other sides that meet there. */
  connectivity: [Plane, Plane][] = []
  readonly outlines: LineSegments<BufferGeometry, LineMaterial>

  constructor(
    readonly plane: Plane,
    outlineColor: Color,
  ) {
    super(
      new BufferGeometry(),
      new BasicMaterial({
        ...OVER_ALL,
        opacity: 0,
        side: DoubleSide,
      }),
    )
    const corners = new Float32BufferAttribute(new Float32Array(12), 3)
    this.geometry.setAttribute('position', corners).setIndex(TRIANGLES)
    this.outlines = new LineSegments(
      new BufferGeometry().setAttribute('position', corners).setIndex(EDGES),
      new LineMaterial({ ...OVER_ALL, color: outlineColor }),
    )
    this.add(this.outlines)
    this.quaternion.setFromUnitVectors(Z, plane.normal)
  }

  /** The plane goes where the rectangle is. */
  update(): void {
    const { plane, planeVec } = this
    plane.normal.copy(Z).applyQuaternion(this.quaternion)
    plane.constant = -this.getWorldPosition(place).dot(plane.normal)
    planeVec.set(plane.normal.x, plane.normal.y, plane.normal.z, plane.constant)
  }

  /** As wide as the model in any direction, and in its middle as far as the plane allows. The plane stays. */
  cover(model: Box3): void {
    const side = model.getSize(size).length()
    this.plane.projectPoint(model.getCenter(place), this.position)
    SIGNS.forEach(([x, y], i) => {
      this.setCorner(i, corner.set((x * side) / 2, (y * side) / 2, 0))
    })
    this.cornersMoved()
  }

  /** The corners of a box's side go where its neighbours meet it now. */
  followNeighbours(): void {
    this.connectivity.forEach(([second, third], i) => {
      if (commonPoint(this.plane, second, third, corner)) this.setCorner(i, this.worldToLocal(corner))
    })
    this.cornersMoved()
  }

  override dispose(): void {
    super.dispose()
    for (const part of [this, this.outlines]) {
      part.geometry.dispose()
      part.material.dispose()
    }
  }

  private setCorner(index: number, { x, y, z }: Vector3): void {
    this.geometry.attributes.position.setXYZ(index, x, y, z)
  }

  private cornersMoved(): void {
    this.geometry.attributes.position.needsUpdate = true
    for (const { geometry } of [this, this.outlines]) {
      geometry.computeBoundingBox()
      geometry.computeBoundingSphere()
    }
  }
}
