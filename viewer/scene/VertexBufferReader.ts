/*
 * Turns the packed vertices of a drawing back into lines, arcs and triangle corners. The
 * constructor lays an integer view over the memory of the float buffer, and the getters pick ids
 * and bit fields out of it. The walk over the buffer compares the object id at the start of each
 * shape, and for a match hands that vertex on to be decoded into one call on the listener.
 */
import type { Vector2Record } from '../shared/vectors'
import {
  VBB_COLOR_OFFSET,
  VBB_DBID_OFFSET,
  VBB_FLAGS_OFFSET,
  VBB_GT_ARC_CIRCULAR,
  VBB_GT_ARC_ELLIPTICAL,
  VBB_GT_LINE_SEGMENT,
  VBB_GT_TRIANGLE_INDEXED,
  VBB_LAYER_VP_OFFSET,
} from '../shared/vertexLayout2D'
import type { JovBufferGeometry } from './JovBufferGeometry'

/** Hears of the shapes of an object. Kinds that it has no member for are passed over. */
export interface ShapeListener {
  onLineSegment?(x0: number, y0: number, x1: number, y1: number, vpId: number): void
  /** Counter-clockwise; through angle 0 the start is greater than the end. */
  onCircularArc?(cx: number, cy: number, start: number, end: number, radius: number, vpId: number): void
  onEllipticalArc?(
    cx: number,
    cy: number,
    start: number,
    end: number,
    major: number,
    minor: number,
    tilt: number,
    vpId: number,
  ): void
  /** A corner of a filled triangle. */
  onTriangleVertex?(x: number, y: number, vpId: number): void
}

/** Finds the lines and arcs of an object again in a drawing's vertex buffer, which it neither copies nor changes. */
export class VertexBufferReader {
  readonly vcount: number
  private readonly vbf: Float32Array
  private readonly vbi: Int32Array
  private readonly stride: number
  private readonly origin: Vector2Record

  constructor({
    vb,
    vbstride,
    origin = { x: 0, y: 0 },
  }: Pick<JovBufferGeometry, 'vb' | 'vbstride'> & { origin?: Vector2Record }) {
    this.origin = origin
    this.vbf = vb
    // Both views cover the same bytes in elements of four bytes, so one index fits either. Reading
    // an id through the float view would give a meaningless number.
    this.vbi = new Int32Array(vb.buffer, vb.byteOffset, vb.length)
    this.stride = vbstride
    this.vcount = vb.length / vbstride
  }

  getDbIdAt(vertex: number): number {
    return this.vbi[vertex * this.stride + VBB_DBID_OFFSET]
  }

  getVertexFlagsAt(vertex: number): number {
    return this.vbi[vertex * this.stride + VBB_FLAGS_OFFSET]
  }

  /** One of the kinds `VBB_GT_…`. */
  getShapeAt(vertex: number): number {
    // The kind lies in bits 8 to 15: a flags word of 0x0302 gives 3.
    return (this.getVertexFlagsAt(vertex) >> 8) & 0xff
  }

  isOpaqueAt(vertex: number): boolean {
    // The shift must be unsigned: with >> a top byte of 0xff would come out as -1 and never match.
    return this.vbi[vertex * this.stride + VBB_COLOR_OFFSET] >>> 24 === 0xff
  }

  getLayerIndexAt(vertex: number): number {
    return this.vbi[vertex * this.stride + VBB_LAYER_VP_OFFSET] & 0xffff
  }

  getViewportIndexAt(vertex: number): number {
    // The upper half of the word that also holds the layer: 0x00030005 is viewport 3, layer 5.
    return this.vbi[vertex * this.stride + VBB_LAYER_VP_OFFSET] >>> 16
  }

  enumGeomsForObject(dbId: number, listener: ShapeListener): void {
    for (let vertex = 0; vertex < this.vcount; ) {
      const shape = this.getShapeAt(vertex)
      if (this.getDbIdAt(vertex) === dbId) this.report(vertex, shape, listener)
      // A triangle corner is one vertex, while other kinds take up four, of which the first is
      // decoded. A wrong step would start the next shape in the middle of a group.
      vertex += shape === VBB_GT_TRIANGLE_INDEXED ? 1 : 4
    }
  }

  private report(vertex: number, shape: number, listener: ShapeListener): void {
    const { vbf } = this
    const at = vertex * this.stride
    const x = vbf[at] + this.origin.x
    const y = vbf[at + 1] + this.origin.y
    const vpId = this.getViewportIndexAt(vertex)
    switch (shape) {
      case VBB_GT_TRIANGLE_INDEXED:
        listener.onTriangleVertex?.(x, y, vpId)
        break
      case VBB_GT_LINE_SEGMENT: {
        const angle = vbf[at + 2]
        const length = vbf[at + 3]
        // The end is stored as angle and length: from (1, 2) with angle 0 and length 5 it is (6,
        // 2).
        listener.onLineSegment?.(x, y, x + length * Math.cos(angle), y + length * Math.sin(angle), vpId)
        break
      }
      case VBB_GT_ARC_CIRCULAR:
        listener.onCircularArc?.(x, y, vbf[at + 2], vbf[at + 3], vbf[at + 5], vpId)
        break
      case VBB_GT_ARC_ELLIPTICAL:
        // Reads as far as float 11, so such a vertex needs a stride of at least 12.
        listener.onEllipticalArc?.(
          x,
          y,
          vbf[at + 2],
          vbf[at + 3],
          vbf[at + 5],
          vbf[at + 10],
          vbf[at + 11],
          vpId,
        )
    }
  }
}
