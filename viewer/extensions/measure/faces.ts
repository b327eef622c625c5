import { type Matrix4, Vector3 } from '../../foundation/three'
import type { JovBufferGeometry } from '../../scene/JovBufferGeometry'
import type { TopologyPart } from '../../shared/modelPackage'
import { isSameDirection } from './directions'
import { Outline } from './edges'
import { type Corners, MeshSides, nextCorner } from './MeshSides'
import { SNAP_PRECISION, type SnapGeometry } from './snaps'

/** A face in the place of its fragment. */
export interface Face {
  geometry: SnapGeometry
  /** Not of faces that the model file names: it also names their edges. */
  outline?: Outline
  /** By the triangle's number in the mesh. */
  has(triangle: number): boolean
}

/**
 * All triangles that lie in one plane with the hit one and hang together with it. `tolerance`: how far from the plane
 * they may be, in units of the mesh.
 */
export function flatFaceAt(
  geometry: JovBufferGeometry,
  hit: Corners,
  matrix: Matrix4,
  tolerance: number,
): Face | null {
  const mesh = MeshSides.of(geometry)
  const start = mesh.triangleOf(hit)
  if (start < 0) return null
  const normal = normalOf(mesh, start, new Vector3())
  const level = normal.dot(mesh.position(3 * start))
  // 0: not asked yet, 1: within the face, 2: not.
  const states = new Uint8Array(mesh.triangleCount)
  const belongs = (triangle: number) => {
    states[triangle] ||= isInPlane(mesh, triangle, normal, level, tolerance) ? 1 : 2
    return states[triangle] === 1
  }
  const found = new Int32Array(mesh.triangleCount)
  const border: Vector3[] = []
  let count = 0
  found[count++] = start
  states[start] = 1
  for (let i = 0; i < count; i++) {
    for (let corner = 3 * found[i]; corner < 3 * found[i] + 3; corner++) {
      let isInner = false
      for (let other = mesh.beside(corner); other !== corner; other = mesh.beside(other)) {
        const neighbour = Math.floor(other / 3)
        const isNew = states[neighbour] === 0
        if (!belongs(neighbour)) continue
        isInner = true
        if (isNew) found[count++] = neighbour
      }
      if (!isInner) border.push(mesh.position(corner), mesh.position(nextCorner(corner)))
    }
  }
  for (const point of border) point.applyMatrix4(matrix)
  const vertexAt = (i: number) => mesh.corners[3 * found[Math.floor(i / 3)] + (i % 3)]
  const vertices = placed(geometry, 3 * count, vertexAt, matrix)
  return { geometry: { vertices }, outline: new Outline(border), has: (triangle) => states[triangle] === 1 }
}

/** Vertices in the world. Triangles that share one also share its point here. */
function placed(
  { vb, vbstride }: JovBufferGeometry,
  count: number,
  vertexAt: (i: number) => number,
  matrix: Matrix4,
): Vector3[] {
  const points = new Map<number, Vector3>()
  return Array.from({ length: count }, (_, i) => {
    const vertex = vertexAt(i)
    const known = points.get(vertex)
    if (known) return known
    const point = new Vector3().fromArray(vb, vertex * vbstride).applyMatrix4(matrix)
    points.set(vertex, point)
    return point
  })
}

/** The face of the model file that holds the hit triangle. */
export function topologyFaceAt(
  geometry: JovBufferGeometry,
  hit: Corners,
  faces: readonly TopologyPart[],
  matrix: Matrix4,
): Face | null {
  const mesh = MeshSides.of(geometry)
  const start = mesh.triangleOf(hit)
  const owners = ownersOf(mesh, faces)
  const face = faces[owners[start]]
  if (!face) return null
  const vertices = placed(geometry, face.indexList.length, (i) => face.indexList[i], matrix)
  return {
    geometry: { vertices, faceId: face.id },
    has: (triangle) => owners[triangle] === owners[start],
  }
}

const knownOwners = new WeakMap<readonly TopologyPart[], Int32Array>()

/** By triangle, the place of its face in the list; -1 for none. */
function ownersOf(mesh: MeshSides, faces: readonly TopologyPart[]): Int32Array {
  const known = knownOwners.get(faces)
  if (known) return known
  const owners = new Int32Array(mesh.triangleCount).fill(-1)
  faces.forEach(({ indexList }, face) => {
    for (let i = 0; i + 2 < indexList.length; i += 3) {
      const triangle = mesh.triangleOf({ a: indexList[i], b: indexList[i + 1], c: indexList[i + 2] })
      if (owners[triangle] === -1) owners[triangle] = face
    }
  })
  knownOwners.set(faces, owners)
  return owners
}

/** Whether the triangles lie in more than one plane. World coordinates. */
export function faceIsCurved({ vertices }: SnapGeometry, unitScale: number): boolean {
  const normal = new Vector3()
  const other = new Vector3()
  let level: number | undefined
  for (let i = 0; i + 2 < vertices.length; i += 3) {
    const corners = [vertices[i], vertices[i + 1], vertices[i + 2]] as const
    if (level === undefined) {
      if (unitNormal(...corners, normal).lengthSq() > 0) level = normal.dot(corners[0])
      continue
    }
    if (unitNormal(...corners, other).lengthSq() === 0) continue
    if (!isSameDirection(normal, other, SNAP_PRECISION)) return true
    if (Math.abs(normal.dot(corners[0]) - level) * unitScale > SNAP_PRECISION) return true
  }
  return false
}

const a = new Vector3()
const b = new Vector3()
const c = new Vector3()
const side = new Vector3()
const triangleNormal = new Vector3()

/** No triangle without area lies in any plane. */
function isInPlane(
  mesh: MeshSides,
  triangle: number,
  normal: Vector3,
  level: number,
  tolerance: number,
): boolean {
  return (
    isSameDirection(normalOf(mesh, triangle, triangleNormal), normal, SNAP_PRECISION) &&
    Math.abs(normal.dot(mesh.position(3 * triangle, a)) - level) <= tolerance
  )
}

function normalOf(mesh: MeshSides, triangle: number, out: Vector3): Vector3 {
  mesh.position(3 * triangle, a)
  mesh.position(3 * triangle + 1, b)
  mesh.position(3 * triangle + 2, c)
  return unitNormal(a, b, c, out)
}

function unitNormal(first: Vector3, second: Vector3, third: Vector3, out: Vector3): Vector3 {
  return out.subVectors(third, second).cross(side.subVectors(first, second)).normalize()
}
