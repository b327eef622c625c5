import {
  BackSide,
  type BufferGeometry,
  DoubleSide,
  type Line,
  Matrix4,
  type Object3D,
  Ray,
  type Side,
  Triangle,
  Vector3,
} from '../foundation/three'
import type { FragmentMesh } from './FragmentMesh'
import type { DrawRange, JovBufferGeometry } from './JovBufferGeometry'
import type { PickRay } from './PickRay'
import type { RenderModel } from './RenderModel'

export interface RayHit {
  /** From the ray's origin, world units. */
  distance: number
  point: Vector3
  /** Absent for a line. The normal is in the mesh's own space. */
  face?: { a: number; b: number; c: number; normal: Vector3 }
  fragId: number
  dbId: number
  /** Of a fragment, or of a mesh that stands for an object. */
  model?: RenderModel
}

export interface Vertices {
  positions: ArrayLike<number>
  stride: number
  count: number
  indices: ArrayLike<number> | undefined
  ranges: DrawRange[]
}

const inverse = new Matrix4()
const localRay = new Ray()
const a = new Vector3()
const b = new Vector3()
const c = new Vector3()
const first = new Vector3()
const last = new Vector3()
const point = new Vector3()

/** Casts rays at meshes, straight from their buffers. Hits are added to the caller's list. */
export const VBIntersector = {
  meshRayCast(mesh: FragmentMesh, ray: PickRay, hits: RayHit[]): void {
    const vertices = verticesOf(mesh)
    if (!vertices) return
    const side = (mesh.material as { side?: Side } | undefined)?.side
    toLocal(mesh, ray)
    for (const { start, count, index } of vertices.ranges) {
      for (let i = start; i + 2 < start + count; i += 3) {
        const ia = vertexAt(vertices, i, index)
        const ib = vertexAt(vertices, i + 1, index)
        const ic = vertexAt(vertices, i + 2, index)
        readVertex(vertices, ia, a)
        readVertex(vertices, ib, b)
        readVertex(vertices, ic, c)
        const hit =
          side === BackSide
            ? localRay.intersectTriangle(c, b, a, true, point)
            : localRay.intersectTriangle(a, b, c, side !== DoubleSide, point)
        if (!hit) continue
        point.applyMatrix4(mesh.matrixWorld)
        const distance = ray.ray.origin.distanceTo(point)
        if (distance < ray.precision || distance < ray.near || distance > ray.far) continue
        const normal = Triangle.getNormal(a, b, c, new Vector3())
        const face = { a: ia, b: ib, c: ic, normal }
        const { fragId, dbId, model } = mesh
        hits.push({ distance, point: point.clone(), face, fragId, dbId, model })
      }
    }
  },

  lineRayCast(mesh: FragmentMesh, ray: PickRay, hits: RayHit[]): void {
    const vertices = verticesOf(mesh)
    if (!vertices) return
    const isStrip = (mesh as unknown as Line).type === 'Line'
    for (const { start, count, index } of vertices.ranges) {
      for (let i = start; i < start + count - 1; i += isStrip ? 1 : 2) {
        readVertex(vertices, vertexAt(vertices, i, index), a)
        readVertex(vertices, vertexAt(vertices, i + 1, index), b)
        const at = pointOnLine(a.applyMatrix4(mesh.matrixWorld), b.applyMatrix4(mesh.matrixWorld), ray)
        if (!at) continue
        const distance = depthOf(at, ray)
        if (distance < ray.near || distance > ray.far) continue
        const { fragId, dbId, model } = mesh
        hits.push({ distance, point: at.clone(), fragId, dbId, model })
      }
    }
  },

  rayCast(mesh: FragmentMesh, ray: PickRay, hits: RayHit[]): void {
    if (mesh.isLine) VBIntersector.lineRayCast(mesh, ray, hits)
    else VBIntersector.meshRayCast(mesh, ray, hits)
  },

  /** Any object of a scene, and with `recursive` all below it. Sorts the whole list, the nearest first. */
  intersectObject(object: Object3D, ray: PickRay, hits: RayHit[], recursive = false): void {
    castAtObject(object, ray, hits, recursive)
    hits.sort((first, second) => first.distance - second.distance)
  },
}

function castAtObject(object: Object3D, ray: PickRay, hits: RayHit[], recursive: boolean): void {
  if ('isMesh' in object || 'isLine' in object) VBIntersector.rayCast(object as FragmentMesh, ray, hits)
  else object.raycast(ray, hits as never)
  if (recursive) for (const child of object.children) castAtObject(child, ray, hits, true)
}

/** Along the ray. */
function depthOf(place: Vector3, { ray: { origin, direction } }: PickRay): number {
  return point.subVectors(place, origin).dot(direction)
}

/**
 * The point of a segment that looks nearest to the ray, for an eye at its origin; nothing when that is out of reach.
 * Changes both ends: what lies behind the eye is cut off.
 */
function pointOnLine(from: Vector3, to: Vector3, ray: PickRay): Vector3 | undefined {
  const start = depthOf(from, ray) - ray.precision
  const end = depthOf(to, ray) - ray.precision
  if (start <= 0 && end <= 0) return undefined
  if (start < 0) from.lerp(to, start / (start - end))
  if (end < 0) to.lerp(from, end / (end - start))
  // A straight line is still straight when each place is measured in the reach that the ray has there.
  const fromReach = putBeside(from, ray, first)
  const toReach = putBeside(to, ray, last)
  const way = last.sub(first)
  const share = Math.min(Math.max(-first.dot(way) / (way.lengthSq() || 1), 0), 1)
  if (!(first.addScaledVector(way, share).lengthSq() <= 1)) return undefined
  return from.lerp(to, (share * fromReach) / (share * fromReach + (1 - share) * toReach))
}

/** How far the place lies beside the ray, in reaches. Answers the reach. */
function putBeside(place: Vector3, ray: PickRay, offset: Vector3): number {
  const { origin, direction } = ray.ray
  const depth = depthOf(place, ray)
  const reach = ray.lineReach.atOrigin + ray.lineReach.growth * depth
  offset.subVectors(place, origin).addScaledVector(direction, -depth).divideScalar(reach)
  return reach
}

function toLocal(mesh: FragmentMesh, { ray }: PickRay): void {
  localRay.copy(ray).applyMatrix4(inverse.copy(mesh.matrixWorld).invert())
}

/** Our own geometries are interleaved; the library's have an attribute of positions. */
export function verticesOf({ geometry, range }: FragmentMesh): Vertices | undefined {
  if (!geometry) return undefined
  const { vb, vbstride, ib, offsets, is2d } = geometry as unknown as JovBufferGeometry
  const { index, attributes } = geometry as BufferGeometry
  const positions = vb ?? attributes.position?.array
  // Vertices of flat shapes are no places.
  if (!positions || is2d) return undefined
  const stride = vb ? vbstride : 3
  const count = Math.floor(positions.length / stride)
  const indices = vb ? ib : index?.array
  const all = range ?? { start: 0, count: indices ? indices.length : count, index: 0 }
  return { positions, stride, count, indices, ranges: offsets?.length ? offsets : [all] }
}

function vertexAt({ indices }: Vertices, i: number, offset: number): number {
  return indices ? indices[i] + offset : i
}

export function readVertex({ positions, stride }: Vertices, vertex: number, target: Vector3): void {
  const at = vertex * stride
  target.set(positions[at], positions[at + 1], positions[at + 2])
}
