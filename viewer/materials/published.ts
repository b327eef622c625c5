import { CreateCubeMapFromColors, DecodeEnvMap } from './environmentMaps'
import { BackgroundPresets, DefaultLightPreset, DefaultLightPreset2d, LightPresets } from './lightPresets'

/** What classic host pages find of this floor, by the path of the namespace. */
export const published = {
  'Kelvoran.Viewing.Private': {
    BackgroundPresets,
    CreateCubeMapFromColors,
    DecodeEnvMap,
    DefaultLightPreset,
    DefaultLightPreset2d,
    LightPresets,
  },
}
