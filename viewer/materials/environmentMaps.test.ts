/*
 * Sends known colours through the whole path of an environment file: written as LogLuv, read into
 * a cube, decoded to RGBM and turned back into radiance as a shader would do it. Other tests cover
 * repeated decoding, values that are too bright, broken files and cubes made of two colours.
 */
import { describe, expect, it } from 'vitest'
import { writeLogLuvCube } from '../../tools/modelFiles/logLuvCube'
import { type CubeFace, cubeTexture, fillFromFile } from '../render/cubeMaps'
import { CreateCubeMapFromColors, DecodeEnvMap, type EnvironmentMap } from './environmentMaps'

/**
 * One for each face of the cube, with a pure red and a black among them as extremes.
 */
const COLORS = [
  [1, 1, 1],
  [1, 0.9, 0.8],
  [0.3, 0.6, 1],
  [0.05, 0.2, 0.02],
  [1, 0, 0],
  [0, 0, 0],
]

describe('environment files', () => {
  // The exposure brings the brightness into the range that fits, which ends at 256: 1,000,000 *
  // 2^-14 is about 61.
  it.each([
    { exposure: -9, brightness: 410 },
    { exposure: -14, brightness: 1_000_000 },
    { exposure: 0, brightness: 0.05 },
  ])('keep their radiance of $brightness within 2 %', ({ exposure, brightness }) => {
    const radiance = COLORS.map((color) => color.map((channel) => channel * brightness))
    const map = read(radiance)
    DecodeEnvMap(map, exposure)

    expect(map.RGBM).toBe(true)
    radiance.forEach((color, face) => {
      for (const level of (map.image as CubeFace[])[face].mipmaps) {
        const seen = asShadersDecode(level.data, exposure)
        color.forEach((channel, i) => {
          // Measured against the brightest channel, because all three share one multiplier and a
          // dark one beside it is stored more coarsely. The tiny addend leaves room for rounding
          // on the black face.
          expect(Math.abs(seen[i] - channel)).toBeLessThanOrEqual(0.02 * Math.max(...color) + 1e-9)
        })
      }
    })
  })

  it('are decoded once', () => {
    const map = read(COLORS)
    DecodeEnvMap(map, 0)
    const [once] = (map.image as CubeFace[])[1].mipmaps
    // Decoding overwrites the bytes in place, so a copy is needed to compare with.
    const before = once.data.slice()
    DecodeEnvMap(map, 0)
    expect(once.data).toEqual(before)
  })

  it('have many colours, and each is decoded as if it were alone', () => {
    // As it may lie in a file that is read where it is.
    const data = new Uint8Array(new ArrayBuffer(1601), 1, 1600)
    // Fills 400 pixels with varied bytes; the array keeps the lowest eight bits of each number.
    data.forEach((_, i) => {
      data[i] = (i * i * i) >> 5
    })
    const alone = data.slice()
    // Each part is a view, so the results land in the copy itself.
    for (let at = 0; at < alone.length; at += 4) decode(alone.subarray(at, at + 4))
    decode(data)
    expect(Buffer.compare(data, alone)).toBe(0)
  })

  // 300 lies above the limit of 16² = 256, so all four bytes must stop at 255 and not wrap round.
  it('saturate at the brightest value that fits', () => {
    const map = read(COLORS.map(() => [300, 300, 300]))
    DecodeEnvMap(map, 0)
    expect([...(map.image as CubeFace[])[0].mipmaps[0].data.subarray(0, 4)]).toEqual([255, 255, 255, 255])
  })

  it.each([
    ['a page', new TextEncoder().encode('<html>not found</html>'.padEnd(200))],
    ['a part of a file', writeLogLuvCube(levels(COLORS)).slice(0, 200)],
  ])('are refused when they hold %s', (_, bytes) => {
    expect(() => fillFromFile(cubeTexture(), bytes.buffer)).toThrow()
  })
})

it('makes a cube of the two colours of a background', () => {
  const map = CreateCubeMapFromColors({ x: 1, y: 0, z: 0 }, { x: 0, y: 0, z: 1 })
  // Faces come as right, left, top, bottom; one side is enough here.
  const [side, , top, bottom] = (map.image as { image: { data: Uint8Array } }[]).map(
    ({ image }) => image.data,
  )
  const [red, blue] = [
    [255, 0, 0, 255],
    [0, 0, 255, 255],
  ]
  expect([...top]).toEqual([...red, ...red, ...red, ...red])
  expect([...bottom]).toEqual([...blue, ...blue, ...blue, ...blue])
  // The first of the two rows has the colour of the bottom, the second that of the top.
  expect([...side]).toEqual([...blue, ...blue, ...red, ...red])
})

/**
 * Two levels, 2×2 and 1×1, with the same colour throughout, so each must decode to the same
 * radiance.
 */
function levels(colors: number[][]) {
  return [2, 1].map((size) => ({
    size,
    faces: colors.map((color) =>
      Array(size * size)
        .fill(color)
        .flat(),
    ),
  }))
}

function read(colors: number[][]): EnvironmentMap {
  const map: EnvironmentMap = cubeTexture()
  fillFromFile(map, writeLogLuvCube(levels(colors)).buffer)
  // Marks the bytes as still encoded, which the decoder needs to know.
  map.LogLuv = true
  return map
}

function decode(data: Uint8Array): void {
  const face = { mipmaps: [{ data }] }
  DecodeEnvMap(Object.assign(cubeTexture(), { image: [face], LogLuv: true }), 0)
}

function asShadersDecode([red, green, blue, multiplier]: Uint8Array, exposure: number): number[] {
  // The bytes hold a square root, so the product is squared: four times 255 gives 16² = 256. The
  // last factor takes the exposure out again.
  return [red, green, blue].map((c) => ((c / 255) * (multiplier / 255) * 16) ** 2 * 2 ** -exposure)
}
