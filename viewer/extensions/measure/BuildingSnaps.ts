/*
 * Turns a hit on a building's mesh into something to measure from: a corner within reach, else an
 * edge within reach, else the face itself. `find` first gets the face through `faceAt`, from the
 * model's topology where it has one and otherwise from the flat surroundings of the triangle.
 * Edges then come from the face's outline or, without one, from the topology of the object. Shapes
 * are in world coordinates, while meshes and hit normals are in the part's own. `isInPlace` later
 * tells whether a pick still holds.
 */
import type { HitRecord } from '../../engine/Picking'
import { Box3, Matrix3, Matrix4, Vector3, type Vector4 } from '../../foundation/three'
import { MESH_VISIBLE } from '../../scene/flags'
import type { JovBufferGeometry } from '../../scene/JovBufferGeometry'
import type { RenderModel } from '../../scene/RenderModel'
import type { TopologyItem, TopologyPart } from '../../shared/modelPackage'
import { classifyEdge, nearestPiece, type Outline } from './edges'
import { type Face, faceIsCurved, flatFaceAt, topologyFaceAt } from './faces'
import { type Corners, MeshSides } from './MeshSides'
import { nearestPointInPointToSegment } from './nearest'
import {
  type Pick,
  SNAP_CURVEDFACE,
  SNAP_EDGE,
  SNAP_FACE,
  SNAP_PRECISION,
  SNAP_VERTEX,
  type SnapGeometry,
  type SnapKind,
} from './snaps'

/** What the pointer has snapped to, and where it belongs. */
export interface Snap extends Pick {
  model: RenderModel
  /** The object, in a building. */
  node?: number
  /** What was hit of a building, and where that is in the part's own coordinates. */
  part?: { fragId: number; place: Vector3 }
  /** The part of a drawing's sheet. */
  viewport?: number
}

/** One mesh in its place. */
interface Part {
  model: RenderModel
  fragId: number
  mesh: JovBufferGeometry
  matrix: Matrix4
}

interface Edge {
  kind: SnapKind
  geometry: SnapGeometry
  /** Where it may end. */
  corners: readonly Vector3[]
}

/**
 * Scratch values for the functions below. Nothing may keep a reference to them, as the next call
 * overwrites them.
 */
const box = new Box3()
const start = new Vector3()
const end = new Vector3()
const foot = new Vector3()
const matrixNow = new Matrix4()

/**
 * Finds the corner, edge or face of a building under the pointer. Keeps the latest face and edge, so that moving on
 * them costs little and gives the same records.
 */
export class BuildingSnaps {
  private latestFace: (Part & { face: Face; isCurved: boolean }) | undefined
  private latestEdge: (Part & { source: TopologyPart; edge: Edge }) | undefined

  /** `reach`: how near a corner or an edge has to be, in world units. */
  find({ model, fragId, dbId, face: hit, intersectPoint: at }: HitRecord, reach: number): Snap | null {
    const part = model && typeof fragId === 'number' ? partOf(model, fragId) : null
    const found = part && hit && this.faceAt(part, hit)
    if (!model || !found) return null
    const { face, isCurved } = found
    // Kept so that `isInPlace` can carry it through the part's later matrix and see whether it
    // moved.
    const place = at.clone().applyMatrix4(part.matrix.clone().invert())
    const snap = { model, at, node: dbId, part: { fragId: part.fragId, place } }
    const edge = face.outline
      ? outlineEdgeNear(face.outline, at, reach)
      : this.edgeNear(part, dbId, at, reach)
    const corner = edge?.corners.reduce((best, point) =>
      point.distanceToSquared(at) < best.distanceToSquared(at) ? point : best,
    )
    if (corner && corner.distanceTo(at) < reach) {
      // A copy, as the corner may belong to an edge that is kept for the next call.
      return { ...snap, kind: SNAP_VERTEX, geometry: corner.clone() }
    }
    if (edge) return { ...snap, kind: edge.kind, geometry: edge.geometry }
    if (isCurved) return { ...snap, kind: SNAP_CURVEDFACE, geometry: face.geometry }
    // The normal matrix keeps the normal at right angles to the face even if the part is scaled
    // unevenly.
    const normal = hit.normal.clone().applyNormalMatrix(new Matrix3().getNormalMatrix(part.matrix))
    return { ...snap, kind: SNAP_FACE, geometry: face.geometry, normal }
  }

  forget(): void {
    this.latestFace = this.latestEdge = undefined
  }

  private faceAt(part: Part, hit: Corners): { face: Face; isCurved: boolean } | null {
    const { latestFace } = this
    // Another triangle of the same face counts too, so the search runs again only when the pointer
    // leaves the face or the part changes.
    if (
      latestFace &&
      isSamePart(latestFace, part) &&
      latestFace.face.has(MeshSides.of(part.mesh).triangleOf(hit))
    )
      return latestFace
    const { model, fragId, mesh, matrix } = part
    const unitScale = model.getUnitScale()
    if (!model.hasTopology()) {
      // SNAP_PRECISION in the mesh's own units. In a model in millimetres the unit scale is 0.001,
      // so with a matrix scale of 2 this is 500 times SNAP_PRECISION.
      const tolerance = SNAP_PRECISION / (unitScale * matrix.getMaxScaleOnAxis())
      const face = flatFaceAt(mesh, hit, matrix, tolerance)
      // Finding no face clears the kept one, so an old face is never returned for a new hit.
      this.latestFace = face ? { ...part, face, isCurved: false } : undefined
    } else {
      const face = topologyFaceAt(mesh, hit, topologyOf(model, fragId)?.faces ?? [], matrix)
      if (face) face.geometry.fragId = fragId
      this.latestFace = face ? { ...part, face, isCurved: faceIsCurved(face.geometry, unitScale) } : undefined
    }
    return this.latestFace ?? null
  }

  /** Of all edges that the model file names for the object: where two meshes touch, only one of them has the edge. */
  private edgeNear(hit: Part, dbId: number | undefined, at: Vector3, reach: number): Edge | null {
    const { model } = hit
    const fragIds: number[] = []
    if (dbId) model.enumObjectFragments(dbId, true, (fragId) => fragIds.push(fragId))
    else fragIds.push(hit.fragId)
    let nearest: (Part & { source: TopologyPart }) | undefined
    // Starts at the reach, so an edge exactly that far away is not caught; of equally near edges
    // the first wins.
    let least = reach
    for (const fragId of fragIds) {
      model.getFragmentList().getWorldBounds(fragId, box)
      if (box.distanceToPoint(at) >= reach) continue
      const part = partOf(model, fragId)
      if (!part) continue
      for (const source of topologyOf(model, fragId)?.edges ?? []) {
        const distance = distanceToStrip(part, source, at)
        if (distance >= least) continue
        least = distance
        nearest = { ...part, source }
      }
    }
    if (!nearest) return null
    const { latestEdge } = this
    // The topology record itself is the key: the same one in the same place gives the same edge
    // object again.
    if (latestEdge?.source !== nearest.source || !isSamePart(latestEdge, nearest)) {
      this.latestEdge = { ...nearest, edge: topologyEdge(nearest, nearest.source) }
    }
    return this.latestEdge?.edge ?? null
  }
}

/** Whether a pick can still be seen where it was made: its part may have been hidden, cut or moved. */
export function isInPlace({ model, at, part }: Snap, cuts: readonly Vector4[]): boolean {
  if (!part) return true
  const fragments = model.getFragmentList()
  const slack = SNAP_PRECISION / model.getUnitScale()
  if (!fragments.isFlagSet(part.fragId, MESH_VISIBLE) || fragments.isFragOff(part.fragId)) return false
  // The positive side of a plane is cut away: with (0, 0, 1, -3) a point at z = 4 gives 1 and is
  // gone, one at z = 2 gives -1 and stays.
  if (cuts.some(({ x, y, z, w }) => x * at.x + y * at.y + z * at.z + w > slack)) return false
  fragments.getWorldMatrix(part.fragId, matrixNow)
  return start.copy(part.place).applyMatrix4(matrixNow).distanceTo(at) < slack
}

/** The scene has one mesh for all parts, which the next question refills. */
function partOf(model: RenderModel, fragId: number): Part | null {
  const shown = model.getFragmentList().getVizmesh(fragId)
  if (!shown) return null
  const mesh = shown.geometry
  // The copy also lets `isSamePart` notice that a part has moved, which a shared matrix would
  // hide.
  return { model, fragId, mesh, matrix: shown.matrixWorld.clone() }
}

function isSamePart(one: Part, other: Part): boolean {
  return (
    one.model === other.model &&
    one.fragId === other.fragId &&
    one.mesh === other.mesh &&
    one.matrix.equals(other.matrix)
  )
}

function topologyOf(model: RenderModel, fragId: number): TopologyItem | undefined {
  return model.getTopology(model.getTopoIndex(fragId) ?? -1)
}

function outlineEdgeNear(outline: Outline, at: Vector3, reach: number): Edge | null {
  const nearest = nearestPiece(outline.pieces, at)
  if (nearest.distance >= reach) return null
  const geometry = outline.edgeAt(nearest.at)
  return { kind: SNAP_EDGE, geometry, corners: geometry.vertices }
}

function distanceToStrip({ mesh, matrix }: Part, { indexList }: TopologyPart, at: Vector3): number {
  let least = Number.POSITIVE_INFINITY
  indexList.forEach((vertex, i) => {
    end.fromArray(mesh.vb, vertex * mesh.vbstride).applyMatrix4(matrix)
    // `start` holds the point before, so the first point only sets it. A strip of fewer than two
    // points stays at infinity and is never the nearest.
    if (i > 0) least = Math.min(least, at.distanceTo(nearestPointInPointToSegment(at, start, end, foot)))
    start.copy(end)
  })
  return least
}

function topologyEdge({ model, mesh, matrix }: Part, { indexList }: TopologyPart): Edge {
  const strip = indexList.map((vertex) =>
    new Vector3().fromArray(mesh.vb, vertex * mesh.vbstride).applyMatrix4(matrix),
  )
  // Two points for each segment: the strip a, b, c becomes a, b, b, c. `slice` shifts the index,
  // so `strip[i]` is the point before `point`.
  const vertices = strip.slice(1).flatMap((point, i) => [strip[i], point])
  const { kind, center } = classifyEdge({ vertices }, model.getUnitScale())
  const geometry = center ? { vertices, center, radius: center.distanceTo(vertices[0]) } : { vertices }
  // Only the two ends are corners, so the pointer doesn't catch on the points in between that make
  // up a curve.
  return { kind, geometry, corners: [strip[0], strip[strip.length - 1]] }
}
