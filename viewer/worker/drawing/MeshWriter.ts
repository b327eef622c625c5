import type { DrawingMesh } from '../../shared/drawing'
import { VertexBufferBuilder } from '../../shared/VertexBufferBuilder'
import type { Box3Record, Vector2Record } from '../../shared/vectors'
import { OuterEdges } from './OuterEdges'

/** How a shape is painted, and what it belongs to. */
export interface Brush {
  /** 0xAABBGGRR */
  color: number
  /** Page units; below 0 device pixels. */
  lineWeight: number
  dbId: number
  layer: number
  vpId: number
}

export interface Polytriangle {
  /** x0, y0, x1, y1, … */
  points: ArrayLike<number>
  /** Three points for each triangle. */
  indices: ArrayLike<number>
  /** One for each point; the brush's when absent. */
  colors?: ArrayLike<number>
}

/** Room of the builder: it is full a little earlier, but the last shape still has its place. */
const VERTICES = 32_800
/** Points of a triangle mesh that stay together. */
const TOGETHER = 32_767

/** Puts shapes into one mesh after the other. */
export class MeshWriter {
  private readonly meshes: DrawingMesh[] = []
  private readonly builder = new VertexBufferBuilder(VERTICES)
  private imageCount = 0
  private readonly edges = new OuterEdges()
  private corners = new Int32Array(0)
  /** Vertices of a triangle mesh's points in the present builder, -1 for none yet. */
  private vertices = new Int32Array(0)
  private readonly triangle = [0, 0, 0]

  /**
   * `bbox` grows with every mesh, around nothing else than these if it is open. All places that follow count from
   * `origin`.
   */
  constructor(
    private readonly bbox: Box3Record,
    private readonly origin: Vector2Record = { x: 0, y: 0 },
    private isOpen = false,
  ) {}

  /** The meshes that are ready, once. */
  takeMeshes(): DrawingMesh[] {
    return this.meshes.splice(0)
  }

  /** Ends the mesh at hand. */
  flush(image?: { dataURI?: string }): void {
    const { builder } = this
    if (builder.vcount === 0) return
    const mesh = builder.toMesh()
    this.growBox(mesh.boundingBox)
    this.meshes.push({
      ...mesh,
      origin: { ...this.origin },
      material: {
        skipEllipticals: builder.numEllipticals === 0,
        skipCircles: builder.numCirculars === 0,
        skipTriangleGeoms: builder.numTriangleGeoms === 0,
        image: image && { ...image, name: this.imageCount++ },
      },
    })
    builder.clear()
  }

  private growBox(box: Box3Record): void {
    const { min, max } = this.bbox
    const { x, y } = this.origin
    for (const [axis, from] of Object.entries({ x, y, z: 0 }) as ['x' | 'y' | 'z', number][]) {
      const [low, high] = [box.min[axis] + from, box.max[axis] + from]
      min[axis] = this.isOpen ? low : Math.min(min[axis], low)
      max[axis] = this.isOpen ? high : Math.max(max[axis], high)
    }
    this.isOpen = false
  }

  /** `distance` is the length of the polyline before this segment. */
  addSegment(x1: number, y1: number, x2: number, y2: number, brush: Brush, distance = 0): void {
    this.makeRoom()
    const { color, lineWeight, dbId, layer, vpId } = brush
    this.builder.addSegment(x1, y1, x2, y2, distance, lineWeight, color, dbId, layer, vpId)
  }

  /** A segment without a length is a disc. */
  addDisc(x: number, y: number, radius: number, brush: Brush): void {
    this.addSegment(x, y, x, y, { ...brush, lineWeight: 2 * radius })
  }

  addArc(
    x: number,
    y: number,
    start: number,
    end: number,
    major: number,
    minor: number,
    tilt: number,
    { color, lineWeight, dbId, layer, vpId }: Brush,
  ): void {
    this.makeRoom()
    this.builder.addArc(x, y, start, end, major, minor, tilt, lineWeight, color, dbId, layer, vpId)
  }

  /** An image has a mesh of its own. `x` and `y` are its upper left corner. */
  addImage(
    x: number,
    y: number,
    width: number,
    height: number,
    dataURI: string | undefined,
    { dbId, layer, vpId }: Brush,
  ): void {
    this.flush()
    this.builder.addTexturedQuad(
      x + width / 2,
      y - height / 2,
      width,
      height,
      0,
      0xff00ffff,
      dbId,
      layer,
      vpId,
    )
    this.flush({ dataURI })
  }

  /** The border gets a thin line of the brush's weight, which smooths it; none without a weight. */
  addPolytriangle(polytriangle: Polytriangle, brush: Brush): void {
    const { points, colors } = polytriangle
    const pointCount = points.length >> 1
    const cornerCount = this.takeCorners(polytriangle, pointCount)
    if (brush.lineWeight === 0) {
      this.addTriangles(polytriangle, pointCount, cornerCount, brush)
      return
    }
    const { edges } = this
    edges.find(this.corners, cornerCount, pointCount)
    const width = this.meanWidth(points, cornerCount)
    this.addTriangles(polytriangle, pointCount, cornerCount, brush, width)
    for (let edge = 0; edge < edges.count; edge++) {
      const from = edges.points[edge * 2]
      const to = edges.points[edge * 2 + 1]
      this.makeRoom(4)
      this.builder.addSegment(
        points[from * 2],
        points[from * 2 + 1],
        points[to * 2],
        points[to * 2 + 1],
        0,
        brush.lineWeight,
        colors?.[from] ?? brush.color,
        brush.dbId,
        brush.layer,
        brush.vpId,
        0,
        doubleArea(points, from, to, edges.inner[edge]) > 0 ? width : -width,
      )
    }
  }

  /** Of a letter's strokes, or of whatever else the border found last encloses. */
  private meanWidth(points: ArrayLike<number>, cornerCount: number): number {
    const { corners, edges } = this
    let area = 0
    for (let i = 0; i < cornerCount; i += 3) {
      area += Math.abs(doubleArea(points, corners[i], corners[i + 1], corners[i + 2]))
    }
    let length = 0
    for (let i = 0; i < 2 * edges.count; i += 2) {
      const [from, to] = [edges.points[i] * 2, edges.points[i + 1] * 2]
      const dx = points[to] - points[from]
      const dy = points[to + 1] - points[from + 1]
      length += Math.sqrt(dx * dx + dy * dy)
    }
    return length > 0 ? area / length : 0
  }

  private makeRoom(vertices?: number): void {
    if (this.builder.isFull(vertices)) this.flush()
    else this.builder.endShape()
  }

  /** Leaves out triangles with a corner that isn't there. */
  private takeCorners({ points, indices }: Polytriangle, pointCount: number): number {
    if (this.corners.length < indices.length) this.corners = new Int32Array(indices.length * 2)
    const isPoint = (index: number) =>
      index < pointCount &&
      Number.isFinite(Math.fround(points[index * 2]) + Math.fround(points[index * 2 + 1]))
    let count = 0
    for (let i = 0; i + 2 < indices.length; i += 3) {
      if (!isPoint(indices[i]) || !isPoint(indices[i + 1]) || !isPoint(indices[i + 2])) continue
      for (let corner = i; corner < i + 3; corner++) this.corners[count++] = indices[corner]
    }
    return count
  }

  private addTriangles(
    { points, colors }: Polytriangle,
    pointCount: number,
    cornerCount: number,
    { color, dbId, layer, vpId }: Brush,
    width?: number,
  ): void {
    const { triangle } = this
    this.makeRoom(Math.min(pointCount, TOGETHER))
    if (this.vertices.length < pointCount) this.vertices = new Int32Array(pointCount * 2)
    this.vertices.fill(-1, 0, pointCount)
    for (let i = 0; i < cornerCount; i += 3) {
      if (this.builder.isFull()) {
        this.flush()
        this.vertices.fill(-1, 0, pointCount)
      }
      const { builder, vertices, corners } = this
      for (let corner = 0; corner < 3; corner++) {
        const point = corners[i + corner]
        if (vertices[point] < 0) {
          vertices[point] = builder.vcount
          const x = points[point * 2]
          const y = points[point * 2 + 1]
          builder.addVertexPolytriangle(x, y, colors?.[point] ?? color, dbId, layer, vpId, width)
        }
        triangle[corner] = vertices[point]
      }
      builder.addIndices(triangle, 0)
    }
  }
}

/** Of a triangle; above 0 when its points go round counter-clockwise. */
function doubleArea(points: ArrayLike<number>, a: number, b: number, c: number): number {
  const [x, y] = [points[a * 2], points[a * 2 + 1]]
  return (points[b * 2] - x) * (points[c * 2 + 1] - y) - (points[b * 2 + 1] - y) * (points[c * 2] - x)
}
