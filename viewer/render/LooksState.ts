import { Vector3 } from '../foundation/three'
import { isMobileDevice } from '../shared/device'
import { firstEffects } from './effects'
import type { ViewerMaterial } from './ViewerMaterial'

const firstLooks = () => ({
  ...firstEffects,
  /** Object ids are drawn. */
  idbuffer: !isMobileDevice(),
  /** How far occlusion reaches, in units of the model. */
  aoRadius: 10,
  aoIntensity: 0.5,
  /** Above and below, channels from 0 to 1. */
  colorTop: new Vector3(),
  colorBottom: new Vector3(),
  /** The environment stands behind the model instead of these colours. */
  envMapBg: false,
  /** Some material shows its back, so normals and depths need both sides too. */
  haveTwoSided: false,
  /** Draws the ids of a drawing alone. While there is one, ids are always drawn, and only effects for drawings. */
  idMaterial: null as ViewerMaterial | null,
  /** Metres in one unit of the model. */
  unitScale: 1,
})

export type Looks = ReturnType<typeof firstLooks>

/**
 * One per renderer: how its pictures are asked to look, whichever context draws them. No context keeps a copy. How
 * materials are lit stands in `LightingState`.
 */
export interface LooksState extends Readonly<Looks> {
  /** Raised by every change. */
  readonly version: number
  /** The context in use has to follow. */
  change(values: Partial<Looks>): void
}

export function makeLooksState(): LooksState {
  return {
    ...firstLooks(),
    version: 0,
    change(values) {
      Object.assign(this, values, { version: this.version + 1 })
    },
  }
}
