import { Vector3 } from '../foundation/three'
import { isMobileDevice } from '../shared/device'
import type { ViewerMaterial } from './ViewerMaterial'

export interface Looks {
  /** Ambient occlusion; never together with `toonShaded`. */
  sao: boolean
  /** Smooth edges as the last step. */
  antialias: boolean
  toonShaded: boolean
  /** Object ids are drawn. */
  idbuffer: boolean
  /** How far occlusion reaches, in units of the model. */
  aoRadius: number
  aoIntensity: number
  /** Above and below, channels from 0 to 1. */
  colorTop: Vector3
  colorBottom: Vector3
  /** The environment stands behind the model instead of these colours. */
  envMapBg: boolean
  /** Some material shows its back, so normals and depths need both sides too. */
  haveTwoSided: boolean
  /** Draws the ids of a drawing alone. While there is one, ids are always drawn, occlusion and smooth edges never. */
  idMaterial: ViewerMaterial | null
  /** Metres in one unit of the model. */
  unitScale: number
}

/**
 * One per renderer: how its pictures are asked to look, whichever context draws them. No context keeps a copy. How
 * materials are lit stands in `LightingState`.
 */
export class LooksState implements Readonly<Looks> {
  readonly sao: boolean = false
  readonly antialias: boolean = true
  readonly toonShaded: boolean = false
  readonly idbuffer: boolean = !isMobileDevice()
  readonly aoRadius: number = 10
  readonly aoIntensity: number = 0.5
  readonly colorTop: Vector3 = new Vector3()
  readonly colorBottom: Vector3 = new Vector3()
  readonly envMapBg: boolean = false
  readonly haveTwoSided: boolean = false
  readonly idMaterial: ViewerMaterial | null = null
  readonly unitScale: number = 1
  /** Raised by every change. */
  readonly version: number = 0

  /** The context in use has to follow. */
  change(values: Partial<Looks>): void {
    Object.assign(this, values, { version: this.version + 1 })
  }
}
