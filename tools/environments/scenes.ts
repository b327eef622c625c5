/*
 * Holds the scenes from which the environment maps are computed, each a run of colours by height
 * with lamps in front. The helpers below build these entries once, while the module loads.
 * Brightness is relative: `makeEnvironment` divides by the mean of the scene, so doubling every
 * colour of a scene changes nothing, while a stronger lamp dims its surroundings. Lamps replace
 * what is behind them instead of adding to it, which makes their order count.
 */
import type { Lamp, Rgb, Surroundings } from './Surroundings'

/**
 * Must stand above `SCENES`: `softBox` reads it as a default while that table is being built, and
 * a constant can't be read before its own line has run.
 */
const WHITE: Rgb = [1, 1, 1]

/**
 * The surroundings of each light preset, by the stem of its files. Each side of a model gets light of another
 * strength, or its edges would vanish: the viewer's usual first view shows what faces +X, +Y and +Z.
 */
export const SCENES: Record<string, Surroundings> = {
  SharpHighlights: {
    heights: studio(0.75, 0.35, 0.45),
    lamps: [
      softBox([0, 1, 0], [34, 34], 2),
      softBox([-0.35, 0.3, 1], [18, 24], 5),
      softBox([1, 0.3, -0.15], [5, 26], 1.8),
      softBox([-1, 0.25, -0.4], [12, 20], 2.4),
      softBox([0.4, 0.3, -1], [26, 9], 1.8),
    ],
  },
  RimHighlights: {
    heights: studio(0.25, 0.4, 0.75),
    lamps: [
      softBox([0, 1, 0.1], [30, 30], 1.8),
      softBox([1, 0.2, -0.5], [8, 40], 6),
      softBox([-1, 0.2, -0.4], [8, 40], 5),
      softBox([0, 0.5, 1], [30, 12], 1.6),
      softBox([0, 0.7, -1], [45, 6], 5),
    ],
  },
  CoolLight: {
    heights: tinted(studio(0.6, 0.45, 0.7), [0.9, 0.97, 1.08]),
    lamps: [
      softBox([-0.3, 0.8, 0.9], [30, 20], 4, [0.88, 0.96, 1.08]),
      softBox([1, 0.4, 0], [10, 30], 1.5, [0.8, 0.94, 1.15]),
    ],
  },
  WarmLight: {
    heights: tinted(studio(0.6, 0.45, 0.7), [1.08, 0.98, 0.86]),
    lamps: [
      softBox([-0.3, 0.8, 0.9], [30, 20], 4, [1.08, 0.97, 0.84]),
      softBox([1, 0.4, 0], [10, 30], 1.5, [1.15, 0.95, 0.72]),
    ],
  },
  SoftLight: {
    heights: studio(0.6, 0.5, 0.8),
    lamps: [
      { toward: [-0.3, 1, 0.7], size: 75, color: [2.4, 2.4, 2.4], rim: 1 },
      { toward: [1, 0.2, 0.2], size: 45, color: [0.9, 0.9, 0.9], rim: 1 },
    ],
  },
  GridLight: {
    heights: studio(0.6, 0.4, 0.5),
    lamps: [...grid(5, 26, 6), softBox([0, 0.1, 1], [50, 12], 2), softBox([1, 0.1, 0], [35, 10], 0.8)],
  },
  GreyRoom: {
    heights: [
      [-1, [0.3, 0.3, 0.3]],
      [-0.45, [0.42, 0.42, 0.42]],
      [-0.4, [0.5, 0.5, 0.5]],
      [0.55, [0.62, 0.62, 0.62]],
      [0.6, [1, 1, 1]],
    ],
    lamps: [
      softBox([0, 1, 0], [26, 26], 3.4),
      softBox([-0.4, 0.1, 1], [20, 16], 4),
      softBox([1, 0.1, 0], [14, 16], 1.3),
    ],
  },
  PhotoBooth: {
    heights: studio(0.7, 0.8, 1),
    lamps: [softBox([-0.5, 0.6, 0.9], [24, 24], 3.6), softBox([0.9, 0.5, 0.5], [12, 20], 1.6)],
  },
  IDViz: {
    heights: studio(0.12, 0.2, 0.3),
    lamps: [
      softBox([-0.4, 0.7, 0.9], [20, 20], 7.5),
      softBox([0.2, 1, -0.1], [24, 24], 4.2),
      softBox([1, 0.2, -0.3], [6, 32], 4),
    ],
  },
  DarkSky: {
    heights: [
      [-1, [0.25, 0.24, 0.23]],
      [-0.02, [0.35, 0.33, 0.32]],
      [0.03, [1.5, 1.2, 0.95]],
      [0.3, [0.85, 0.86, 0.95]],
      [1, [0.55, 0.63, 0.85]],
    ],
    lamps: [{ toward: [-0.7, 0.25, 1], size: 40, color: [2.6, 2.1, 1.6], rim: 1 }],
  },
  TranquilityBlue: {
    heights: [
      [-1, [0.3, 0.42, 0.6]],
      [0, [0.6, 0.78, 1]],
      [1, [1.1, 1.25, 1.45]],
    ],
    lamps: [
      { toward: [-0.4, 0.6, 1], size: 50, color: [1.9, 1.95, 2], rim: 0.9 },
      softBox([1, 0.3, 0], [12, 24], 1.6, [0.85, 0.95, 1.1]),
    ],
  },
  InfinityPool: {
    heights: [
      [-1, [0.35, 0.5, 0.55]],
      [-0.25, [0.55, 0.72, 0.76]],
      [0, [1.3, 1.25, 1.15]],
      [0.25, [1.05, 1.05, 1.05]],
      [1, [0.75, 0.9, 1.1]],
    ],
    lamps: sun([-0.5, 0.6, 1], [1.1, 1, 0.85], 90),
  },
  riverbank: {
    heights: [
      [-1, [0.2, 0.22, 0.16]],
      [-0.12, [0.3, 0.34, 0.3]],
      [-0.02, [0.28, 0.33, 0.2]],
      [0.1, [0.3, 0.36, 0.22]],
      [0.16, [1.1, 1.15, 1.2]],
      [1, [0.65, 0.85, 1.2]],
    ],
    lamps: sun([-0.45, 0.9, 0.9], [1.08, 1, 0.88], 200),
  },
  Plaza: {
    heights: [
      [-1, [0.42, 0.41, 0.39]],
      [-0.03, [0.5, 0.49, 0.47]],
      [0.02, [1.05, 1.1, 1.15]],
      [1, [0.55, 0.75, 1.1]],
    ],
    lamps: [
      softBox([-1, 0.12, 0.25], [22, 13], 0.5, [1.05, 0.98, 0.88]),
      softBox([0.3, 0.1, -1], [34, 10], 0.4, [0.98, 0.98, 1]),
      softBox([1, 0.05, -0.6], [12, 17], 0.45, [1, 0.92, 0.85]),
      ...sun([-0.4, 0.9, 1], [1.08, 1, 0.9], 210),
    ],
  },
  SnowField: {
    heights: [
      [-1, [0.8, 0.82, 0.86]],
      [-0.02, [0.9, 0.92, 0.96]],
      [0.04, [0.9, 0.95, 1.02]],
      [1, [0.5, 0.66, 0.95]],
    ],
    lamps: sun([-0.6, 0.8, 1], [1.08, 1, 0.9], 200),
  },
}

/** Grey all around, from the floor over the walls to the ceiling. */
function studio(floor: number, walls: number, ceiling: number): Surroundings['heights'] {
  // Heights are the y of a direction of length 1, and must rise from entry to entry because
  // `colorAt` looks for the first one at or above the direction. With 0.75, 0.35 and 0.45, a
  // height of 0.5 lies halfway between walls and ceiling and gives 0.4.
  return [
    [-1, grey(floor)],
    [0, grey(walls)],
    [1, grey(ceiling)],
  ]
}

/**
 * Colours the background only; lamps bring their own tint. A floor of 0.6 under the tint 0.9,
 * 0.97, 1.08 becomes 0.54, 0.582, 0.648.
 */
function tinted(heights: Surroundings['heights'], [red, green, blue]: Rgb): Surroundings['heights'] {
  return heights.map(([height, [r, g, b]]) => [height, [r * red, g * green, b * blue]])
}

/**
 * The two sizes are degrees from the middle to the sides, so 34 makes a lamp 68 degrees wide.
 * `toward` may have any length but zero, since `coverOf` normalizes it. No rim is given, which
 * leaves the default of a tenth.
 */
function softBox(toward: Lamp['toward'], size: [number, number], strength: number, tint = WHITE): Lamp {
  return { toward, size, color: [strength * tint[0], strength * tint[1], strength * tint[2]] }
}

/** A disc and the glow around it. */
function sun(toward: Lamp['toward'], [red, green, blue]: Rgb, strength: number): Lamp[] {
  // The glow has to come first, as the later lamp covers the earlier and the wide one would hide
  // the disc. With a rim of 1 the glow fades all the way from its middle to 25 degrees; the disc
  // is full up to 2.45 degrees and ends at 3.5.
  return [
    { toward, size: 25, color: [2.2 * red, 2.2 * green, 2.2 * blue], rim: 1 },
    { toward, size: 3.5, color: [strength * red, strength * green, strength * blue], rim: 0.3 },
  ]
}

/** Square lamps under the ceiling. */
function grid(side: number, degrees: number, strength: number): Lamp[] {
  // Tangents turn equal angles into places on a plane at height 1, centred on 0. Neighbours are
  // half of `degrees` apart: side 5 and 26 degrees give -26, -13, 0, 13 and 26 degrees, so the
  // outermost places are at about ±0.488.
  const places = Array.from({ length: side }, (_, i) =>
    Math.tan(((i - (side - 1) / 2) * degrees * Math.PI) / 180 / 2),
  )
  // Each place is paired with each, so side 5 makes 25 lamps. They are 9 degrees wide, which
  // leaves gaps of 4 degrees along the middle rows at steps of 13.
  return places.flatMap((x) => places.map((z) => softBox([x, 1, z], [4.5, 4.5], strength)))
}

function grey(tone: number): Rgb {
  return [tone, tone, tone]
}
