/*
 * Holds the lens arithmetic to fixed figures for both built-in sets, so that a changed constant or
 * formula shows.
 */
import { expect, test } from 'vitest'
import {
  DEFAULT_LENSES,
  distortionScale,
  eyeShift,
  fieldOfView,
  lensShift,
  panelAspect,
  WEARALITY_LENSES,
} from './lenses'

test.each([
  ['default', DEFAULT_LENSES, { shift: -0.00986, scale: 1.4464, fov: 102.58 }],
  ['Wearality', WEARALITY_LENSES, { shift: -0.19275, scale: 1.2453, fov: 94.1 }],
])('what the %s lenses ask of a picture', (_, lenses, { shift, scale, fov }) => {
  expect(panelAspect(lenses)).toBeCloseTo(8 / 9)
  expect(lensShift(lenses)).toBeCloseTo(shift, 4)
  expect(eyeShift(lenses)).toBeCloseTo(shift, 4)
  expect(distortionScale(lenses)).toBeCloseTo(scale, 3)
  expect(fieldOfView(lenses)).toBeCloseTo(fov, 1)
  // Eyes that are farther apart than the lenses move the picture, and not the lenses.
  const wide = { ...lenses, interpupillaryDistance: 0.12576 / 2 }
  // Half the panel between the eyes puts each before the middle of its half: 0.12576 / 4 - 0.06288
  // / 2 = 0.
  expect([eyeShift(wide), lensShift(wide)]).toEqual([0, lensShift(lenses)])
})
