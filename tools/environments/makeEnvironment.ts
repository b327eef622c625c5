import type { LightPreset } from '../../viewer/materials/lightPresets'
import { type CubeLevel, writeLogLuvCube } from '../modelFiles/logLuvCube'
import { LightField } from './LightField'
import { lookInto } from './Surroundings'
import { SCENES } from './scenes'

/** Texels a side of the sharpest level: a quarter of a megabyte for most, half a megabyte for the default. */
const SIZE = 64
const DEFAULT_SIZE = 128
const IRRADIANCE_SIZE = 16
/** Of the lobe that the sharpest level is blurred with; each further level has a quarter of it. */
const EXPONENT = 2048
/** Mean brightness after exposure, at which white paint comes out nearly white. */
const BRIGHTNESS = 0.8

/** The two environment files of a preset. Each is made when it is asked for. */
export function makeEnvironment({ path, E_bias }: LightPreset) {
  const size = path === 'SharpHighlights' ? DEFAULT_SIZE : SIZE
  const fields = [LightField.of(2 * size, lookInto(SCENES[path as string]))]
  while (fields[fields.length - 1].size > 16) fields.push(fields[fields.length - 1].halved())
  const [red, green, blue] = fields[0].mean()
  const scale = BRIGHTNESS / 2 ** E_bias / (0.2126 * red + 0.7152 * green + 0.0722 * blue)
  const blurred = (size: number, exponent: number) => {
    const field = fields.find((field) => field.size <= Math.max(16, 2 * size)) as LightField
    return field.blurred(size, exponent, scale)
  }
  return {
    radiance(): Uint8Array {
      const levels: CubeLevel[] = []
      for (let side = size; side >= 1; side /= 2) levels.push(blurred(side, EXPONENT / 4 ** levels.length))
      return writeLogLuvCube(levels)
    },
    irradiance: () => writeLogLuvCube([blurred(IRRADIANCE_SIZE, 1)]),
  }
}
