import { BackSide, DoubleSide } from '../../foundation/three'
import type { PhongMaterial } from '../PhongMaterial'
import type { ShaderOutput } from '../ShaderRecord'
import normalMatrixText from '../shaders/normalMatrix.glsl?raw'
import objectPlaceText from '../shaders/objectPlace.glsl?raw'
import partOfSurfaceText from '../shaders/partOfSurface.glsl?raw'
import partPlacesText from '../shaders/partPlaces.glsl?raw'
import { type MaterialMap, mapOf, type ViewerMaterial } from '../ViewerMaterial'
import type { Device } from './Device'
import type { Illumination } from './Illumination'
import { LAYER_DEPTH } from './layers'
import { PAINT_VECTORS } from './paints'

/** What a geometry has in the way of normals: none, vectors or angles. */
export type Normals = 'none' | 'vector' | 'packed'

/** What decides about a program without belonging to its material: it is read at the draw. */
export interface Variant {
  cutplanes: number
  normals: Normals
  /** Many parts of a model are drawn at once: shaders find what belongs to each in textures. */
  hasParts: boolean
  /** They differ in their paint as well. */
  hasPaints: boolean
  illumination: Illumination
}

/** What stands before the texts of a shader. Equal headers make equal programs. */
export interface ProgramHeaders {
  vertex: string
  fragment: string
  outputs: readonly ShaderOutput[]
}

/** In a line of the textures that hold what belongs to each part. */
export const PARTS_PER_LINE = 256

const NAMES: Record<ShaderOutput, string> = {
  color: 'OUT_COLOR',
  normalDepth: 'OUT_NORMAL_DEPTH',
  id: 'OUT_ID',
}

/** Maps whose texels turn the normal: only the screen's derivatives tell in which directions. */
const RELIEF = /(bump|normal)_?map$/i

export function programHeaders(material: ViewerMaterial, variant: Variant, device: Device): ProgramHeaders {
  const { vertexShader, fragmentShader } = material.shader
  const outputs = outputsOf(material, device)
  const both = vertexShader + fragmentShader
  const maps = mapsOf(material, variant, outputs, device)
  // A define that a shader doesn't know would only keep equal programs apart.
  const defines = Object.entries(definesOf(material, variant, outputs, maps, device))
    .filter(([name, value]) => value !== false && value !== undefined && both.includes(name))
    .map(([name, value]) => `#define ${name} ${value === true ? '' : value}`)
    .join('\n')
  return {
    vertex: vertexHeader(variant, defines, device),
    fragment:
      fragmentHeader(variant, outputs, defines, device) + samplingMacros(material, maps, fragmentShader),
    outputs,
  }
}

/** The first output, and of the others those that are wanted and possible. */
function outputsOf({ shader, mrtNormals, mrtIdBuffer }: ViewerMaterial, device: Device): ShaderOutput[] {
  const wanted: Record<ShaderOutput, boolean> = {
    color: true,
    normalDepth: mrtNormals && device.isWebGL2,
    id: mrtIdBuffer && device.has('WEBGL_draw_buffers'),
  }
  return (shader.outputs ?? ['color']).filter((output, i) => i === 0 || wanted[output])
}

/** The maps that it has, as far as the device can read them. */
function mapsOf(
  material: ViewerMaterial,
  { hasParts, illumination }: Variant,
  outputs: readonly ShaderOutput[],
  device: Device,
): string[] {
  const { takesLighting, otherTextures, mapNames } = material
  const others = [
    takesLighting && illumination.environment !== 'none',
    takesLighting && illumination.irradiance !== 'none',
    hasParts && outputs.includes('id'),
  ].filter(Boolean).length
  const hasDerivatives = device.has('OES_standard_derivatives')
  return mapNames
    .filter((name) => mapOf(material, name) && (hasDerivatives || !RELIEF.test(name)))
    .slice(0, device.maxTextures - otherTextures - others)
}

function definesOf(
  material: ViewerMaterial,
  { cutplanes, normals, hasParts, hasPaints, illumination }: Variant,
  outputs: readonly ShaderOutput[],
  maps: readonly string[],
  device: Device,
): Record<string, string | number | boolean> {
  const surface = material as Partial<PhongMaterial>
  const { takesLighting, side, alphaTest } = material
  const environment = takesLighting ? illumination.environment : 'none'
  const irradiance = takesLighting ? illumination.irradiance : 'none'
  return {
    ...material.defines,
    ...Object.fromEntries(maps.map((name) => [`USE_${name.toUpperCase()}`, true])),
    HAS_MAPS: maps.length > 0,
    HAVE_TEXTURE_LOD: device.has('EXT_shader_texture_lod'),
    LOWEST_DEPTH: floatText(device.depths.lowest),
    DEPTH_ERROR: floatText(device.depths.error),
    MAP_INVERT: Boolean(surface.map?.invert),
    METAL: Boolean(surface.metal) && !hasPaints,
    CLEARCOAT: Boolean(surface.clearcoat),
    WRAP_AROUND: Boolean(surface.wrapAround),
    USE_COLOR: material.vertexColors,
    // Without maps nothing can fail the test but what isn't drawn anyway, and such a test keeps GPUs from skipping pixels.
    ALPHATEST: alphaTest > 0 && maps.length > 0 && floatText(alphaTest),
    DOUBLE_SIDED: side === DoubleSide,
    FLIP_SIDED: side === BackSide,
    HATCH_PATTERN: material.hatchParams !== null,
    FLAT_SHADED: normals === 'none',
    UNPACK_NORMALS: normals === 'packed',
    USE_ENVMAP: environment !== 'none',
    ENV_GAMMA: environment === 'gamma',
    ENV_RGBM: environment === 'rgbm',
    ENVMAP_MODE_REFLECTION: environment !== 'none',
    USE_IRRADIANCEMAP: irradiance !== 'none',
    IRR_GAMMA: irradiance === 'gamma',
    IRR_RGBM: irradiance === 'rgbm',
    // Without the model's lighting it lies over the model, where all colours are linear until the last step.
    GAMMA_INPUT: !takesLighting || illumination.toneMap !== 0,
    MRT_NORMALS: outputs.indexOf('normalDepth') > 0,
    MRT_ID_BUFFER: outputs.indexOf('id') > 0,
    // Shaders compare these: a name without a number would be an error.
    TONEMAP_OUTPUT: takesLighting ? illumination.toneMap : 0,
    NUM_CUTPLANES: cutplanes,
    HAS_PARTS: hasParts,
    HAS_PAINTS: hasPaints,
    PAINT_VECTORS,
    MAX_DIR_LIGHTS: illumination.directional,
    MAX_POINT_LIGHTS: illumination.point,
    MAX_SPOT_LIGHTS: illumination.spot,
  }
}

function vertexHeader({ normals, hasParts }: Variant, defines: string, device: Device): string {
  const { isWebGL2, precision } = device
  return `${isWebGL2 ? '#version 300 es' : ''}
${hasParts && device.multiDraw ? '#extension GL_ANGLE_multi_draw : require\n#define HAS_DRAW_ID' : ''}
${isWebGL2 ? '#define attribute in\n#define varying out\n#define texture2D texture' : ''}
precision ${precision.vertex} float;
precision ${precision.vertex} int;
${defines}
attribute vec3 position;
attribute ${normals === 'packed' ? 'vec2' : 'vec3'} normal;
attribute vec2 uv;
attribute vec3 color;
attribute vec3 uvw;
uniform mat4 mvpMatrix;
${sharedMatrices(precision.fragment)}
${hasParts ? partDefines(device) + partPlacesText : objectPlaceText}
${normalMatrixText}
`
}

function partDefines({ mostRuns }: Device): string {
  return `#define PARTS_PER_LINE ${PARTS_PER_LINE}
#define MOST_RUNS ${mostRuns}
#define LAYER_DEPTH ${LAYER_DEPTH}
`
}

function fragmentHeader(
  { hasParts }: Variant,
  outputs: readonly ShaderOutput[],
  defines: string,
  device: Device,
): string {
  const precision = device.precision.fragment
  return `${device.isWebGL2 ? modernDialect(outputs, device) : oldDialect(outputs, device)}
precision ${precision} float;
precision ${precision} int;
precision ${precision} sampler2D;
precision ${precision} samplerCube;
${defines}
${sharedMatrices(precision)}
${hasParts ? partDefines(device) + partOfSurfaceText : '#define IS_FRONT gl_FrontFacing'}
`
}

/** Both stages must declare them alike. */
function sharedMatrices(precision: string): string {
  return ['viewMatrix', 'projectionMatrix', 'viewMatrixInverse']
    .map((name) => `uniform ${precision} mat4 ${name};`)
    .join('\n')
}

function modernDialect(outputs: readonly ShaderOutput[], device: Device): string {
  const declared = outputs.map((output) => {
    const slot = outputs.length > 1 ? device.slotOf(output) : 0
    return `layout(location = ${slot}) out ${device.precision.fragment} vec4 ${NAMES[output]};`
  })
  return `#version 300 es
#define varying in
#define texture2D texture
#define textureCube texture
#define textureCubeLodEXT textureLod
#define texture2DLodEXT textureLod
${declared.join('\n')}`
}

/** Without derivatives every surface looks even: it compiles, and shows no bumps. */
const NO_DERIVATIVES = ['dFdx', 'dFdy'].map((name) => `#define ${name}(VALUE) ((VALUE) * 0.0)`)

function oldDialect(outputs: readonly ShaderOutput[], device: Device): string {
  const hasDerivatives = device.has('OES_standard_derivatives')
  const extensions = [
    hasDerivatives && 'GL_OES_standard_derivatives',
    device.has('EXT_shader_texture_lod') && 'GL_EXT_shader_texture_lod',
    outputs.length > 1 && 'GL_EXT_draw_buffers',
  ]
  const enabled = extensions.filter(Boolean).map((name) => `#extension ${name} : enable`)
  const named = outputs.map((output) => {
    const slot = outputs.length > 1 ? device.slotOf(output) : 0
    return `#define ${NAMES[output]} gl_FragData[${slot}]`
  })
  return [...enabled, ...named, ...(hasDerivatives ? [] : NO_DERIVATIVES)].join('\n')
}

/** `GET_MAP(uv)` and its like read a material's map in the way that the map wants. */
function samplingMacros(material: ViewerMaterial, maps: readonly string[], fragmentShader: string): string {
  const macros = maps.flatMap((name) => {
    const map = mapOf(material, name) as MaterialMap
    const macro = `GET_${name.toUpperCase()}`
    if (!fragmentShader.includes(macro)) return []
    const isClamped = material.isDecal && (map.clampS || map.clampT)
    const clamped = `vec2(${map.clampS ? '1.0' : '0.0'}, ${map.clampT ? '1.0' : '0.0'})`
    const texel = `texture2D(${name}, ${isClamped ? `insideOf(UV, ${clamped})` : 'UV'})`
    return `#define ${macro}(UV) ${name === 'alphaMap' && map.invert ? `(1.0 - ${texel})` : texel}\n`
  })
  return macros.some((macro) => macro.includes('insideOf')) ? DROPPING + macros.join('') : macros.join('')
}

const DROPPING = `vec2 insideOf(const in vec2 at, const in vec2 clamped) {
  if (any(greaterThan(abs(at - 0.5) * clamped, vec2(0.5)))) discard;
  return at;
}
`

function floatText(value: number): string {
  return Number.isInteger(value) && Math.abs(value) < 1e9 ? value.toFixed(1) : String(value)
}
