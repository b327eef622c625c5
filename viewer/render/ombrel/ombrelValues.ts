/*
 * Turns the table of properties into GLSL text, once, when the module loads. Each kind gets an
 * `#ifdef` block named after it in capitals, such as `OMBRELWOOD`, so a shader that defines one of
 * these names sees the values of that kind alone. Within a block the declarations come first,
 * since `takePaint` and the `get_` functions use them and GLSL wants a name declared before its
 * use.
 */
import { OMBREL_TYPES, type OmbrelType, type Property, propertiesOf } from './ombrelProperties'

const GLSL_TYPES: Partial<Record<Property['type'], string>> = {
  colour: 'vec3',
  scalar: 'float',
  flag: 'bool',
  integer: 'float',
  choice: 'float',
}

/**
 * GLSL that follows from the table of properties. For each kind it declares the values, which are uniforms or come from
 * a paint, and `get_<name>()` for all that a texture may replace and for profiles.
 */
export const ombrelValues = OMBREL_TYPES.map(textOf).join('\n')

function textOf(type: OmbrelType): string {
  const rows = propertiesOf(type)
  return `#ifdef ${type.toUpperCase()}
${rows.map((row) => declarationOf(row.name, row)).join('\n')}
PAINT float opacity;

${takePaint(type)}
${rows.map((row) => functionOf(row.name, row)).join('')}#endif
`
}

function declarationOf(name: string, { type }: Property): string {
  if (type === 'profile') {
    return `uniform bool ${name}_enable;
uniform int ${name}_bands;
uniform vec4 ${name}_weights;
uniform vec4 ${name}_frequencies;`
  }
  // Without a texture a mask is 1 throughout, and `get_<name>()` returns this constant.
  if (type === 'mask') return `const float ${name} = 1.0;`
  return type === 'normal' ? '' : `PAINT ${GLSL_TYPES[type]} ${name};`
}

/** Reads what `writePaint` has written: one number after the other, four in each vector. */
function takePaint(type: OmbrelType): string {
  // Wood reads nothing from `paints`, but the function still exists, so a caller needs no special
  // case.
  if (type === 'OmbrelWood') return 'void takePaint() {}\n'
  let count = 0
  // `count >> 2` picks the vector and `count & 3` the component: the sixth number, at count 5, is
  // `paints[first + 1].y`. The increment has to stay in the second expression, after the first has
  // read `count`.
  const next = () => `paints[first + ${count >> 2}].${'xyzw'[count++ & 3]}`
  // The order of the rows is the order of the numbers in a paint, so it has to match what
  // `writePaint` does. Masks and normals have no `start` and take no room. Numbers are assigned
  // without conversion, which GLSL refuses for a `bool`; flags occur only in wood, which has
  // returned by now.
  const values = propertiesOf(type).filter(({ start }) => start !== undefined)
  const lines = values.map(({ name, type }) =>
    type === 'colour' ? `  ${name} = vec3(${next()}, ${next()}, ${next()});` : `  ${name} = ${next()};`,
  )
  // Opacity comes last and counts towards the stride below. A transparent material has 11 numbers
  // and opacity, 12 in all, so its paints lie 3 vectors apart.
  lines.push(`  opacity = ${next()};`)
  return `void takePaint() {
#ifdef HAS_PAINTS
  int first = ${Math.ceil(count / 4)} * part.y;
${lines.join('\n')}
#endif
}
`
}

function functionOf(name: string, { type, map }: Property): string {
  if (type === 'profile') {
    // A profile that is switched off is passed on as one with no bands.
    const bands = `${name}_enable ? ${name}_bands : 0`
    return `Profile get_${name}() {
  return Profile(${bands}, ${name}_weights, ${name}_frequencies);
}
`
  }
  if (type === 'normal') return reliefOf(name)
  if (!map && type !== 'mask') return ''
  // Colour textures are decoded from sRGB before they are inverted, so the inversion works on
  // linear values. Other textures are taken as they are and averaged over their three channels.
  const isColour = type === 'colour'
  const texel = `GET_${name.toUpperCase()}_MAP((${name}_map_texMatrix * vec3(vUv, 1.0)).xy).rgb`
  return `#ifdef USE_${name.toUpperCase()}_MAP
uniform sampler2D ${name}_map;
uniform mat3 ${name}_map_texMatrix;
uniform bool ${name}_map_invert;
#endif
${isColour ? 'vec3' : 'float'} get_${name}() {
#ifdef USE_${name.toUpperCase()}_MAP
  vec3 texel = ${isColour ? `SRGBToLinear(${texel})` : texel};
  if (${name}_map_invert) texel = 1.0 - texel;
  return ${isColour ? 'texel' : 'averageOfFloat3(texel)'};
#else
  return ${name};
#endif
}
`
}

/** `get_<name>(normal)`: the normal as the texture turns it. */
function reliefOf(name: string): string {
  // Two further reads, one pixel's width away in x and in y, give the slope when the texture holds
  // heights, which is type 0. The lower bound of 1e-6 keeps that width above zero where the
  // coordinates don't change across the screen.
  const read = (at: string) => `GET_${name.toUpperCase()}_MAP(${at}).rgb`
  return `#ifdef USE_${name.toUpperCase()}_MAP
uniform sampler2D ${name}_map;
uniform mat3 ${name}_map_texMatrix;
uniform vec2 ${name}_map_bumpScale;
uniform int ${name}_map_bumpmapType;
#endif
vec3 get_${name}(const in vec3 normal) {
#ifdef USE_${name.toUpperCase()}_MAP
  vec2 at = (${name}_map_texMatrix * vec3(vUv, 1.0)).xy;
  vec2 size = max(fwidth(at), 1e-6);
  vec3 texel = ${read('at')};
  vec3 besideX = ${read('at + vec2(size.x, 0.0)')};
  vec3 besideY = ${read('at + vec2(0.0, size.y)')};
  vec3 towards = ${name}_map_bumpmapType == 0
    ? fromHeights(texel, besideX, besideY, size, ${name}_map_bumpScale)
    : fromNormal(texel, ${name}_map_bumpScale);
  return turnedNormal(normal, at, towards);
#else
  return normal;
#endif
}
`
}
