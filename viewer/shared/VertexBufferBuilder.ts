import { directionAt, type Ellipse, fixUglyArc, outermostAngles, passes, pointAt } from './arcs'
import type { FlatMesh } from './drawing'
import {
  QUAD_TRIANGLE_INDICES,
  VBB_COLOR_OFFSET,
  VBB_DBID_OFFSET,
  VBB_FLAGS_OFFSET,
  VBB_GT_ARC_CIRCULAR,
  VBB_GT_ARC_ELLIPTICAL,
  VBB_GT_LINE_SEGMENT,
  VBB_GT_ONE_TRIANGLE,
  VBB_GT_TEX_QUAD,
  VBB_GT_TRIANGLE_INDEXED,
  VBB_LAYER_VP_OFFSET,
  VERTEX_LAYOUT_2D,
  VERTEX_WORDS,
} from './vertexLayout2D'

/** Vertices after which a buffer counts as full: indices have 16 bits. */
const FULL = 32_767
/** Indices after which a piece ends: about 250 lines. */
const PIECE = 1536
/** Radians below which an arc is closed, or too short for round ends. */
const CLOSED = 1e-4
/** What single precision can hold. */
const LARGEST = 3.4e38

/**
 * Collects lines, arcs, images and triangles in one vertex buffer, as `vertexLayout2D.ts` tells. Colours are
 * 0xAABBGGRR, angles radians, and a line width below 0 means device pixels. A shape with a number that is not
 * finite is left out: it would hide the whole mesh.
 */
export class VertexBufferBuilder {
  vcount!: number
  icount!: number
  numCirculars!: number
  numEllipticals!: number
  numTriangleGeoms!: number
  minx!: number
  miny!: number
  maxx!: number
  maxy!: number
  private readonly floats: Float32Array
  private readonly words: Int32Array
  private ib: Uint16Array
  private readonly pieces: number[] = []
  private pieceStart = 0
  private readonly pieceBox = { minx: 0, miny: 0, maxx: 0, maxy: 0 }
  private widestLine = 0
  private readonly dbIds = new Set<number>()
  private lastDbId: number | undefined

  /** Room for so many vertices; a shape takes four of them, an arc with its round ends twelve. */
  constructor(allocSize = 65_536) {
    this.floats = new Float32Array(allocSize * VERTEX_WORDS)
    this.words = new Int32Array(this.floats.buffer)
    this.ib = new Uint16Array(allocSize * 2)
    this.clear()
  }

  /** Begins anew in the same memory. */
  clear(): void {
    this.vcount = this.icount = 0
    this.numCirculars = this.numEllipticals = this.numTriangleGeoms = 0
    this.minx = this.miny = Infinity
    this.maxx = this.maxy = -Infinity
    this.pieces.length = 0
    this.beginPiece()
    this.dbIds.clear()
    this.lastDbId = undefined
  }

  /** Whether so many more vertices are too many. Ask before each shape. */
  isFull(addCount?: number): boolean {
    return this.vcount + (addCount || 3) > FULL
  }

  /** Ask between two shapes: from time to time a new piece begins. */
  endShape(): void {
    if (this.icount - this.pieceStart >= PIECE) this.endPiece()
  }

  /**
   * `totalDistance` is the length of the polyline up to here. The border of an area names the width of that, below 0
   * when it lies on the right. What has no length may still have a direction, in radians above 0.
   */
  addSegment(
    x1: number,
    y1: number,
    x2: number,
    y2: number,
    totalDistance: number,
    lineWidth: number,
    color: number,
    dbId: number,
    layerId: number,
    vpId = 0,
    lineType = 0,
    areaWidth = 0,
    direction = Math.atan2(y2 - y1, x2 - x1),
  ): void {
    if (!fits(x1, y1, x2, y2, lineWidth)) return
    if (lineWidth > this.widestLine) this.widestLine = lineWidth
    const dx = x2 - x1
    const dy = y2 - y1
    const length = Math.sqrt(dx * dx + dy * dy)
    this.writeFields(x1, y1, direction, length, lineWidth / 2, totalDistance, areaWidth)
    this.finishQuad(VBB_GT_LINE_SEGMENT, color, dbId, layerId, vpId, lineType)
    this.addToBounds(x1, y1)
    this.addToBounds(x2, y2)
  }

  /** Counter-clockwise, with round ends. */
  addArc(
    cx: number,
    cy: number,
    start: number,
    end: number,
    major: number,
    minor: number,
    tilt: number,
    lineWidth: number,
    color: number,
    dbId: number,
    layerId: number,
    vpId = 0,
  ): void {
    if (!fits(cx, cy, major, minor, lineWidth) || !fits(start, end, tilt)) return
    if (lineWidth > this.widestLine) this.widestLine = lineWidth
    const isCircle = major === minor
    let [from, to] = fixUglyArc(start, end)
    if (isCircle && tilt !== 0 && !isClosed(from, to)) [from, to] = fixUglyArc(from + tilt, to + tilt)
    const ellipse: Ellipse = { major, minor, tilt: isCircle ? 0 : tilt }

    const hasEnds = !isClosed(from, to)
    for (const angle of [from, to]) {
      const [x, y] = pointAt(ellipse, angle)
      this.addToBounds(cx + x, cy + y)
      if (!hasEnds) continue
      const way = directionAt(ellipse, angle)
      this.addSegment(cx + x, cy + y, cx + x, cy + y, 0, lineWidth, color, dbId, layerId, vpId, 0, 0, way)
    }
    for (const angle of outermostAngles(ellipse)) {
      if (!passes(from, to, angle)) continue
      const [x, y] = pointAt(ellipse, angle)
      this.addToBounds(cx + x, cy + y)
    }

    if (isCircle) this.numCirculars++
    else this.numEllipticals++
    this.writeFields(cx, cy, from, to, lineWidth / 2, major, isCircle ? 0 : minor, ellipse.tilt)
    this.finishQuad(isCircle ? VBB_GT_ARC_CIRCULAR : VBB_GT_ARC_ELLIPTICAL, color, dbId, layerId, vpId)
  }

  addTexturedQuad(
    centerX: number,
    centerY: number,
    width: number,
    height: number,
    rotation: number,
    color: number,
    dbId: number,
    layerId: number,
    vpId = 0,
  ): void {
    if (!fits(centerX, centerY, width, height, rotation)) return
    this.writeFields(centerX, centerY, rotation, width, height, 0)
    this.finishQuad(VBB_GT_TEX_QUAD, color, dbId, layerId, vpId)
    const cos = Math.cos(rotation) / 2
    const sin = Math.sin(rotation) / 2
    const reachX = Math.abs(width * cos) + Math.abs(height * sin)
    const reachY = Math.abs(width * sin) + Math.abs(height * cos)
    this.addToBounds(centerX - reachX, centerY - reachY)
    this.addToBounds(centerX + reachX, centerY + reachY)
  }

  /** One triangle as a shape of its own. */
  addTriangleGeom(
    x1: number,
    y1: number,
    x2: number,
    y2: number,
    x3: number,
    y3: number,
    color: number,
    dbId: number,
    layerId: number,
    vpId = 0,
  ): void {
    if (!fits(x1, y1, x2, y2, x3) || !fits(y3)) return
    this.numTriangleGeoms++
    this.writeFields(x1, y1, x2, y2, x3, y3)
    this.finishQuad(VBB_GT_ONE_TRIANGLE, color, dbId, layerId, vpId)
    this.addToBounds(x1, y1)
    this.addToBounds(x2, y2)
    this.addToBounds(x3, y3)
  }

  /**
   * A vertex of a mesh whose triangles come by `addIndices`. Its place must be finite. `areaWidth` is that of the mesh,
   * if it has a border.
   */
  addVertexPolytriangle(
    x: number,
    y: number,
    color: number,
    dbId: number,
    layerId: number,
    vpId = 0,
    areaWidth = 0,
  ): void {
    this.writeFields(x, y, 0, 0, 0, 0, areaWidth)
    this.writeCommon(VBB_GT_TRIANGLE_INDEXED, color, dbId, layerId, vpId, 0)
    this.vcount++
    this.addToBounds(x, y)
  }

  /** Triangles over vertices that were added before, counted from `vindex`. */
  addIndices(indices: ArrayLike<number>, vindex: number): void {
    this.expectIndices(indices.length)
    for (let i = 0; i < indices.length; i++) this.ib[this.icount++] = vindex + indices[i]
  }

  addToBounds(x: number, y: number): void {
    if (x < this.minx) this.minx = x
    if (x > this.maxx) this.maxx = x
    if (y < this.miny) this.miny = y
    if (y > this.maxy) this.maxy = y
    const { pieceBox } = this
    if (x < pieceBox.minx) pieceBox.minx = x
    if (x > pieceBox.maxx) pieceBox.maxx = x
    if (y < pieceBox.miny) pieceBox.miny = y
    if (y > pieceBox.maxy) pieceBox.maxy = y
  }

  /** Copies of what was written, free to move to another thread. */
  toMesh(): FlatMesh {
    if (this.icount > this.pieceStart) this.endPiece()
    const { minx, miny, maxx, maxy } = this
    const width = maxx - minx
    const height = maxy - miny
    const thickness = Math.max(width, height) / 1000
    return {
      vb: this.floats.slice(0, this.vcount * VERTEX_WORDS),
      vbstride: VERTEX_WORDS,
      vblayout: VERTEX_LAYOUT_2D,
      indices: this.ib.slice(0, this.icount),
      pieces: Float32Array.from(this.pieces),
      dbIds: Int32Array.from(this.dbIds).sort(),
      boundingBox: {
        min: { x: minx, y: miny, z: -thickness },
        max: { x: maxx, y: maxy, z: thickness },
      },
      boundingSphere: {
        center: { x: (minx + maxx) / 2, y: (miny + maxy) / 2, z: 0 },
        radius: Math.sqrt(width * width + height * height) / 2,
      },
    }
  }

  private beginPiece(): void {
    this.pieceStart = this.icount
    this.widestLine = 0
    Object.assign(this.pieceBox, { minx: Infinity, miny: Infinity, maxx: -Infinity, maxy: -Infinity })
  }

  private endPiece(): void {
    const { minx, miny, maxx, maxy } = this.pieceBox
    const reach = this.widestLine / 2
    this.pieces.push(this.icount, minx - reach, miny - reach, maxx + reach, maxy + reach)
    this.beginPiece()
  }

  private writeFields(
    a: number,
    b: number,
    c: number,
    d: number,
    e: number,
    f: number,
    extra1 = 0,
    extra2 = 0,
  ): void {
    const { floats } = this
    const at = this.vcount * VERTEX_WORDS
    floats[at] = a
    floats[at + 1] = b
    floats[at + 2] = c
    floats[at + 3] = d
    floats[at + 4] = e
    floats[at + 5] = f
    floats[at + 10] = extra1
    floats[at + 11] = extra2
  }

  private writeCommon(
    shape: number,
    color: number,
    dbId: number,
    layerId: number,
    vpId: number,
    pattern: number,
  ): void {
    const { words } = this
    const at = this.vcount * VERTEX_WORDS
    words[at + VBB_COLOR_OFFSET] = color
    words[at + VBB_DBID_OFFSET] = dbId
    words[at + VBB_FLAGS_OFFSET] = (shape << 8) | ((pattern & 0xff) << 16)
    words[at + VBB_LAYER_VP_OFFSET] = (layerId & 0xffff) | (vpId << 16)
    if (dbId !== this.lastDbId) this.dbIds.add(dbId)
    this.lastDbId = dbId
  }

  /** Repeats the vertex that was written for the other three corners. */
  private finishQuad(
    shape: number,
    color: number,
    dbId: number,
    layerId: number,
    vpId: number,
    pattern = 0,
  ): void {
    this.writeCommon(shape, color, dbId, layerId, vpId, pattern)
    const { words, vcount } = this
    const at = vcount * VERTEX_WORDS
    const end = at + 4 * VERTEX_WORDS
    for (let i = at + VERTEX_WORDS; i < end; i++) words[i] = words[i - VERTEX_WORDS]
    for (let corner = 1; corner < 4; corner++) words[at + corner * VERTEX_WORDS + VBB_FLAGS_OFFSET] |= corner
    this.addIndices(QUAD_TRIANGLE_INDICES, vcount)
    this.vcount += 4
  }

  private expectIndices(count: number): void {
    if (this.icount + count <= this.ib.length) return
    const larger = new Uint16Array(Math.max(this.ib.length * 2, this.icount + count))
    larger.set(this.ib)
    this.ib = larger
  }
}

/** Whether single precision holds all of these numbers. */
function fits(a: number, b = 0, c = 0, d = 0, e = 0): boolean {
  return Math.abs(a) + Math.abs(b) + Math.abs(c) + Math.abs(d) + Math.abs(e) < LARGEST
}

/** Whether an arc has no ends to be seen: it is whole, or next to nothing. */
function isClosed(start: number, end: number): boolean {
  const gap = Math.abs(start - end)
  return gap <= CLOSED || Math.abs(gap - 2 * Math.PI) <= CLOSED
}
