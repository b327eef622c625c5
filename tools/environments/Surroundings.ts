import { MathUtils, Vector3 } from '../../viewer/foundation/three'

export type Rgb = readonly [red: number, green: number, blue: number]

/** What surrounds a model, y upwards. Brightness counts against that of the whole. */
export interface Surroundings {
  /** Colours from straight down (-1) to straight up (1), with soft changes between them. */
  heights: readonly (readonly [height: number, color: Rgb])[]
  /** Each covers what lies behind it. */
  lamps?: readonly Lamp[]
}

export interface Lamp {
  toward: readonly [x: number, y: number, z: number]
  /** Degrees from the middle to the sides; one number for a round lamp. */
  size: number | readonly [across: number, up: number]
  color: Rgb
  /** Width of the soft rim as a share of the size. */
  rim?: number
}

/** The colour seen in a direction of length 1. */
export function lookInto({ heights, lamps = [] }: Surroundings): (direction: Vector3) => Rgb {
  const coverings = lamps.map((lamp) => ({ color: lamp.color, cover: coverOf(lamp) }))
  return (direction) => {
    let color = colorAt(heights, direction.y)
    for (const lamp of coverings) {
      const cover = lamp.cover(direction)
      if (cover > 0) color = mix(color, lamp.color, cover)
    }
    return color
  }
}

function colorAt(heights: Surroundings['heights'], height: number): Rgb {
  const above = heights.findIndex(([at]) => at >= height)
  if (above === 0) return heights[0][1]
  if (above < 0) return heights[heights.length - 1][1]
  const [low, from] = heights[above - 1]
  const [high, to] = heights[above]
  return mix(from, to, MathUtils.smoothstep(height, low, high))
}

/** How much of a lamp is in a direction, from 0 to 1. */
function coverOf({ toward, size, rim = 0.1 }: Lamp): (direction: Vector3) => number {
  const ahead = new Vector3(...toward).normalize()
  const inside = (angle: number, half: number) =>
    1 - MathUtils.smoothstep(MathUtils.radToDeg(angle), half * (1 - rim), half)
  if (typeof size === 'number') return (direction) => inside(direction.angleTo(ahead), size)

  const isVertical = Math.abs(ahead.y) > 0.999
  const right = new Vector3(0, isVertical ? 0 : 1, isVertical ? 1 : 0).cross(ahead).normalize()
  const up = new Vector3().crossVectors(ahead, right)
  return (direction) => {
    const distance = direction.dot(ahead)
    if (distance <= 0) return 0
    const across = Math.abs(direction.dot(right)) / distance
    const high = Math.abs(direction.dot(up)) / distance
    return inside(Math.atan(across), size[0]) * inside(Math.atan(high), size[1])
  }
}

function mix(a: Rgb, b: Rgb, share: number): Rgb {
  return [a[0] + (b[0] - a[0]) * share, a[1] + (b[1] - a[1]) * share, a[2] + (b[2] - a[2]) * share]
}
