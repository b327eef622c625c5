/*
 * Defines the shaders for the shadow on the ground: one for depth, one for blurring and one for
 * colour. The last two read a texture through tDepth. Blurring uses the full-screen vertex text,
 * while the others bring their own.
 */
import { Vector4 } from '../../foundation/three'
import type { Sampled, Uniform } from '../ShaderRecord'
import { defineShader } from './defineShader'
import fullScreenVertex from './fullScreen.vert.glsl?raw'
import groundDepthFragment from './groundDepth.frag.glsl?raw'
import groundDepthVertex from './groundDepth.vert.glsl?raw'
import groundShadowBlurFragment from './groundShadowBlur.frag.glsl?raw'
import groundShadowColorFragment from './groundShadowColor.frag.glsl?raw'
import groundShadowColorVertex from './groundShadowColor.vert.glsl?raw'

/**
 * Makes a new object at each call, so that the two shaders with a tDepth don't share its value.
 */
const sampled = (): Uniform<Sampled> => ({ value: null })

/** How near the ground the lowest surface above each point is, packed in bytes. */
export const GroundDepthShader = defineShader({
  uniforms: { cutplanes: { value: [] as Vector4[] } },
  vertexShader: groundDepthVertex,
  fragmentShader: groundDepthFragment,
})

export const GroundShadowBlurShader = defineShader({
  uniforms: { tDepth: sampled() },
  vertexShader: fullScreenVertex,
  fragmentShader: groundShadowBlurFragment,
})

/**
 * Starts out with opaque black and no cut planes.
 */
export const GroundShadowColorShader = defineShader({
  uniforms: {
    tDepth: sampled(),
    uShadowColor: { value: new Vector4(0, 0, 0, 1) },
    cutplanes: { value: [] as Vector4[] },
  },
  vertexShader: groundShadowColorVertex,
  fragmentShader: groundShadowColorFragment,
})
