/*
 * Times the reading of a large generated drawing, and the cutting of its bytes into frames. Both
 * figures are ratios of times taken in the same run, which makes them depend less on the machine's
 * speed. The meshes of a first reading serve as the material for the copying.
 */
import { test } from 'vitest'
import { fastest, figure } from '../../../test/figure'
import { type DrawingOp, writeDrawingStream } from '../../../tools/modelFiles/drawingOps'
import type { DrawingMesh } from '../../shared/drawing'
import { DrawingReader } from './DrawingReader'
import { Q2DProbe } from './Q2DProbe'

const RUN = 65_536

/** A million segments in polylines of ten, and 75,000 letters of thirty points. */
function largeDrawing(): Uint8Array {
  // 22 numbers are eleven points, so ten segments; 100,000 such lines make the million.
  const line = { polyline: Array.from({ length: 22 }, (_, i) => (i * 37) % 500) }
  const places = Array.from({ length: 30 }, (_, i) => [
    Math.round(50 * Math.cos(i / 5)),
    Math.round(50 * Math.sin(i / 5)),
  ]).flat()
  // A fan around corner 0: thirty points give 28 triangles.
  const indices = Array.from({ length: 28 }, (_, i) => [0, i + 1, i + 2]).flat()
  const letter: DrawingOp = { polytriangle: { places, indices } }
  const text: DrawingOp = {
    text: { string: '办公楼', at: [0, 0], height: 9, glyphs: [letter, letter, letter] },
  }
  // Each fourth round adds a text of three letters: 25,000 × 3 = 75,000.
  const ops = Array.from({ length: 100_000 }, (_, i) => [
    { objectId: i % 5000 },
    ...(i % 4 === 0 ? [line, text] : [line]),
  ])
  return writeDrawingStream(ops.flat())
}

function read(bytes: Uint8Array): DrawingMesh[] {
  const reader = new DrawingReader({}, undefined, '')
  // The reader expects ops, so the eight header bytes are skipped.
  reader.read(bytes.subarray(8))
  reader.finish()
  return reader.takeMeshes()
}

test('a large drawing', () => {
  const bytes = largeDrawing()
  const meshes = read(bytes)
  // Number by number, since whole blocks take as long as the machine's memory does.
  const copy = fastest(() => {
    for (const { vb } of meshes) {
      const copied = new Float32Array(vb.length)
      for (let i = 0; i < vb.length; i++) copied[i] = vb[i]
    }
  })
  const reading = fastest(() => read(bytes), 3)
  figure('reading a large drawing ÷ copying its vertices', reading / copy, 15)

  const cutting = fastest(() => {
    const probe = new Q2DProbe()
    for (let at = 0; at < bytes.length; at += RUN) probe.load(bytes.subarray(at, at + RUN))
  })
  figure('cutting it as it arrives ÷ reading it', cutting / reading, 0.1)
})
