import { Color, Matrix3, Vector2, Vector3, Vector4 } from '../../foundation/three'
import backgroundFragment from './background.frag.glsl?raw'
import backgroundVertex from './background.vert.glsl?raw'
import basicFragment from './basic.frag.glsl?raw'
import basicVertex from './basic.vert.glsl?raw'
import { defineShader } from './defineShader'
import { lightUniforms, sampled, surroundingUniforms } from './lightUniforms'
import normalsFragment from './normals.frag.glsl?raw'
import normalsVertex from './normals.vert.glsl?raw'
import phongFragment from './phong.frag.glsl?raw'
import phongVertex from './phong.vert.glsl?raw'

/** Planes in world space, `(normal, offset)`, and the hatches of the surfaces that close a cut. */
export const CutPlanesUniforms = {
  cutplanes: { value: [] as Vector4[] },
  /** Slope, and distance of the lines in pixels. */
  hatchParams: { value: new Vector2(1, 10) },
  /** Pixels. */
  hatchShift: { value: new Vector2() },
  hatchTintColor: { value: new Color(1, 1, 1) },
  hatchTintIntensity: { value: 1 },
}

/** Of the object that is drawn: its id as a colour, the lowest byte in red. */
export const IdUniforms = { dbId: { value: new Vector4() } }

const commonUniforms = {
  diffuse: { value: new Color(1, 1, 1) },
  opacity: { value: 1 },
  map: sampled(),
  specularMap: sampled(),
  alphaMap: sampled(),
  envMap: sampled(),
  reflectivity: { value: 1 },
}

/** Nearly all surfaces of a model. */
export const GlimmetPhongShader = defineShader({
  uniforms: {
    ...commonUniforms,
    refractionRatio: { value: 0.98 },
    bumpMap: sampled(),
    bumpScale: { value: 1 },
    normalMap: sampled(),
    normalScale: { value: new Vector2(1, 1) },
    ...lightUniforms,
    ...surroundingUniforms,
    ...CutPlanesUniforms,
    ...IdUniforms,
    emissive: { value: new Color(0, 0, 0) },
    specular: { value: new Color(17 / 255, 17 / 255, 17 / 255) },
    shininess: { value: 30 },
    /** Level of the environment map that is as blurred as the surface. */
    reflMipIndex: { value: 0 },
    wrapRGB: { value: new Vector3(1, 1, 1) },
    texMatrix: { value: new Matrix3() },
    texMatrixBump: { value: new Matrix3() },
    texMatrixAlpha: { value: new Matrix3() },
  },
  vertexShader: phongVertex,
  fragmentShader: phongFragment,
  outputs: ['color', 'normalDepth', 'id'],
})

/** Unlit meshes and lines. */
export const GlimmetBasicShader = defineShader({
  uniforms: { ...commonUniforms, offsetRepeat: { value: new Vector4(0, 0, 1, 1) }, ...CutPlanesUniforms },
  vertexShader: basicVertex,
  fragmentShader: basicFragment,
})

export const DashedShader = defineShader({
  uniforms: {
    ...GlimmetBasicShader.uniforms,
    scale: { value: 1 },
    dashSize: { value: 1 },
    totalSize: { value: 2 },
  },
  defines: { DASHED: '' },
  vertexShader: basicVertex,
  fragmentShader: basicFragment,
})

/** Normals and depths alone, for devices that can't draw them together with the colours. */
export const NormalsShader = defineShader({
  uniforms: { cutplanes: { value: [] as Vector4[] } },
  vertexShader: normalsVertex,
  fragmentShader: normalsFragment,
  outputs: ['normalDepth'],
})

/** Behind the model: a gradient, or the environment as the camera sees it. */
export const BackgroundShader = defineShader({
  uniforms: {
    color1: { value: new Vector3(41, 76, 120).divideScalar(255) },
    color2: { value: new Vector3(1, 2, 3).divideScalar(255) },
    envMap: sampled(),
    envRotationSin: { value: 0 },
    envRotationCos: { value: 1 },
    exposure: { value: 1 },
    uCamDir: { value: new Vector3() },
    uCamUp: { value: new Vector3() },
    uResolution: { value: new Vector2(600, 400) },
    uHalfFovTan: { value: 0.5 },
    envMapBackground: { value: 0 },
  },
  vertexShader: backgroundVertex,
  fragmentShader: backgroundFragment,
})
