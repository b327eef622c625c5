import { Vector3 } from '../../viewer/foundation/three'
import type { CubeLevel } from '../modelFiles/logLuvCube'
import type { Rgb } from './Surroundings'

/** Numbers a ray: direction, colour and solid angle, the first two multiplied by the last. */
const RAY = 7
/** Rays of a face lie in this many blocks a side, so that a narrow lobe need not look at them all. */
const BLOCKS = 8
/** What adds less than this share of the brightest ray's weight is left out. */
const FAINT = 1e-5

interface Block {
  middle: Vector3
  /** Radians from the middle to its farthest ray. */
  radius: number
  rays: Float64Array
}

/** The light that comes from everywhere, as rays through the texels of a cube. */
export class LightField {
  private constructor(
    readonly size: number,
    private readonly faces: readonly Float64Array[],
  ) {}

  static of(size: number, colorOf: (direction: Vector3) => Rgb): LightField {
    const direction = new Vector3()
    const faces = [0, 1, 2, 3, 4, 5].map((face) => {
      const rays = new Float64Array(RAY * size * size)
      for (let i = 0; i < size * size; i++) {
        towards(face, i, size, direction)
        const solidAngle = direction.length() ** -3
        const { x, y, z } = direction.normalize()
        const ray = [x, y, z, ...colorOf(direction)].map((value) => value * solidAngle)
        rays.set([...ray, solidAngle], RAY * i)
      }
      return rays
    })
    return new LightField(size, faces)
  }

  /** The same light in a quarter of the rays. */
  halved(): LightField {
    const half = this.size / 2
    const faces = this.faces.map((rays) => {
      const sums = new Float64Array(RAY * half * half)
      for (let i = 0; i < this.size * this.size; i++) {
        const row = Math.floor(i / this.size)
        const to = RAY * ((row >> 1) * half + ((i % this.size) >> 1))
        for (let part = 0; part < RAY; part++) sums[to + part] += rays[RAY * i + part]
      }
      return sums
    })
    return new LightField(half, faces)
  }

  mean(): Rgb {
    const sums = new Float64Array(RAY)
    for (const rays of this.faces)
      rays.forEach((value, i) => {
        sums[i % RAY] += value
      })
    return [sums[3] / sums[6], sums[4] / sums[6], sums[5] / sums[6]]
  }

  /** For each texel of a cube, the light around its direction, weighted by the cosine to the exponent. */
  blurred(size: number, exponent: number, scale: number): CubeLevel {
    const blocks = this.blocks()
    const reach = Math.acos(FAINT ** (1 / exponent))
    const direction = new Vector3()
    const sums = new Float64Array(4)
    const faces = this.faces.map((_, face) => {
      const texels = new Float64Array(3 * size * size)
      for (let i = 0; i < size * size; i++) {
        towards(face, i, size, direction).normalize()
        sums.fill(0)
        for (const { middle, radius, rays } of blocks) {
          if (middle.angleTo(direction) < reach + radius) addLobe(sums, rays, direction, exponent)
        }
        for (let part = 0; part < 3; part++) texels[3 * i + part] = (scale * sums[part]) / sums[3]
      }
      return texels
    })
    return { size, faces }
  }

  /** Their rays have directions of length 1. */
  private blocks(): Block[] {
    const side = this.size / BLOCKS
    return this.faces.flatMap((all) =>
      Array.from({ length: BLOCKS * BLOCKS }, (_, block) => {
        const column = (block % BLOCKS) * side
        const row = Math.floor(block / BLOCKS) * side
        const rays = new Float64Array(RAY * side * side)
        for (let i = 0; i < side; i++) {
          const from = RAY * ((row + i) * this.size + column)
          rays.set(all.subarray(from, from + RAY * side), RAY * side * i)
        }
        return toBlock(rays)
      }),
    )
  }
}

function toBlock(rays: Float64Array): Block {
  const directions: Vector3[] = []
  for (let at = 0; at < rays.length; at += RAY) {
    const direction = new Vector3().fromArray(rays, at).normalize()
    direction.toArray(rays, at)
    directions.push(direction)
  }
  const middle = directions.reduce((sum, direction) => sum.add(direction), new Vector3()).normalize()
  return { middle, radius: Math.max(...directions.map((direction) => direction.angleTo(middle))), rays }
}

function addLobe(sums: Float64Array, rays: Float64Array, { x, y, z }: Vector3, exponent: number): void {
  const nearest = FAINT ** (1 / exponent)
  for (let at = 0; at < rays.length; at += RAY) {
    const cosine = rays[at] * x + rays[at + 1] * y + rays[at + 2] * z
    if (cosine <= nearest) continue
    const weight = cosine ** exponent
    sums[0] += weight * rays[at + 3]
    sums[1] += weight * rays[at + 4]
    sums[2] += weight * rays[at + 5]
    sums[3] += weight * rays[at + 6]
  }
}

/**
 * Through the middle of a texel, as the GPU finds it: texels run from the upper left corner of each face, seen
 * from inside. The cube's sides are at a distance of 1.
 */
function towards(face: number, texel: number, size: number, result: Vector3): Vector3 {
  const s = (2 * (texel % size) + 1) / size - 1
  const t = (2 * Math.floor(texel / size) + 1) / size - 1
  if (face === 0) return result.set(1, -t, -s)
  if (face === 1) return result.set(-1, -t, s)
  if (face === 2) return result.set(s, 1, t)
  if (face === 3) return result.set(s, -1, -t)
  if (face === 4) return result.set(s, -t, 1)
  return result.set(-s, -t, -1)
}
