import { type Ellipse, pointAt } from '../shared/arcs'
import {
  VBB_GT_ARC_CIRCULAR,
  VBB_GT_ARC_ELLIPTICAL,
  VBB_GT_LINE_SEGMENT,
  VBB_GT_ONE_TRIANGLE,
  VBB_GT_TRIANGLE_INDEXED,
  VBB_SEG_START_LEFT,
} from '../shared/vertexLayout2D'
import type { JovBufferGeometry } from './JovBufferGeometry'
import type { RenderModel } from './RenderModel'
import { VertexBufferReader } from './VertexBufferReader'

export type Flat = readonly [x: number, y: number]

type Figure =
  /** Half as wide as the line; below 0 in device pixels. */
  | { kind: 'line'; from: Flat; to: Flat; halfWidth: number }
  | { kind: 'arc'; center: Flat; ellipse: Ellipse; start: number; end: number }
  /** See-through ones hide nothing. */
  | { kind: 'triangle'; corners: readonly [Flat, Flat, Flat]; isOpaque: boolean }

/** Something that is drawn on a sheet, in the coordinates of the paper. */
export type SheetShape = Figure & { dbId: number; viewport: number }

/** Triangles that are passed over together when they lie elsewhere. */
const RUN = 256
/** Straight pieces that a whole turn is shown with. */
const PIECES = 100

/** Four numbers each: the lowest x and y, then the highest. What stands for no shape of its own is nowhere. */
interface Boxes {
  triangles: Float32Array
  runs: Float32Array
}

const boxesOfMeshes = new WeakMap<object, Boxes>()

type Mesh = Pick<JovBufferGeometry, 'vb' | 'vbstride' | 'ib' | 'origin'>

/** What is drawn on a sheet no farther than `reach` from a point, and a little more. The lowest comes first. */
export function shapesNear(
  model: RenderModel,
  at: Flat,
  reach: number,
  isLayerShown: (layer: number) => boolean,
): SheetShape[] {
  const shapes: SheetShape[] = []
  const fragments = model.getFragmentList()
  for (let fragId = 0; fragId < fragments.getCount(); fragId++) {
    const mesh = fragments.getGeometry(fragId)
    if (mesh) collect(mesh, at, reach, isLayerShown, shapes)
  }
  return shapes
}

function collect(
  mesh: Mesh,
  at: Flat,
  reach: number,
  isLayerShown: (layer: number) => boolean,
  shapes: SheetShape[],
): void {
  const { origin } = mesh
  const [x, y] = [at[0] - origin.x, at[1] - origin.y]
  const reader = new VertexBufferReader(mesh)
  const { triangles, runs } = boxesOfMeshes.get(mesh) ?? boxesOf(mesh, reader)
  const isNear = (boxes: Float32Array, i: number) =>
    boxes[4 * i] <= x + reach &&
    boxes[4 * i + 1] <= y + reach &&
    boxes[4 * i + 2] >= x - reach &&
    boxes[4 * i + 3] >= y - reach
  for (let run = 0; run < runs.length / 4; run++) {
    if (!isNear(runs, run)) continue
    const end = Math.min((run + 1) * RUN, triangles.length / 4)
    for (let i = run * RUN; i < end; i++) {
      if (!isNear(triangles, i)) continue
      const vertex = mesh.ib[3 * i]
      const figure = isLayerShown(reader.getLayerIndexAt(vertex)) && figureAt(mesh, reader, 3 * i)
      if (!figure) continue
      shapes.push({ ...figure, dbId: reader.getDbIdAt(vertex), viewport: reader.getViewportIndexAt(vertex) })
    }
  }
}

/** Made once: the pointer asks with each movement. */
function boxesOf(mesh: Mesh, reader: VertexBufferReader): Boxes {
  const count = Math.floor(mesh.ib.length / 3)
  const triangles = new Float32Array(4 * count).fill(Number.NaN)
  const runs = new Float32Array(4 * Math.ceil(count / RUN))
  for (let i = 0; i < runs.length; i++)
    runs[i] = i % 4 < 2 ? Number.POSITIVE_INFINITY : Number.NEGATIVE_INFINITY
  for (let i = 0; i < count; i++) {
    if (isSecondHalf(mesh.ib, 3 * i, reader)) continue
    const box = boxOf(mesh, reader, 3 * i)
    triangles.set(box, 4 * i)
    const run = 4 * Math.floor(i / RUN)
    for (let side = 0; side < 4; side++) {
      runs[run + side] =
        side < 2 ? Math.min(runs[run + side], box[side]) : Math.max(runs[run + side], box[side])
    }
  }
  const boxes = { triangles, runs }
  boxesOfMeshes.set(mesh, boxes)
  return boxes
}

/** All but indexed triangles are drawn as two triangles over four equal vertices. */
function isSecondHalf(ib: ArrayLike<number>, i: number, reader: VertexBufferReader): boolean {
  return reader.getShapeAt(ib[i]) !== VBB_GT_TRIANGLE_INDEXED && ib[i + 1] - ib[i] !== VBB_SEG_START_LEFT
}

const box: [number, number, number, number] = [0, 0, 0, 0]

/** Lowest x and y, then the highest. The next call overwrites it. */
function boxOf({ vb, vbstride, ib }: Mesh, reader: VertexBufferReader, i: number): typeof box {
  const at = ib[i] * vbstride
  const x = vb[at]
  const y = vb[at + 1]
  switch (reader.getShapeAt(ib[i])) {
    case VBB_GT_TRIANGLE_INDEXED: {
      const [second, third] = [ib[i + 1] * vbstride, ib[i + 2] * vbstride]
      return span(x, y, vb[second], vb[second + 1], vb[third], vb[third + 1])
    }
    case VBB_GT_ONE_TRIANGLE:
      return span(x, y, vb[at + 2], vb[at + 3], vb[at + 4], vb[at + 5])
    case VBB_GT_LINE_SEGMENT: {
      const endX = x + vb[at + 3] * Math.cos(vb[at + 2])
      const endY = y + vb[at + 3] * Math.sin(vb[at + 2])
      return span(x, y, endX, endY, endX, endY)
    }
    default: {
      // An arc's radius, or more than half of an image.
      const around = Math.max(vb[at + 3], vb[at + 4], vb[at + 5], vb[at + 10])
      return span(x - around, y - around, x + around, y + around, x, y)
    }
  }
}

function span(x0: number, y0: number, x1: number, y1: number, x2: number, y2: number): typeof box {
  box[0] = Math.min(x0, x1, x2)
  box[1] = Math.min(y0, y1, y2)
  box[2] = Math.max(x0, x1, x2)
  box[3] = Math.max(y0, y1, y2)
  return box
}

function figureAt({ vb, vbstride, ib, origin }: Mesh, reader: VertexBufferReader, i: number): Figure | null {
  const at = ib[i] * vbstride
  const place = (word: number): Flat => [vb[word] + origin.x, vb[word + 1] + origin.y]
  const isOpaque = reader.isOpaqueAt(ib[i])
  const [start, end] = [vb[at + 2], vb[at + 3]]
  switch (reader.getShapeAt(ib[i])) {
    case VBB_GT_TRIANGLE_INDEXED:
      return {
        kind: 'triangle',
        corners: [place(at), place(ib[i + 1] * vbstride), place(ib[i + 2] * vbstride)],
        isOpaque,
      }
    case VBB_GT_ONE_TRIANGLE:
      return { kind: 'triangle', corners: [place(at), place(at + 2), place(at + 4)], isOpaque }
    case VBB_GT_LINE_SEGMENT: {
      const from = place(at)
      const to: Flat = [from[0] + end * Math.cos(start), from[1] + end * Math.sin(start)]
      return { kind: 'line', from, to, halfWidth: vb[at + 4] }
    }
    case VBB_GT_ARC_CIRCULAR: {
      const ellipse = { major: vb[at + 5], minor: vb[at + 5], tilt: 0 }
      return { kind: 'arc', center: place(at), ellipse, start, end }
    }
    case VBB_GT_ARC_ELLIPTICAL: {
      const ellipse = { major: vb[at + 5], minor: vb[at + 10], tilt: vb[at + 11] }
      return { kind: 'arc', center: place(at), ellipse, start, end }
    }
    default:
      return null
  }
}

/** The points of a line or an arc, which straight pieces join. */
export function pointsAlong(shape: Exclude<SheetShape, { kind: 'triangle' }>): Flat[] {
  if (shape.kind === 'line') return [shape.from, shape.to]
  const { center, ellipse, start, end } = shape
  // One without length passes nothing. Numbers of 32 bits may end a whole turn a little late.
  if (start === end) return []
  const length = end >= start ? Math.min(end - start, 2 * Math.PI) : end - start + 2 * Math.PI
  return Array.from({ length: PIECES + 1 }, (_, i) => {
    const [x, y] = pointAt(ellipse, start + (length * i) / PIECES)
    return [center[0] + x, center[1] + y]
  })
}

/** The point of a shape that lies nearest to another one; null when the shape has none. */
export function nearestOn(shape: SheetShape, at: Flat): Flat | null {
  if (shape.kind === 'triangle') return covers(shape.corners, at) ? at : null
  let nearest: Flat | null = null
  let least = Number.POSITIVE_INFINITY
  const points = pointsAlong(shape)
  for (let i = 0; i + 1 < points.length; i++) {
    const foot = footOn(points[i], points[i + 1], at)
    const distance = distanceBetween(foot, at)
    if (distance >= least) continue
    least = distance
    nearest = foot
  }
  return nearest
}

/** Its edges count as well. */
export function covers([a, b, c]: readonly [Flat, Flat, Flat], at: Flat): boolean {
  const sides = [sideOf(a, b, at), sideOf(b, c, at), sideOf(c, a, at)]
  return sides.every((side) => side >= 0) || sides.every((side) => side <= 0)
}

export function distanceBetween([x0, y0]: Flat, [x1, y1]: Flat): number {
  return Math.hypot(x1 - x0, y1 - y0)
}

function sideOf([x0, y0]: Flat, [x1, y1]: Flat, [x, y]: Flat): number {
  return (x1 - x0) * (y - y0) - (y1 - y0) * (x - x0)
}

function footOn([x0, y0]: Flat, [x1, y1]: Flat, [x, y]: Flat): Flat {
  const [dx, dy] = [x1 - x0, y1 - y0]
  const along = ((x - x0) * dx + (y - y0) * dy) / (dx * dx + dy * dy || 1)
  const share = Math.min(Math.max(along, 0), 1)
  return [x0 + share * dx, y0 + share * dy]
}
