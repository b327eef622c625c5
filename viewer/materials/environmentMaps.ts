import { stderr } from '../foundation/stderr'
import { DataTexture, RepeatWrapping } from '../foundation/three'
import { type CubeFace, cubeTexture } from '../render/cubeMaps'
import type { EnvironmentCube } from '../render/LightingState'
import type { Vector3Record } from '../shared/vectors'

/** A cube that lights a model, on its way from a file to the renderer. */
export interface EnvironmentMap extends EnvironmentCube {
  /** Its texels are still encoded as in the file. */
  LogLuv?: boolean
  /** Made from the background's colours. */
  isBgColor?: boolean
}

type Texel = [number, number, number, number]

/** Square root of the brightest value that the renderer's encoding can hold. */
const RGBM_RANGE = 16

/** Places for decoded colours, and an odd number that spreads similar ones over them. */
const PLACE_BITS = 12
const SCATTER = 0x9e3779b1

/** A cube that shows one colour above the horizon and another below. Colours run from 0 to 1. */
export function CreateCubeMapFromColors(top: Vector3Record, bottom: Vector3Record): EnvironmentMap {
  const [above, below] = [top, bottom].map(({ x, y, z }) => [
    ...[x, y, z].map((c) => Math.trunc(255 * c)),
    255,
  ])
  const face = (first: number[], second: number[]) =>
    new DataTexture(Uint8Array.of(...first, ...first, ...second, ...second), 2, 2)
  const side = face(below, above)
  const map: EnvironmentMap = cubeTexture()
  map.image = [side, side, face(above, above), face(below, below), side, side]
  map.wrapS = RepeatWrapping
  map.wrapT = RepeatWrapping
  map.flipY = true
  map.needsUpdate = true
  return map
}

/** Bright enough for white paint, from above more than from below, so that a model has a shape in it. */
export function evenLight(): EnvironmentMap {
  const map: EnvironmentMap = cubeTexture()
  map.image = [0.8, 0.6, 1, 0.4, 0.7, 0.7].map((light) => {
    const texel = RGBMEncode([light, light, light, 0], 1)
    return new DataTexture(
      Uint8Array.from(texel, (c) => Math.round(255 * c)),
      1,
      1,
    )
  })
  map.RGBM = true
  map.needsUpdate = true
  return map
}

/** Turns the texels of a file into those that shaders read, scaled by 2 to the exposure. */
export function DecodeEnvMap(map: EnvironmentMap, exposure: number): void {
  if (!map.LogLuv) {
    stderr('Environment map expected to be in LogLuv format.')
    return
  }
  const scale = 2 ** exposure
  /** What was decoded last in each place: a file has by far more texels than colours. Black stays black. */
  const encoded = new Uint32Array(2 ** PLACE_BITS)
  const decoded = new Uint32Array(2 ** PLACE_BITS)
  for (const { mipmaps } of [map.image].flat() as CubeFace[]) {
    for (const { data } of mipmaps) {
      const texels = new DataView(data.buffer, data.byteOffset, data.byteLength)
      for (let at = 0; at < data.length; at += 4) {
        const texel = texels.getUint32(at)
        const place = Math.imul(texel, SCATTER) >>> (32 - PLACE_BITS)
        if (encoded[place] === texel) texels.setUint32(at, decoded[place])
        else {
          decodeTexel(data, at, scale)
          encoded[place] = texel
          decoded[place] = texels.getUint32(at)
        }
      }
    }
  }
  map.LogLuv = false
  map.RGBM = true
}

const channels: Texel = [0, 0, 0, 0]

function decodeTexel(data: Uint8Array, at: number, scale: number): void {
  // No colour has this chromaticity.
  if (data[at + 1] === 0) {
    data.fill(0, at, at + 4)
    return
  }
  for (let i = 0; i < 4; i++) channels[i] = data[at + i] / 255
  RGBMEncode(LogLuvDecode(channels), scale)
  for (let i = 0; i < 4; i++) data[at + i] = Math.round(255 * channels[i])
}

/** Linear red, green and blue from the four channels of a file, in place. */
function LogLuvDecode(texel: Texel): Texel {
  const [u, v, whole, fraction] = texel
  const y = luminance(Math.round(255 * whole), Math.round(255 * fraction))
  const w = y / v
  const x = u * w
  texel[0] = Math.max(0, 6.0014 * x - 1.332 * y + 0.3008 * w)
  texel[1] = Math.max(0, -2.7008 * x + 3.1029 * y - 1.0882 * w)
  texel[2] = Math.max(0, -1.7996 * x - 5.7721 * y + 5.6268 * w)
  return texel
}

/** The four channels that shaders read, from linear red, green and blue, in place. */
function RGBMEncode(texel: Texel, scale: number): Texel {
  let largest = 1e-6
  for (let i = 0; i < 3; i++) {
    texel[i] = Math.min(1, Math.sqrt(texel[i] * scale) / RGBM_RANGE)
    largest = Math.max(largest, texel[i])
  }
  const multiplier = Math.ceil(255 * largest) / 255
  for (let i = 0; i < 3; i++) texel[i] /= multiplier
  texel[3] = multiplier
  return texel
}

/** 2 to the half of a byte, and of 255ths. Tables are many times faster than the power. */
const wholes = Float64Array.from({ length: 256 }, (_, i) => 2 ** ((i - 127) / 2))
const fractions = Float64Array.from({ length: 256 }, (_, i) => 2 ** (i / 255 / 2))

/** 2 to the half of what the two bytes hold, around 127. */
function luminance(whole: number, fraction: number): number {
  return wholes[whole] * fractions[fraction]
}
