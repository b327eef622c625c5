import type { DrawRange } from '../../scene/JovBufferGeometry'
import { PIECE_WORDS } from '../../shared/drawing'

/** Beyond the edges of the view, which are at 1: strokes are wider than their boxes by a few pixels. */
const EDGE = 1.05

const toClip = new Float32Array(16)

/** What the GPU has to draw of a flat mesh: neighbours that are in view come together. */
export function piecesInView(
  pieces: Float32Array,
  projection: Float32Array,
  modelView: Float32Array,
): DrawRange[] {
  multiply(projection, modelView)
  const ranges: DrawRange[] = []
  let start = 0
  for (let at = 0; at < pieces.length; at += PIECE_WORDS) {
    const count = pieces[at] - start
    if (isInView(pieces, at + 1)) {
      const last = ranges.at(-1)
      if (last && last.start + last.count === start) last.count += count
      else ranges.push({ start, count, index: 0 })
    }
    start += count
  }
  return ranges
}

/** Not when all corners of the box lie beyond the same edge, which also holds for those behind the eye. */
function isInView(boxes: Float32Array, at: number): boolean {
  let beyond = 0b1111
  for (let corner = 0; corner < 4; corner++) {
    const x = boxes[at + (corner & 1 ? 2 : 0)]
    const y = boxes[at + (corner & 2 ? 3 : 1)]
    const clipX = toClip[0] * x + toClip[4] * y + toClip[12]
    const clipY = toClip[1] * x + toClip[5] * y + toClip[13]
    const edge = EDGE * (toClip[3] * x + toClip[7] * y + toClip[15])
    const sides =
      Number(clipX > edge) |
      (Number(clipX < -edge) << 1) |
      (Number(clipY > edge) << 2) |
      (Number(clipY < -edge) << 3)
    beyond &= sides
  }
  return beyond === 0
}

function multiply(a: Float32Array, b: Float32Array): void {
  for (let column = 0; column < 16; column += 4) {
    for (let row = 0; row < 4; row++) {
      toClip[column + row] =
        a[row] * b[column] +
        a[4 + row] * b[column + 1] +
        a[8 + row] * b[column + 2] +
        a[12 + row] * b[column + 3]
    }
  }
}
