import { writeFileSync } from 'node:fs'
import { environmentFiles, LightPresets } from '../viewer/materials/lightPresets'
import { makeEnvironment } from './environments/makeEnvironment'

/** Makes the environment files of all light presets again: `npx tsx tools/environments.ts`. */
for (const preset of LightPresets) {
  const files = environmentFiles(preset)
  if (!files) continue
  const { radiance, irradiance } = makeEnvironment(preset)
  writeFileSync(files.radiance, radiance())
  writeFileSync(files.irradiance, irradiance())
}
