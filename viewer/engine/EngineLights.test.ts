import { expect, test } from 'vitest'
import { LightPresets } from '../materials/lightPresets'
import { UnifiedCamera } from '../navigation/UnifiedCamera'
import { EngineLights } from './EngineLights'

test('bright lamps leave the overlays alone', () => {
  const [lamps] = LightPresets
  const lights = new EngineLights()
  lights.init(new UnifiedCamera(1, 1), 1, lamps)
  const ambient = () => lights.ambient?.color.toArray()
  lights.withOverlayLights(lamps, () =>
    expect(ambient()).toEqual(lamps.directLightColor.map((channel) => channel / 2)),
  )
  expect(ambient()).toEqual(lamps.ambientColor)
})
