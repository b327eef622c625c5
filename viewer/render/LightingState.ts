import type { Light, Texture } from '../foundation/three'

/** Six faces, with the way their texels are encoded: `RGBM` as (rgb · alpha · 16)², `GammaEncoded` as rgb². */
export interface EnvironmentCube extends Texture {
  RGBM?: boolean
  GammaEncoded?: boolean
}

export interface Lighting {
  /** log2, applied before the tone curve. */
  exposureBias: number
  /** None, colour-preserving or filmic. */
  toneMap: 0 | 1 | 2
  /** Radiance file or colour cube; its faces are decoded. */
  environment: EnvironmentCube | null
  irradiance: EnvironmentCube | null
  /** log2, scale of decoded texels. */
  environmentExposure: number
  /** Radians about the vertical axis. */
  environmentRotation: number
  /** Of the model; overlays bring their own. */
  lights: readonly Light[]
}

/** One per renderer: how all materials that take its lighting are lit. No material keeps a copy. */
export class LightingState implements Readonly<Lighting> {
  readonly exposureBias: number = 0
  readonly toneMap: Lighting['toneMap'] = 0
  readonly environment: EnvironmentCube | null = null
  readonly irradiance: EnvironmentCube | null = null
  readonly environmentExposure: number = 0
  readonly environmentRotation: number = 0
  readonly lights: readonly Light[] = []
  /** Raised by every change. */
  readonly version: number = 0

  /** Lights are read at the next draw: hand them over again when they moved or changed. */
  change(values: Partial<Lighting>): void {
    Object.assign(this, values, { version: this.version + 1 })
  }
}
