import { Vector2, Vector4 } from '../../foundation/three'
import type { Sampled, Uniform } from '../../render/ShaderRecord'
import { defineShader } from '../../render/shaders/defineShader'
import fullScreenVertex from '../../render/shaders/fullScreen.vert.glsl?raw'
import warpFragment from './warp.frag.glsl?raw'

/** Undoes what a lens does to a picture and to its colours. Places run from -1 to 1 across the picture. */
export const WarpShader = defineShader({
  uniforms: {
    tDiffuse: { value: null } as Uniform<Sampled>,
    /** From the lens's coordinates back to places, and into them: there circles are round. */
    scale: { value: new Vector2(1, 1) },
    scaleIn: { value: new Vector2(1, 1) },
    lensCenter: { value: new Vector2() },
    hmdWarpParam: { value: new Vector4(1, 0.22, 0.24, 0) },
    chromAbParam: { value: new Vector4(0.996, -0.004, 1.014, 0) },
  },
  vertexShader: fullScreenVertex,
  fragmentShader: warpFragment,
})
