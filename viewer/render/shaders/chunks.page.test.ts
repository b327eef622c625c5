/*
 * Runs GLSL snippets under WebGL 2 and WebGL 1 and compares the channels with a twin in
 * TypeScript. CASES holds the work as data: a snippet, its inputs and the twin; one loop further
 * down turns the entries into tests. A last test holds two tone curves against fixed numbers, so
 * that a slip made alike in GLSL and twin still shows.
 */
import { describe, expect, test } from 'vitest'
import { evaluateGlsl } from '../../../test/fixtures/evaluateGlsl'

/** The GLSL functions against the same formulas written down here once more, and against known values. */

type Vec = number[]

const PACK = [1, 255, 65025, 160581375]
const fract = (x: number) => x - Math.floor(x)
const clamp = (x: number) => Math.min(Math.max(x, 0), 1)
const steps = (from: number, to: number, count: number) =>
  Array.from({ length: count }, (_, i) => from + ((to - from) * i) / (count - 1))

/**
 * 65 unit vectors. Longitudes end at -3 and 3, short of the jump of atan2 at half a turn, and z
 * ends at -0.95 and 0.95, short of the poles, where the longitude is lost.
 */
const DIRECTIONS = steps(-3, 3, 13).flatMap((longitude) =>
  steps(-0.95, 0.95, 5).map((z) => {
    const across = Math.sqrt(1 - z * z)
    return [Math.cos(longitude) * across, Math.sin(longitude) * across, z]
  }),
)
const COLORS = [0, 0.01, 0.18, 0.5, 1, 2, 5].flatMap((x) => [
  [x, x, x],
  [x, 0.3, 0.05],
  [0, x, 1],
])

/**
 * Longitude and height, each brought to the range 0 to 1: [1, 0, 0] gives [0.5, 0.5].
 */
function encodeNormal([x, y, z]: Vec): Vec {
  return [(Math.atan2(y, x) / Math.PI + 1) / 2, (z + 1) / 2]
}

function filmic(x: number): number {
  // Middle grey, 0.18, gives y = 1 and so 0.28508 / 0.596 / 0.897105 = 0.533, the number expected
  // in the last test.
  const y = x / 0.18
  return (y * (0.27 * y + 0.052 * 0.29)) / (y * (0.27 * y + 0.29) + 0.2 * 0.18) / 0.897105
}

function filmicLinear(x: number): number {
  const y = x / 0.18
  const curve = (y * (0.2 * y + 0.002 * 0.34) + 1.68 * 0.0005) / (y * (0.2 * y + 0.34) + 1.68 * 0.252)
  // At 0 the curve is 0.0005 / 0.252, which is taken off here so that black stays 0.
  return (curve - 0.0005 / 0.252) / 0.833837
}

function preserving(rgb: Vec): Vec {
  const color = rgb.map((x) => Math.min(x, 3))
  const luminance = 0.212671 * color[0] + 0.71516 * color[1] + 0.072169 * color[2]
  const power = luminance ** 1.60525727
  const curve = clamp((1.05542877 * 4.68037409 * power) / (4.68037409 * power + 1))
  // One factor for all three channels keeps their ratio until the clamp. Black has luminance 0 and
  // skips the division.
  return color.map((x) => (luminance > 0 ? clamp((x * curve) / luminance) : x) ** (1 / 2.2))
}

const BAYER = [
  [1, 13, 4, 16],
  [9, 5, 12, 8],
  [3, 15, 2, 14],
  [11, 7, 10, 6],
]

interface Case {
  expression: string
  inputs: Vec[]
  /**
   * Gives the expected channels; those it leaves out aren't compared.
   */
  twin: (v: Vec, index: number) => Vec
  declarations?: string
  /** Decimals that must agree. */
  digits?: number
}

const CASES: Record<string, Case> = {
  'what packDepth wrote, also after rounding to bytes': {
    declarations: '#include <packDepth>',
    expression:
      'unpackDepth(packDepth(v.x)), unpackDepth(floor(packDepth(v.x) * 255.0 + 0.5) / 255.0), 0.0, 0.0',
    inputs: [...steps(0, 0.999999, 200).map((d) => [d]), [1e-6], [1]],
    // The fraction of 1 is 0, so depth 1 comes back as 0.
    twin: ([d]) => (d === 1 ? [0, 0] : [d, d]),
    digits: 6,
  },
  packDepth: {
    declarations: '#include <packDepth>',
    expression: 'packDepth(v.x)',
    inputs: [0, 0.25, 0.5, 0.75].map((d) => [d]),
    twin: ([d]) => {
      // Rounds the product to a 32-bit float before the fraction is taken, since doubles would
      // give other low digits than the GPU.
      const digits = PACK.map((factor) => fract(Math.fround(d * factor)))
      // Each digit but the last gives up what the next one carries. For 0.25 the first is 0.25 -
      // 0.75 / 255 = 63 / 255, a whole byte.
      return digits.map((digit, i) => digit - (i < 3 ? digits[i + 1] / 255 : 0))
    },
  },
  'normals there and back': {
    declarations: '#include <packNormals>',
    expression: 'decodeNormal(encodeNormal(v.xyz)), 0.0',
    inputs: DIRECTIONS,
    twin: (v) => v,
    digits: 3,
  },
  encodeNormal: {
    declarations: '#include <packNormals>',
    expression: 'encodeNormal(v.xyz), 0.0, 0.0',
    inputs: DIRECTIONS,
    twin: encodeNormal,
  },
  'the pole, whatever the longitude': {
    declarations: '#include <packNormals>',
    expression: 'decodeNormal(v.xy), 0.0',
    inputs: [
      [0, 1],
      [0.5, 1],
      [1, 1],
    ],
    twin: () => [0, 0, 1],
  },
  'tone curve that keeps hues': {
    declarations: '#include <tonemap>',
    expression: 'toneMapCanonPLV_WithGamma_WithColorPerserving(v.rgb), 0.0',
    inputs: COLORS,
    twin: preserving,
  },
  'filmic curve': {
    declarations: '#include <tonemap>',
    expression: 'toneMapCanonFilmic_WithGamma(v.rgb), toneMapCanonFilmic_NoGamma(v.r)',
    inputs: COLORS,
    twin: (v) => [...v.map(filmic), filmicLinear(v[0])],
  },
  'colour spaces there and back': {
    declarations: '#include <tonemap>',
    expression: 'xyz2rgb(xyY2xyz(xyz2xyY(rgb2xyz(v.rgb)))), luminance_post(v.rgb)',
    inputs: COLORS.slice(3),
    twin: ([r, g, b]) => [r, g, b, 0.299 * r + 0.587 * g + 0.114 * b],
  },
  'dithering along the lowest row of pixels': {
    declarations: '#include <orderedDithering>',
    expression: 'orderedDithering(v.rgb), 0.0',
    inputs: Array.from({ length: 8 }, () => [0, 0, 0]),
    // Input x lies in pixel column x, so eight inputs run through the pattern twice. Column 1
    // gives 9 / 17 / 256, about 0.002.
    twin: (_, x) => Array(3).fill(BAYER[x % 4][0] / 17 / 256),
  },
  'rotation of the environment': {
    declarations: '#include <envSampling>',
    // Uniforms that nobody sets are 0.
    expression: 'adjustLookupVector(v.xyz), 0.0',
    inputs: [[1, 2, 3]],
    twin: () => [0, 2, 0],
  },
  'hatches, flat and steep': {
    declarations: '#define HATCH_PATTERN\n#include <hatchPattern>',
    expression:
      'calculateHatchPattern(vec2(v.x, 10.0), v.yz, vec4(0.5, 0.5, 0.5, 0.25), vec3(1.0, 1.0, 0.0), 0.2)',
    inputs: [0, 1, -1, 2, -2.4].flatMap((slope) =>
      [
        [0.5, 0.5],
        [3.5, 20.5],
        [3.5, 24.5],
        [17.5, 0.5],
        [8.5, 11.5],
      ].map((at) => [slope, ...at]),
    ),
    twin: ([slope, x, y]) => {
      // Measured upwards for flat lines and sideways for steep ones. At [3.5, 20.5] slope 0 has
      // phase 20.5, which is 0.5 past a multiple of 10 and so on a line. Slope 1 gives 17 there,
      // which is background: 0.5 mixed with [1, 1, 0] by 0.2 makes 0.6, 0.6, 0.4.
      const phase = Math.abs(slope) <= 1 ? y - slope * x : x - y / slope
      return phase - 10 * Math.floor(phase / 10) < 1 ? [0, 0, 0, 1] : [0.6, 0.6, 0.4, 0.25]
    },
  },
}

describe.each(['webgl2', 'webgl'] as const)('%s', (kind) => {
  test.each(Object.entries(CASES))('%s', (_, { declarations = '', expression, inputs, twin, digits = 4 }) => {
    const results = evaluateGlsl(kind, declarations, expression, inputs)
    inputs.forEach((input, i) => {
      twin(input, i).forEach((value, channel) => {
        expect(results[i][channel], `${input} [${channel}]`).toBeCloseTo(value, digits)
      })
    })
  })

  test('known values of the tone curves', () => {
    const grey = [0, 0.18, 1, 2].map((x) => [x, x, x])
    const curves = evaluateGlsl(
      kind,
      '#include <tonemap>',
      'toneMapCanonPLV_WithGamma_WithColorPerserving(v.rgb).r, toneMapCanonFilmic_WithGamma(v.rgb).r, 0.0, 0.0',
      grey,
    )
    const expected = [
      [0, 0],
      [0.525, 0.533],
      [0.938, 0.94],
    ]
    expected.forEach(([kept, film], i) => {
      expect(curves[i][0]).toBeCloseTo(kept, 2)
      expect(curves[i][1]).toBeCloseTo(film, 2)
    })
    // The filmic curve isn't held at 1: input 2 ends slightly above.
    expect(curves[3][1]).toBeCloseTo(1.02, 2)
  })
})
