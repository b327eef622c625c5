/*
 * Builds the uniforms of one shader while the module loads. The start fields of all types in
 * `OMBREL_TYPES` are merged and wrapped as uniforms, and a field whose name ends in `_map` brings
 * further ones for its texture. The one set thus serves all kinds.
 */
import { Matrix3, Vector2 } from '../../foundation/three'
import { startFields } from '../ombrel/ombrelFields'
import { OMBREL_TYPES } from '../ombrel/ombrelProperties'
import type { UniformSet } from '../ShaderRecord'
import { defineShader } from './defineShader'
import { lightUniforms, sampled, surroundingUniforms } from './lightUniforms'
import ombrelFragment from './ombrel.frag.glsl?raw'
import ombrelVertex from './ombrel.vert.glsl?raw'
import { CutPlanesUniforms, IdUniforms } from './sceneShaders'

/**
 * Where types share a field name, the value of the later type stays.
 */
const fields = Object.assign({}, ...OMBREL_TYPES.map(startFields)) as Record<string, unknown>
const maps = Object.keys(fields).filter((name) => name.endsWith('_map'))

/** Surfaces with physical properties. A define names the kind. */
export const OmbrelShader = defineShader<UniformSet>({
  uniforms: {
    ...lightUniforms,
    ...CutPlanesUniforms,
    ...IdUniforms,
    ...surroundingUniforms,
    opacity: { value: 1 },
    ...Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, { value }])),
    ...Object.assign({}, ...maps.map(mapUniforms)),
    permutationMap: sampled(),
    gradientMap: sampled(),
    perm2DMap: sampled(),
    permGradMap: sampled(),
  },
  vertexShader: ombrelVertex,
  fragmentShader: ombrelFragment,
  outputs: ['color', 'normalDepth', 'id'],
})

/** How a texture lies on the surface; the last two are for those that turn its normal. */
function mapUniforms(name: string): UniformSet {
  // Called by the definition above while the module loads, which works because function
  // declarations are hoisted. New objects on each call keep the maps' matrices apart.
  return {
    [`${name}_texMatrix`]: { value: new Matrix3() },
    [`${name}_invert`]: { value: false },
    [`${name}_bumpScale`]: { value: new Vector2(1, 1) },
    [`${name}_bumpmapType`]: { value: 0 },
  }
}
