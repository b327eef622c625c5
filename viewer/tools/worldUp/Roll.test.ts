/*
 * Rolls a real camera once round to check that its up moves without a jump and is caught at each
 * axis, then checks which marks stay where axes fall together in the view.
 */
import { expect, test } from 'vitest'
import { MathUtils, Vector3 } from '../../foundation/three'
import { Navigation } from '../../navigation/Navigation'
import { UnifiedCamera } from '../../navigation/UnifiedCamera'
import { Roll } from './Roll'
import { AXES, isSameDirection, snapAngles } from './snapAngles'

const UP = new Vector3(0, 1, 0)
const DEGREE = MathUtils.DEG2RAD

/** A camera 20 degrees above the horizon that leans by so many degrees. */
function leaning(degrees: number): Navigation {
  // The view is levelled before it leans, so the degrees count from upright, about the line from
  // the target to the eye.
  const navigation = new Navigation(new UnifiedCamera(400, 300))
  const eye = new Vector3(0, Math.tan(20 * DEGREE), 1).multiplyScalar(10).applyAxisAngle(UP, 0.6)
  navigation.setView(eye, new Vector3())
  navigation.orientCameraUp()
  const towardsEye = eye.clone().normalize()
  navigation.setCameraUpVector(navigation.getCameraUpVector().applyAxisAngle(towardsEye, degrees * DEGREE))
  return navigation
}

test.each([0, 10, 30, 90, 135, 180])(
  'a view that leans by %i degrees turns once round without a jump',
  (lean) => {
    const navigation = leaning(lean)
    const roll = new Roll(navigation)
    roll.begin()
    let before = navigation.getCameraUpVector()
    const snapped = new Set<number>()
    for (let step = 0; step < 360; step++) {
      roll.turn(DEGREE)
      const up = navigation.getCameraUpVector()
      // A step is one degree, but leaving an axis makes up at once for the 7 or so during which it
      // was held, so the limit lies just above that.
      expect(before.angleTo(up) / DEGREE, `at ${step}`).toBeLessThan(8)
      before = up
      const held = AXES.findIndex((_, i) => roll.isOn(i))
      if (held < 0) continue
      snapped.add(held)
      expect(navigation.getWorldUpVector()).toEqual(AXES[held])
    }
    // Whatever the lean at the start, one round must catch all six axes.
    expect([...snapped].sort()).toEqual([0, 1, 2, 3, 4, 5])
  },
)

test('of marks that fall together one stays: the world’s up, else the flatter axis', () => {
  // Along the diagonal of a cube, x and -z lie 60 degrees apart; close to the xy plane, x and y are one line.
  const down = new Vector3(0.05, -1, 0)
  const left = (worldUp: Vector3) => {
    const up = new Vector3(1, 0.05, 0).normalize()
    return snapAngles(down, up, worldUp).map((angle) => Number.isFinite(angle))
  }
  // Looking almost along y, both of its marks go and the other four stay.
  expect(left(new Vector3(0, 0, 1))).toEqual([true, false, true, true, false, true])
  const slanted = new Vector3(1, 0.2, 0.02)
  const up = new Vector3(-0.2, 1, 0).normalize()
  const kept = (worldUp: Vector3) =>
    AXES.filter((_, i) => Number.isFinite(snapAngles(slanted, up, worldUp)[i])).map((axis) => axis.toArray())
  // Seen from here, x points the same way as -y, and -x the same way as y. With y as the world's
  // up, y stays and -x goes; with x as the world's up, x stays.
  expect(kept(AXES[0] as Vector3)).toContainEqual([1, 0, 0])
  expect(kept(AXES[1] as Vector3)).toContainEqual([0, 1, 0])
  expect(kept(AXES[1] as Vector3)).not.toContainEqual([-1, 0, 0])
  expect(isSameDirection(UP, AXES[1] as Vector3)).toBe(true)
})
