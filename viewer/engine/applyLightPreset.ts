import { getResourceUrl } from '../foundation/resources'
import {
  BackgroundPresets,
  DefaultLightPreset,
  environmentFiles,
  type LightPreset,
  LightPresets,
} from '../materials/lightPresets'
import type { RenderModel } from '../scene/RenderModel'
import type { EngineLights } from './EngineLights'
import type { Stage } from './Stage'

/** How far corners are dark, in metres. More would make white rooms grey. */
const AO_RADIUS = 2
const AO_INTENSITY = 0.12

/** What a light changes. */
interface LightHost extends Pick<Stage, 'model' | 'renderer' | 'matman'> {
  readonly engineLights: EngineLights
  setLightPreset(index: number, force: boolean): void
  setClearColors(r: number, g: number, b: number, r2: number, g2: number, b2: number): void
  toggleEnvMapBackground(on: boolean): void
  setTonemapExposureBias(bias: number): void
  setTonemapMethod(method: LightPreset['tonemap']): void
  setGhostingBrightness(darkerFade: boolean): void
}

/** Anything but the number of a row gives the default. */
export function presetIndex(index: unknown): number {
  return Number.isInteger(index) && (index as number) in LightPresets ? (index as number) : DefaultLightPreset
}

/** Lights the model as the row says: by its surroundings, by lamps or by both, before its background. */
export function applyLightPreset(engine: LightHost, preset: LightPreset): void {
  const files = environmentFiles(preset)
  if (files) applyEnvironment(engine, preset, files)
  else applyPlainLight(engine)
  const radius = (preset.saoRadius ?? AO_RADIUS) / engine.renderer().getUnitScale()
  engine.renderer().setAOOptions(radius, preset.saoIntensity ?? AO_INTENSITY)
  const [r, g, b, r2, g2, b2] = preset.bgColorGradient ?? BackgroundPresets.Custom
  engine.setClearColors(r, g, b, r2, g2, b2)
  applyLamps(engine, preset)
  engine.renderer().setEnvRotation(preset.rotation ?? 0)
}

/** Without its surroundings a model under most presets would be black: it gets the lamps of the first row. */
export function applyWithoutEnvironment(engine: LightHost): void {
  applyPlainLight(engine)
  applyLamps(engine, LightPresets[0])
}

/** Answers whether the file names a preset of ours. What else it says is applied in any case. */
export function applyLightOfFile(engine: LightHost, model: RenderModel): boolean {
  const read = (item: string) => model.getMetadata(`renderEnvironment${item}`, 'value')
  const style = read('Style')
  if (!style) return false
  const index = LightPresets.findIndex(({ name }) => name === style)
  const exposures = [read('ExposureBias'), read('ExposureBase')].map(Number)
  if (index >= 0) {
    // For good: the row keeps the exposure of the last file that named it.
    if (exposures.every(Number.isFinite)) LightPresets[index].E_bias = exposures[0] + exposures[1]
    // The last model may have had another unit.
    engine.setLightPreset(index, true)
  }
  const color = read('BackgroundColor')
  if (Array.isArray(color) && color.length >= 3 && color.every(Number.isFinite)) {
    const [r, g, b] = color.map((channel) => 255 * channel)
    engine.setClearColors(r, g, b, r, g, b)
  }
  const fromEnvironment = read('BackgroundFromEnvironment')
  if (fromEnvironment !== undefined) engine.toggleEnvMapBackground(Boolean(fromEnvironment))
  const rotation = Number(read('Rotation'))
  if (rotation && Number.isFinite(rotation)) engine.renderer().setEnvRotation(rotation)
  return index >= 0
}

function applyEnvironment(
  engine: LightHost,
  preset: LightPreset,
  files: { radiance: string; irradiance: string },
): void {
  const materials = engine.matman()
  materials.setIrradianceMap(getResourceUrl(files.irradiance), preset.E_bias)
  materials.setCubeMap(getResourceUrl(files.radiance), preset.E_bias)
  materials.setEnvExposure(-preset.E_bias)
  engine.setTonemapExposureBias(preset.E_bias)
  engine.setTonemapMethod(preset.tonemap)
  engine.setGhostingBrightness(preset.darkerFade)
}

function applyPlainLight(engine: LightHost): void {
  const materials = engine.matman()
  materials.setIrradianceMap(null, 0)
  materials.setCubeMap(null, 0)
  materials.setEnvExposure(0)
  engine.setTonemapExposureBias(0)
  engine.setTonemapMethod(0)
  engine.setGhostingBrightness(false)
}

function applyLamps(engine: LightHost, preset: LightPreset): void {
  const { direct } = engine.engineLights
  if (!direct) return
  const intensity = preset.lightMultiplier ?? 1
  engine.engineLights.toggle(intensity !== 0, preset)
  direct.intensity = intensity
  const box = engine.model?.getBoundingBox()
  if (box) engine.engineLights.aim(preset, box.min.distanceTo(box.max))
}
