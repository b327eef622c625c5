import type { Material, Vector4 } from '../foundation/three'

/** A material as the scene knows it; the renderer knows more. */
export interface SceneMaterial extends Material {
  /** Its key in the package. */
  vktMatId?: string
  /** World space; what lies on the positive side is cut away. */
  cutplanes?: Vector4[] | null
}
