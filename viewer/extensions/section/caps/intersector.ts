import { type Box3, Matrix4, Plane, Vector3 } from '../../../foundation/three'
import type { FragmentMesh } from '../../../scene/FragmentMesh'
import { readVertex, type Vertices, verticesOf } from '../../../scene/VBIntersector'
import { Edge } from './Edge'

const localPlane = new Plane()
const a = new Vector3()
const b = new Vector3()
const c = new Vector3()
/** By vertex, 1 above the plane and 0 below it. */
let sides = new Uint8Array(1024)

/**
 * The plane to cut a part with: a hair further on the removed side. Placements are rounded, so a face that is meant to
 * lie in the plane has corners on both sides of it. They all lie below this one.
 */
export function raisePlane(plane: Plane, { min, max }: Box3, target: Plane): Plane {
  const farthest = Math.max(-min.x, -min.y, -min.z, max.x, max.y, max.z)
  target.copy(plane).constant -= farthest * 1e-6
  return target
}

/** False when the whole box lies on one side. */
export function intersectBoxPlane(plane: Plane, box: Box3): boolean {
  return box.intersectsPlane(plane)
}

/** Adds the stretches of the cut through a mesh, in world space. */
export function intersectMeshPlane(plane: Plane, mesh: FragmentMesh, intersects: Edge[]): void {
  const vertices = verticesOf(mesh)
  if (!vertices) return
  const known = intersects.length
  toLocal(plane, mesh.matrixWorld)
  const above = findSides(vertices)
  const indices = vertices.indices ?? Uint32Array.from({ length: vertices.count }, (_, vertex) => vertex)
  for (const { start, count, index } of vertices.ranges) {
    for (const i of findCrossed(indices, start, start + count, above.subarray(index))) {
      const [ia, ib, ic] = [indices[i] + index, indices[i + 1] + index, indices[i + 2] + index]
      readVertex(vertices, ia, a)
      readVertex(vertices, ib, b)
      readVertex(vertices, ic, c)
      intersectTrianglePlane(localPlane, a, b, c, ia, ib, ic, intersects, mesh.fragId)
    }
  }
  for (let i = known; i < intersects.length; i++) {
    intersects[i].pt1.applyMatrix4(mesh.matrixWorld)
    intersects[i].pt2.applyMatrix4(mesh.matrixWorld)
  }
}

/** Where the triangles with corners on both sides begin among the indices. */
function findCrossed(indices: ArrayLike<number>, start: number, end: number, above: Uint8Array): number[] {
  const crossed: number[] = []
  for (let i = start; i + 2 < end; i += 3) {
    const side = above[indices[i]]
    if (side !== above[indices[i + 1]] || side !== above[indices[i + 2]]) crossed.push(i)
  }
  return crossed
}

/**
 * Adds one stretch when the triangle has corners on both sides. A corner in the plane counts as below, so of the
 * triangles round a face in the plane only those above it give one.
 */
export function intersectTrianglePlane(
  plane: Plane,
  pt0: Vector3,
  pt1: Vector3,
  pt2: Vector3,
  i0: number,
  i1: number,
  i2: number,
  res: Edge[],
  meshId: number,
): void {
  const d0 = plane.distanceToPoint(pt0)
  const d1 = plane.distanceToPoint(pt1)
  const d2 = plane.distanceToPoint(pt2)
  const isAbove = d0 > 0
  if (d1 > 0 === isAbove) {
    // Turned until the corner that lies alone on its side comes first.
    if (d2 > 0 !== isAbove) intersectTrianglePlane(plane, pt2, pt0, pt1, i2, i0, i1, res, meshId)
  } else if (d2 > 0 === isAbove) {
    intersectTrianglePlane(plane, pt1, pt2, pt0, i1, i2, i0, res, meshId)
  } else {
    res.push(new Edge(crossing(pt0, d0, pt1, d1), crossing(pt0, d0, pt2, d2), i0, i1, i0, i2, meshId))
  }
}

/** Moves the plane to z = 0, with its normal along +Z. */
export function makePlaneBasis({ normal: { x, y, z }, constant }: Plane): Matrix4 {
  const basis = new Matrix4()
  const across = x * x + y * y
  // Half a turn about x.
  if (across === 0 && z < 0) return basis.makeScale(1, -1, -1).setPosition(0, 0, constant)
  // 1 ÷ (1 + z), in a form that stays exact near -1.
  const turn = z > 0 ? 1 / (1 + z) : (1 - z) / across
  // biome-ignore format: a matrix
  return basis.set(
    1 - turn * x * x, -turn * x * y,    -x, 0,
    -turn * x * y,    1 - turn * y * y, -y, 0,
    x,                y,                z,  constant,
    0,                0,                0,  1,
  )
}

/** Moves the stretches into the plane's own coordinates, and lets the box grow by them. */
export function convertToPlaneCoords(planeBasis: Matrix4, edges3d: readonly Edge[], bbox: Box3): void {
  for (const { pt1, pt2 } of edges3d) {
    bbox.expandByPoint(pt1.applyMatrix4(planeBasis))
    bbox.expandByPoint(pt2.applyMatrix4(planeBasis))
  }
}

/** Distances from the local plane are still those of the world, whatever the scale. */
function toLocal({ normal, constant }: Plane, { elements: e }: Matrix4): void {
  const { x, y, z } = normal
  localPlane.setComponents(
    x * e[0] + y * e[1] + z * e[2],
    x * e[4] + y * e[5] + z * e[6],
    x * e[8] + y * e[9] + z * e[10],
    x * e[12] + y * e[13] + z * e[14] + constant,
  )
}

function findSides({ positions, stride, count }: Vertices): Uint8Array {
  if (sides.length < count) sides = new Uint8Array(2 * count)
  const above = sides
  const { normal, constant } = localPlane
  const { x, y, z } = normal
  for (let vertex = 0, at = 0; vertex < count; vertex++, at += stride) {
    const distance = x * positions[at] + y * positions[at + 1] + z * positions[at + 2] + constant
    above[vertex] = distance > 0 ? 1 : 0
  }
  return above
}

/** Always computed from below, so that triangles with the same side get the very same point. */
function crossing(a: Vector3, toA: number, b: Vector3, toB: number): Vector3 {
  const point = new Vector3()
  return toA > 0 ? point.lerpVectors(b, a, toB / (toB - toA)) : point.lerpVectors(a, b, toA / (toA - toB))
}
