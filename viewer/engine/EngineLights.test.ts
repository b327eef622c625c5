/*
 * Checks that drawing overlays changes the lamps only while the callback runs, and that colours
 * and strength are back afterwards.
 */
import { expect, test } from 'vitest'
import { LightPresets } from '../materials/lightPresets'
import { UnifiedCamera } from '../navigation/UnifiedCamera'
import { EngineLights } from './EngineLights'

test('overlays have lamps of their own, and the model keeps those that it has', () => {
  const [lamps, surroundings] = LightPresets
  const lights = new EngineLights()
  lights.init(new UnifiedCamera(1, 1), 1, lamps)
  const ambient = () => lights.ambient?.color.toArray()
  const direct = lights.direct!
  // Unlike the 1 that overlays get, so a strength that isn't put back would show.
  direct.intensity = 5
  lights.withOverlayLights(lamps, () => {
    // For overlays the ambient lamp takes half the direct colour instead of its own.
    expect(ambient()).toEqual(lamps.directLightColor.map((channel) => channel / 2))
    expect(direct.intensity).toBe(1)
  })
  expect([ambient(), direct.intensity]).toEqual([lamps.ambientColor, 5])
  // The files of this preset have not come, and the lamps of the other one stand in for them.
  lights.withOverlayLights(surroundings, () => expect(ambient()).not.toEqual(lamps.ambientColor))
  expect([ambient(), direct.color.toArray()]).toEqual([lamps.ambientColor, lamps.directLightColor])
})
