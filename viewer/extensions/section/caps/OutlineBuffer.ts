import type { Color } from '../../../foundation/three'
import type { JovBufferGeometry } from '../../../scene/JovBufferGeometry'
import { meshToGeometry } from '../../../scene/meshToGeometry'
import { VertexBufferBuilder } from '../../../shared/VertexBufferBuilder'
import type { ContourSet } from './ContourSet'
import type { TriangulatedSurface } from './TriangulatedSurface'

/** Units of the model. On the screen a line is never less than a pixel wide. */
const WIDEST = 0.02
/** Of the room between two lines: what is cut is to be seen, too. */
const SHARE = 0.1
/** Vertices of a line, and of as many as fit into one geometry. */
const LINE = 4
const MOST = 0x8000

/** Collects the lines around what closes a cut, for many objects at once: colour and object stand in every vertex. */
export class OutlineBuffer {
  private readonly builder = new VertexBufferBuilder(MOST)
  private full: JovBufferGeometry[] = []

  add({ contours, pts }: ContourSet, color: number, dbId: number, width = WIDEST): void {
    const { builder } = this
    for (const contour of contours) {
      for (let i = 1; i < contour.length; i++) {
        if (builder.isFull(LINE)) this.flush()
        const from = pts[contour[i - 1]]
        const to = pts[contour[i]]
        builder.addSegment(from.x, from.y, to.x, to.y, 0, width, color, dbId, 0)
      }
    }
  }

  /** What has been added since the last call. */
  takeGeometries(): JovBufferGeometry[] {
    this.flush()
    const { full } = this
    this.full = []
    return full
  }

  private flush(): void {
    if (this.builder.vcount > 0) this.full.push(meshToGeometry(this.builder.toMesh(), true))
    this.builder.clear()
  }
}

/** In proportion to how thick the parts are that the lines part. Where there is no surface, nothing can be covered. */
export function outlineWidth({ contours, pts }: ContourSet, { indices }: TriangulatedSurface): number {
  let length = 0
  for (const contour of contours) {
    for (let i = 1; i < contour.length; i++) length += pts[contour[i - 1]].distanceTo(pts[contour[i]])
  }
  let area = 0
  for (let i = 0; i < indices.length; i += 3) {
    const [a, b, c] = [pts[indices[i]], pts[indices[i + 1]], pts[indices[i + 2]]]
    area += ((b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y)) / 2
  }
  return area > 0 ? Math.min(WIDEST, (SHARE * 2 * area) / length) : WIDEST
}

/** A dark shade of the object's own, as 0xAABBGGRR. */
export function outlineColor(color?: Color): number {
  const shade = (channel = 1) => Math.floor(channel * 0.25 * 255.5)
  return (0xff000000 | (shade(color?.b) << 16) | (shade(color?.g) << 8) | shade(color?.r)) >>> 0
}
