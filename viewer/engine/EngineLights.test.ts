import { expect, test } from 'vitest'
import { LightPresets } from '../materials/lightPresets'
import { UnifiedCamera } from '../navigation/UnifiedCamera'
import { EngineLights } from './EngineLights'

test('overlays have lamps of their own, and the model keeps those that it has', () => {
  const [lamps, surroundings] = LightPresets
  const lights = new EngineLights()
  lights.init(new UnifiedCamera(1, 1), 1, lamps)
  const ambient = () => lights.ambient?.color.toArray()
  lights.withOverlayLights(lamps, () =>
    expect(ambient()).toEqual(lamps.directLightColor.map((channel) => channel / 2)),
  )
  expect(ambient()).toEqual(lamps.ambientColor)
  // The files of this preset have not come, and the lamps of the other one stand in for them.
  lights.withOverlayLights(surroundings, () => expect(ambient()).not.toEqual(lamps.ambientColor))
  expect([ambient(), lights.direct?.color.toArray()]).toEqual([lamps.ambientColor, lamps.directLightColor])
})
