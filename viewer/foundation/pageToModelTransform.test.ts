/*
 * Checks that a distance measured on a sheet comes out as the true distance in the model, for
 * plans, sections, slanted views and uneven scales. A case builds a viewport matrix from a turn
 * and a scale, and `pageToModelTransform` gives the way back. Steps of known length are then sent
 * to the sheet and measured by x and y.
 */
import { expect, test } from 'vitest'
import { pageToModelTransform } from './pageToModelTransform'
import { Euler, Matrix4, Vector3 } from './three'

/**
 * Paper and logical sizes are equal, so the way between them is the identity and only the viewport
 * counts.
 */
const PAGE = { page_width: 800, page_height: 600, logical_width: 800, logical_height: 600 }

/** From the model to the sheet: a view towards a direction, in a scale. */
function viewport(turn: Euler, scale: Vector3): Matrix4 {
  // The rotation acts first, so the scale applies along the sheet's axes and not the model's.
  return new Matrix4().makeScale(...scale.toArray()).multiply(new Matrix4().makeRotationFromEuler(turn))
}

const degrees = (angle: number) => (angle * Math.PI) / 180
const same = (scale: number) => new Vector3(scale, scale, scale)
/**
 * Turns about the model's z first, then tips by -90 degrees about x, which brings the model's z to
 * the sheet's y.
 */
const upright = (angle: number) => new Euler(degrees(-90), 0, degrees(angle), 'XYZ')
const flat = (angle: number) => new Euler(0, 0, degrees(angle))

test.each([
  ['a plan', flat(0), same(0.01)],
  ['a site plan', flat(0), same(0.0005)],
  ['a map with north to the right', flat(90), same(1 / 25_000)],
  ['an enlarged detail', flat(0), same(5)],
  ['a turned plan', flat(30), same(0.0005)],
  ['a ceiling in the mirror', flat(30), new Vector3(-0.01, 0.01, 0.01)],
  ['an elevation', upright(0), same(0.01)],
  ['another elevation', upright(90), same(0.0005)],
  ['a section', upright(30), same(0.01)],
  ['a section at a small angle', upright(2), same(0.0005)],
  ['a view from a corner', new Euler(degrees(-54.7), 0, degrees(45), 'XYZ'), same(0.01)],
  ['a road, higher than it is', upright(30), new Vector3(0.001, 0.01, 0.01)],
  ['a plan whose depth has another scale', flat(0), new Vector3(0.0005, 0.0005, 1)],
  ['a section without depth', upright(30), new Vector3(0.01, 0.01, 0)],
])('lengths on %s are those of the model', (_name, turn, scale) => {
  const toSheet = viewport(turn, scale)
  const toModel = pageToModelTransform(PAGE, toSheet.toArray()).elements
  // Along and across the sheet, and aslant: seen from there, each has its full length.
  const axes = [0, 1].map((row) =>
    new Vector3(...[0, 4, 8].map((at) => toSheet.elements[at + row])).normalize(),
  )
  // The last step has length 5: at a scale of 0.01 it lands at (0.03, -0.04) and has to measure 5
  // again.
  for (const [right, up] of [
    [6, 0],
    [0, 6],
    [3, -4],
  ]) {
    const way = axes[0].clone().multiplyScalar(right).addScaledVector(axes[1], up)
    const { x, y } = way.clone().applyMatrix4(toSheet)
    // Elements lie by columns. The offsets in 12 and 13 are left out, as a length does not depend
    // on them.
    const measured = Math.hypot(toModel[0] * x + toModel[4] * y, toModel[1] * x + toModel[5] * y)
    expect(measured).toBeCloseTo(way.length(), 5)
  }
})
