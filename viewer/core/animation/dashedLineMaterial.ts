import { DashedLineMaterial } from '../../render/LineMaterial'

let material: DashedLineMaterial | undefined

/** Black, one unit drawn and half a unit left out; shared by all lines. */
export function dashedLineMaterial(): DashedLineMaterial {
  material ??= new DashedLineMaterial({ color: 0, dashSize: 1, gapSize: 0.5 })
  return material
}
