import { AmbientLight, Color, DirectionalLight, type Light, Object3D } from '../foundation/three'
import type { LightPreset } from '../materials/lightPresets'
import type { UnifiedCamera } from '../navigation/UnifiedCamera'

const white = new Color(1, 1, 1)
/** Where a lamp shines whose preset doesn't say, in the camera's frame. */
const FROM_THE_LEFT = [1, 0, -1]

/** The engine's own lights: one that travels with the camera, and an ambient one. Presets colour them. */
export class EngineLights {
  /** Absent until there is a model. */
  node: Object3D | undefined
  direct: DirectionalLight | undefined
  ambient: AmbientLight | undefined
  isOn = false
  /** Handed to every draw; empty while the lights are off. */
  list: Light[] = []

  /** For a model of about this radius. */
  init(camera: UnifiedCamera, distance: number, preset: LightPreset): void {
    this.node ??= new Object3D()
    this.direct ??= new DirectionalLight(white, preset.lightMultiplier)
    this.ambient ??= new AmbientLight(white)
    this.direct.intensity = preset.lightMultiplier
    this.aim(preset, distance)
    this.node.add(this.direct)
    camera.add(this.node)
    this.toggle(preset.lightMultiplier !== 0, preset)
  }

  /** From far outside a model of about this size. */
  aim({ lightDirection }: LightPreset, distance: number): void {
    this.direct?.position.fromArray(lightDirection ?? FROM_THE_LEFT).multiplyScalar(-1000 * distance)
  }

  toggle(on: boolean, { ambientColor, directLightColor }: LightPreset, forOverlay = false): void {
    const { direct, ambient } = this
    if (!direct || !ambient) return
    if (on !== this.isOn) {
      this.isOn = on
      this.list = on ? [direct, ambient] : []
    }
    if (on && forOverlay) ambient.color.fromArray(directLightColor).multiplyScalar(0.5)
    else if ((on || forOverlay) && ambientColor) ambient.color.fromArray(ambientColor)
    if (on) direct.color.fromArray(directLightColor)
  }

  /** Overlays have one light, whatever the model's: under bright lamps a selected part would come out white. */
  withOverlayLights(preset: LightPreset, draw: () => void): void {
    const { isOn, list, direct, ambient } = this
    const colors = [direct?.color.clone(), ambient?.color.clone()] as const
    const intensity = direct?.intensity ?? 1
    this.toggle(true, preset, true)
    if (direct) direct.intensity = 1
    draw()
    // They may have been others than those of the preset.
    Object.assign(this, { isOn, list })
    if (colors[0]) direct?.color.copy(colors[0])
    if (colors[1]) ambient?.color.copy(colors[1])
    if (direct) direct.intensity = intensity
  }
}
