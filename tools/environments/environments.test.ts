import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { environmentFiles, LightPresets } from '../../viewer/materials/lightPresets'
import { makeEnvironment } from './makeEnvironment'

// The radiance files come from the same scenes and the same code, and take half a minute.
it('the committed irradiance files are those that the script makes', () => {
  for (const preset of LightPresets) {
    const files = environmentFiles(preset)
    if (!files) continue
    const made = Buffer.from(makeEnvironment(preset).irradiance())
    expect(made.equals(readFileSync(files.irradiance)), `${files.irradiance} is out of date`).toBe(true)
  }
})
