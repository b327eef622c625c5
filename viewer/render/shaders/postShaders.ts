import { Vector2, Vector3, Vector4 } from '../../foundation/three'
import type { Sampled, Uniform } from '../ShaderRecord'
import blendFragment from './blend.frag.glsl?raw'
import celFragment from './cel.frag.glsl?raw'
import copyFragment from './copy.frag.glsl?raw'
import { defineShader } from './defineShader'
import fullScreenVertex from './fullScreen.vert.glsl?raw'
import fxaaFragment from './fxaa.frag.glsl?raw'
import fxaaVertex from './fxaa.vert.glsl?raw'
import gaussianFragment from './gaussian.frag.glsl?raw'
import gaussianVertex from './gaussian.vert.glsl?raw'
import saoFragment from './sao.frag.glsl?raw'
import saoBlurFragment from './saoBlur.frag.glsl?raw'
import saoMinifyFragment from './saoMinify.frag.glsl?raw'
import saoMinifyFirstFragment from './saoMinifyFirst.frag.glsl?raw'

/** Steps that turn whole targets into others. `tDiffuse` is what a step reads; `resolution` is 1 / size. */

const sampled = (): Uniform<Sampled> => ({ value: null })

export const CopyShader = defineShader({
  uniforms: { tDiffuse: sampled() },
  vertexShader: fullScreenVertex,
  fragmentShader: copyFragment,
})

/** Lays occlusion, ghosts, overlays and the rollover highlight over the scene. */
export const BlendShader = defineShader({
  uniforms: {
    tDiffuse: sampled(),
    /** What comes out where nothing lies over the scene. The last step smooths edges where it isn't 0. */
    sceneAlpha: { value: 1 },
    tAO: sampled(),
    useAO: { value: 0 },
    /** Hidden parts, and how opaque a single one is. */
    tGhosts: sampled(),
    useGhosts: { value: 0 },
    ghostAlpha: { value: 0 },
    /** Over the model. What is selected gets an outline. */
    tSelection: sampled(),
    useSelection: { value: 0 },
    tOverlay: sampled(),
    useOverlay: { value: 0 },
    tID: sampled(),
    objID: { value: 0 },
    /** Bytes of that id as a colour. */
    objIDv3: { value: new Vector3() },
    highlightIntensity: { value: 1 },
    resolution: { value: new Vector2(1 / 1024, 1 / 512) },
    /** 1: all ids from start to end are highlighted instead of the one. */
    highlightRange: { value: 0 },
    objIDStart: { value: 0 },
    objIDEnd: { value: 0 },
  },
  vertexShader: fullScreenVertex,
  fragmentShader: blendFragment,
})

export const FXAAShader = defineShader({
  uniforms: { tDiffuse: sampled(), uResolution: { value: new Vector2(1 / 1024, 1 / 512) } },
  vertexShader: fxaaVertex,
  fragmentShader: fxaaFragment,
})

export const CelShader = defineShader({
  uniforms: {
    tDiffuse: sampled(),
    tDepth: sampled(),
    tID: sampled(),
    resolution: { value: new Vector2(1 / 1024, 1 / 512) },
    cameraNear: { value: 1 },
    cameraFar: { value: 100 },
    projInfo: { value: new Vector4() },
    isOrtho: { value: 1 },
  },
  vertexShader: fullScreenVertex,
  fragmentShader: celFragment,
})

/** First of the smaller levels of depths. */
export const SAOMinifyFirstShader = defineShader({
  uniforms: {
    tDiffuse: sampled(),
    cameraNear: { value: 1 },
    cameraInvNearFar: { value: 100 },
    /** Pixels of what is read. */
    sourceSize: { value: new Vector2(512, 512) },
  },
  vertexShader: fullScreenVertex,
  fragmentShader: saoMinifyFirstFragment,
})

export const SAOMinifyShader = defineShader({
  uniforms: { tDiffuse: sampled(), sourceSize: { value: new Vector2(512, 512) } },
  vertexShader: fullScreenVertex,
  fragmentShader: saoMinifyFragment,
})

export const SAOShader = defineShader({
  uniforms: {
    tDepth: sampled(),
    tDepth_mip1: sampled(),
    tDepth_mip2: sampled(),
    tDepth_mip3: sampled(),
    tDepth_mip4: sampled(),
    tDepth_mip5: sampled(),
    /** Pixels. */
    size: { value: new Vector2(512, 512) },
    cameraNear: { value: 1 },
    cameraFar: { value: 100 },
    /** World units; the defaults of light presets that name none. */
    radius: { value: 10 },
    intensity: { value: 0.5 },
    /** World units, against shadows in smooth corners. */
    bias: { value: 0.01 },
    /** Pixels for one unit at a distance of one. */
    projScale: { value: 500 },
    projInfo: { value: new Vector4() },
    isOrtho: { value: 1 },
  },
  vertexShader: fullScreenVertex,
  fragmentShader: saoFragment,
})

export const SAOBlurShader = defineShader({
  uniforms: {
    tDiffuse: sampled(),
    tDepth: sampled(),
    resolution: { value: new Vector2(1 / 512, 1 / 512) },
    axis: { value: new Vector2(1, 0) },
    cameraFar: { value: 100 },
    projInfo: { value: new Vector4() },
    isOrtho: { value: 1 },
  },
  vertexShader: fullScreenVertex,
  fragmentShader: saoBlurFragment,
})

/** One direction of a plain blur; the passes that use it add its kernel as defines. */
export const GaussianShader = defineShader({
  uniforms: { tDiffuse: sampled(), uColor: { value: new Vector4(1, 1, 1, 1) } },
  vertexShader: gaussianVertex,
  fragmentShader: gaussianFragment,
})
