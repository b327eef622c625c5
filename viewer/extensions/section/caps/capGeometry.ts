import type { JovBufferGeometry } from '../../../scene/JovBufferGeometry'
import { meshToGeometry } from '../../../scene/meshToGeometry'
import type { DrawableMesh } from '../../../shared/meshData'
import { VertexBufferBuilder } from '../../../shared/VertexBufferBuilder'
import type { ContourSet } from './ContourSet'
import type { TriangulatedSurface } from './TriangulatedSurface'

/** The contours of one object's cut. */
export interface Outline {
  set: ContourSet
  /** 0xAABBGGRR. */
  color: number
  dbId: number
}

/** Floats per vertex: a place and a normal. */
const STRIDE = 6
const LAYOUT = { position: { offset: 0, itemSize: 3 }, normal: { offset: 3, itemSize: 3 } }
/** Units of the model. On the screen it is never less than a pixel. */
const LINE_WIDTH = 0.02
/** Vertices of one line, and of as many as a buffer takes. */
const LINE_SIZE = 4
const BUFFER_SIZE = 0x8000

/** Closes a cut, in the plane's own coordinates: it faces +Z. */
export function capGeometry({ pts, indices, cset: { bbox } }: TriangulatedSurface): JovBufferGeometry {
  const vb = new Float32Array(pts.length * STRIDE)
  pts.forEach(({ x, y }, i) => {
    vb[i * STRIDE] = x
    vb[i * STRIDE + 1] = y
    vb[i * STRIDE + 5] = 1
  })
  const boundingSphere = {
    center: bbox.min.clone().lerp(bbox.max, 0.5),
    radius: bbox.min.distanceTo(bbox.max) / 2,
  }
  return streamed({
    vb,
    vbstride: STRIDE,
    vblayout: LAYOUT,
    indices: pts.length > 0xffff ? Uint32Array.from(indices) : Uint16Array.from(indices),
    boundingBox: bbox,
    boundingSphere,
  })
}

/** The lines of many objects at once. Colour and object stand in every vertex. */
export function outlineGeometries(outlines: readonly Outline[]): JovBufferGeometry[] {
  const geometries: JovBufferGeometry[] = []
  let left = outlines.reduce((sum, { set }) => sum + lineCount(set), 0)
  let builder = new VertexBufferBuilder(Math.min(left * LINE_SIZE, BUFFER_SIZE))
  for (const { set, color, dbId } of outlines) {
    for (const contour of set.contours) {
      for (let i = 1; i < contour.length; i++, left--) {
        if (builder.isFull(LINE_SIZE)) {
          geometries.push(streamed(builder.toMesh()))
          builder = new VertexBufferBuilder(Math.min(left * LINE_SIZE, BUFFER_SIZE))
        }
        const from = set.pts[contour[i - 1]]
        const to = set.pts[contour[i]]
        builder.addSegment(from.x, from.y, to.x, to.y, 0, LINE_WIDTH, color, dbId, 0)
      }
    }
  }
  if (builder.vcount > 0) geometries.push(streamed(builder.toMesh()))
  return geometries
}

function lineCount({ contours }: ContourSet): number {
  return contours.reduce((sum, { length }) => sum + length - 1, 0)
}

/** While a plane is pushed, most are drawn once: they get no buffers on the GPU. */
function streamed(mesh: DrawableMesh): JovBufferGeometry {
  const geometry = meshToGeometry(mesh)
  geometry.streamingDraw = geometry.streamingIndex = true
  return geometry
}
