import { type Box3, type Color, Group, Plane, Vector3, type Vector4 } from '../../foundation/three'
import { SectionMesh } from './SectionMesh'

export const AXES = { X: new Vector3(1, 0, 0), Y: new Vector3(0, 1, 0), Z: new Vector3(0, 0, 1) }

/** The rectangles of a cut, one for a plane and six for a box. They stand in the world, and move as a whole. */
export class Section extends Group {
  constructor(readonly meshes: SectionMesh[]) {
    super()
    this.add(...meshes)
  }

  /** Takes away what lies on the eye's side of a plane through the world's origin. */
  static ofPlane(axis: Vector3, eyeVector: Vector3, model: Box3, outlineColor: Color): Section {
    const normal = axis.clone().multiplyScalar(eyeVector.dot(axis) > 0 ? -1 : 1)
    const mesh = new SectionMesh(new Plane(normal, 0), outlineColor)
    mesh.cover(model)
    mesh.update()
    return new Section([mesh])
  }

  /** Leaves one eighth of the model, from its lowest corner to its middle. */
  static ofBox(model: Box3, outlineColor: Color): Section {
    const middle = model.getCenter(new Vector3())
    const axes = Object.values(AXES)
    const planes = [
      ...axes.map((axis) => new Plane(axis.clone(), -middle.dot(axis))),
      ...axes.map((axis) => new Plane(axis.clone().negate(), model.min.dot(axis))),
    ]
    const section = new Section(planes.map((plane) => new SectionMesh(plane, outlineColor)))
    // Where the handles that move the box will be.
    section.position.copy(middle)
    const centre = model.min.clone().lerp(middle, 0.5)
    section.meshes.forEach((mesh, side) => {
      mesh.plane.projectPoint(centre, mesh.position).sub(middle)
      const [second, third] = [(side + 1) % 3, (side + 2) % 3]
      mesh.connectivity = [
        [planes[second], planes[third]],
        [planes[second], planes[third + 3]],
        [planes[second + 3], planes[third]],
        [planes[second + 3], planes[third + 3]],
      ]
    })
    section.followMeshes()
    return section
  }

  get isBox(): boolean {
    return this.meshes.length > 1
  }

  get cutPlanes(): Vector4[] {
    return this.meshes.map(({ planeVec }) => planeVec)
  }

  /** After a rectangle or the whole section has been moved: the planes follow, then the corners of a box. */
  followMeshes(): void {
    for (const mesh of this.meshes) mesh.update()
    for (const mesh of this.meshes) mesh.followNeighbours()
  }

  override dispose(): void {
    super.dispose()
    for (const mesh of this.meshes) mesh.dispose()
  }
}
