import { Matrix4, Vector2 } from '../foundation/three'
import type { RenderCamera } from './RenderCamera'
import type { Size } from './targetPlan'

/**
 * Where the pictures lie whose mean a view at rest shows, in sixteenths of a pixel: each has a row and a column of its
 * own, and their middle is the view as it is. GPUs round corners to such parts. With others, surfaces in one plane would
 * take turns in hiding each other.
 */
const PLACES = [
  [0, 0],
  [-7, 2],
  [7, -2],
  [-2, -4],
  [2, 4],
  [-5, 5],
  [5, -5],
  [-4, -7],
  [4, 7],
] as const

export const SAMPLES = PLACES.length

/** By how many pixels what is drawn now lies aside. Patterns that are fixed to pixels go along. */
export const pixelShift = new Vector2()

const aside = new Matrix4()
const before = new Matrix4()

/** What is drawn meanwhile lies where that picture does. The first one is the view as it is. */
export function drawSample<Answer>(
  sample: number,
  { projectionMatrix }: RenderCamera,
  { width, height }: Size,
  draw: () => Answer,
): Answer {
  const [x, y] = PLACES[sample]
  before.copy(projectionMatrix)
  projectionMatrix.premultiply(aside.makeTranslation(x / 8 / width, y / 8 / height, 0))
  pixelShift.set(x / 16, y / 16)
  try {
    return draw()
  } finally {
    pixelShift.set(0, 0)
    projectionMatrix.copy(before)
  }
}
