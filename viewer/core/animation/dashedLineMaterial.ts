import { LineDashedMaterial, type Material } from '../../foundation/three'

let material: Material | undefined

/** Black, one unit drawn and half a unit left out; shared by all lines. */
export function dashedLineMaterial(): Material {
  material ??= new LineDashedMaterial({ color: 0, dashSize: 1, gapSize: 0.5 })
  return material
}
