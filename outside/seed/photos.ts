/*
 * Holds the catalogue of sample pictures and renders one by name. An entry pairs a function that
 * fills an empty scene with the camera and light to take it by, so nothing is built until a
 * picture is asked for. The name also decides the size, through its beginning. Scenes share one
 * orientation: the cameras stand at low y and look towards larger y, with z pointing up.
 */
import { bricks, cement, reinforcement, steelBars } from './goods'
import { photograph, type Shot } from './photograph'
import { type Color, Scene } from './Scene'
import * as parts from './siteParts'

const { CONCRETE, DARK, RED, STOREY, TIMBER, WHITE, YELLOW } = parts

/**
 * The two halves can be used apart, as the site banner does: it takes the drawing of a growing
 * house and brings its own camera.
 */
type Photo = [draw: (scene: Scene) => void, shot: Shot]

/** The house as it grows, seen from the gate. */
const growing = (floors: number, walled: number): Photo => [
  (scene) => {
    parts.city(scene)
    parts.skeleton(scene, [-12, 26, 0], [6, 2], floors, walled)
    // The crane stands 14 above the given storeys, but is at least 24 high beside a low house.
    parts.towerCrane(scene, [15, 30, 0], Math.max(24, floors * STOREY + 14), 2.6)
    if (floors > 2) {
      // Counts from the storeys: with four floors the last two arguments are three storeys and
      // one.
      parts.scaffold(scene, [-12.5, 24.2, 0], 24, (floors - 1) * STOREY, Math.max(0, floors - 3) * STOREY)
    }
    parts.fence(scene, [-40, 60, 0], 90)
    parts.lorry(scene, [-14, 15, 0], 0.15, parts.BLUE)
    steelBars(scene, 5, 14)
    parts.worker(scene, [2, 9, 0], 0.4)
    parts.worker(scene, [3, 9.6, 0], -1, WHITE)
  },
  { eye: [5 - floors, 1 - floors * 2, 1.7 + floors / 3], lookAt: [0, 26, 3 + floors * 1.4], opening: 1.05 },
]

function tree(scene: Scene, x: number, y: number): void {
  // The parts overlap in height, trunk to 2, lower crown from 1.8 to 3.6 and upper crown from 3.4,
  // so no gap shows between them.
  scene.box([x, y, 0], [0.3, 0.3, 2], TIMBER)
  scene.box([x - 1, y - 1, 1.8], [2.3, 2.3, 1.8], [0.24, 0.46, 0.2], 0.3)
  scene.box([x - 0.6, y - 0.7, 3.4], [1.6, 1.6, 1.2], [0.28, 0.52, 0.22], 0.2)
}

/** Faces for the accounts. */
const portrait = (helmet: Color, skin: Color, background: Color): Photo => [
  (scene) => {
    // A single large panel behind the figure hides ground and sky, so the picture has a plain
    // background.
    scene.box([-9, 4, -9], [18, 0.1, 18], background)
    // The undefined skips a parameter to reach the skin colour after it.
    parts.worker(scene, [0, 0, 0], 0.2, helmet, undefined, skin)
  },
  { eye: [-0.3, -2, 1.75], lookAt: [0, 0, 1.6], opening: 0.36, sun: [-0.5, -0.8, 0.6], skylight: 1.3 },
]

const photos: Record<string, Photo> = {
  'banner-site': [
    growing(6, 3)[0],
    {
      eye: [-13, 0, 3],
      lookAt: [2, 26, 13],
      opening: 1.1,
      sun: [-0.8, -0.3, 0.4],
      horizon: [0.96, 0.84, 0.7],
    },
  ],
  'banner-homes': [
    (scene) => {
      parts.city(scene)
      for (const [i, floors] of [11, 9, 12].entries()) {
        // The houses stand at x -26, 2 and 30, the middle one 4 nearer. Each passes one more than
        // its floors as the last argument, unlike the houses still growing.
        parts.skeleton(scene, [-26 + i * 28, 34 - (i % 2) * 4, 0], [5, 2], floors, floors + 1)
      }
      // Thirty trees from x -44 to 48.8, their depth varied between 20 and 24 by a remainder, so
      // that the row looks natural but comes out the same each time.
      for (let i = 0; i < 30; i++) tree(scene, -44 + i * 3.2, 20 + ((i * 7) % 5))
      // A road. A thin slab is enough, because the renderer shows ground only where no face was
      // hit.
      scene.box([-60, 10, 0], [120, 6, 0.02], [0.5, 0.5, 0.5])
    },
    { eye: [-10, -14, 5], lookAt: [0, 30, 13], opening: 0.8, ground: [0.42, 0.56, 0.3] },
  ],
  'banner-safety': [
    (scene) => {
      parts.city(scene)
      parts.skeleton(scene, [-30, 20, 0], [6, 2], 5, 2)
      parts.scaffold(scene, [-30.5, 18.4, 0], 24, 12.6, 7.2)
      // Five people 1.1 apart, alternately half a metre further back, their turn going from 0.3 to
      // -0.3.
      for (const [i, helmet] of [YELLOW, WHITE, RED, YELLOW, parts.BLUE].entries()) {
        parts.worker(scene, [-1.8 + i * 1.1, 5 + (i % 2) * 0.5, 0], 0.3 - i * 0.15, helmet)
      }
    },
    { eye: [0.6, 0, 1.6], lookAt: [0.4, 6, 1.5], opening: 0.5 },
  ],
  'frame-2': growing(2, 0),
  'frame-4': growing(4, 1),
  'frame-6': growing(6, 3),
  'frame-9': growing(9, 5),
  'steel-yard': [
    (scene) => {
      parts.city(scene)
      parts.fence(scene, [-20, 16, 0], 60)
      steelBars(scene, -4, 5)
      steelBars(scene, -3, 9)
      parts.worker(scene, [4.6, 7, 0], 1.2, WHITE)
    },
    { eye: [-2.5, 0, 1.7], lookAt: [0.6, 8, 0.7] },
  ],
  bricks: [
    (scene) => {
      parts.fence(scene, [-20, 14, 0], 60)
      // Two rows of four stacks, 8, 7 or 6 bricks high in turn.
      for (let i = 0; i < 8; i++)
        bricks(scene, -3.4 + (i % 4) * 1.7, 4.5 + Math.floor(i / 4) * 1.8, 8 - (i % 3))
      parts.worker(scene, [3.6, 6, 0], 1.8)
    },
    { eye: [-1, 0, 1.7], lookAt: [0.2, 6, 0.7] },
  ],
  cement: [
    (scene) => {
      // The floor slab is sunk by its thickness, so its top is at 0, where the pallets and the
      // worker stand.
      scene.box([-9, 11, 0], [18, 0.3, 4], CONCRETE).box([-9, 2, -0.01], [18, 9, 0.01], CONCRETE)
      // Two rows of three pallets, with 9, 7 and 5 layers from left to right.
      for (let i = 0; i < 6; i++)
        cement(scene, -3.2 + (i % 3) * 2.2, 5 + Math.floor(i / 3) * 2, 9 - (i % 3) * 2)
      parts.worker(scene, [3.8, 6.4, 0], 2)
    },
    { eye: [1.5, 0, 1.7], lookAt: [0, 6, 0.8] },
  ],
  delivery: [
    (scene) => {
      parts.city(scene)
      parts.fence(scene, [-30, 24, 0], 70)
      parts.lorry(scene, [-5, 9, 0], 0.25, RED)
      // The load has the same turn of 0.25 as the lorry; change both together, or it will lie
      // askew.
      scene.box([-4, 9.9, 1.35], [4, 1.6, 0.9], TIMBER, 0.25)
      parts.worker(scene, [-5.6, 7.5, 0], -0.4)
      parts.worker(scene, [-2, 7, 0], 0.8, RED)
      bricks(scene, 4.5, 7, 7)
    },
    { eye: [0, -1, 2.6], lookAt: [-0.6, 9, 1.4], opening: 0.76 },
  ],
  reinforcement: [
    (scene) => {
      parts.city(scene)
      reinforcement(scene)
      // Height 0.2 puts the feet on the upper bars, whose top is at 0.16 + 2 * 0.022 = 0.204.
      parts.worker(scene, [-2, 7.5, 0.2], 0.6)
      parts.worker(scene, [1.8, 9.5, 0.2], 2.4)
      parts.worker(scene, [2.7, 9.2, 0.2], -0.6, WHITE)
    },
    { eye: [0.4, 0.6, 1.8], lookAt: [0, 7, 0.2], ground: [0.5, 0.5, 0.48] },
  ],
  'reinforcement-near': [reinforcement, { eye: [0.1, 4, 1.2], lookAt: [0.25, 5.1, 0], opening: 1 }],
  scaffold: [
    (scene) => {
      parts.city(scene)
      parts.skeleton(scene, [-8, 12, 0], [5, 2], 4, 4)
      parts.scaffold(scene, [-8.5, 10.4, 0], 22, 10.8, 3.6)
      parts.worker(scene, [-2, 10.9, 5.46], 1.6)
      parts.worker(scene, [-4, 6, 0], 0.2, RED)
    },
    { eye: [-9, 1, 1.7], lookAt: [-1, 11, 4.6] },
  ],
  railing: [
    (scene) => {
      parts.city(scene)
      // The slab's top is at 12, the height from which posts, rails and the worker are placed.
      scene.box([-12, 1, 11.8], [24, 9, 0.2], CONCRETE)
      // Includes 12 itself, so that the rail has a post at its far end. The rail pieces below stop
      // before it, as each is 0.5 long.
      for (let x = -12; x <= 12; x += 1.5) scene.box([x, 9.6, 12], [0.06, 0.06, 1.2], RED)
      for (const up of [0.1, 0.6, 1.15]) {
        // The remainder is zero at whole metres and not at halves, which makes the pieces
        // alternate between red and white.
        for (let x = -12; x < 12; x += 0.5)
          scene.box([x, 9.6, 12 + up], [0.5, 0.05, 0.05], x % 1 ? WHITE : RED)
      }
      // A striped board of eight pieces, placed at 9.55 to be in front of the rails at 9.6 as seen
      // from the camera.
      for (let i = 0; i < 8; i++)
        scene.box([-1.2 + i * 0.2, 9.55, 12.65], [0.2, 0.03, 0.3], i % 2 ? DARK : YELLOW)
      parts.worker(scene, [2.6, 8, 12], 0.7, RED)
    },
    { eye: [-1.6, 2, 13.7], lookAt: [0.2, 9.6, 12.6] },
  ],
  pit: [
    (scene) => {
      parts.city(scene)
      // The pit is not dug: the ground at 0 is its bottom, and two banks 7 high stand around it.
      scene.box([-40, 34, 0], [80, 3, 7], [0.56, 0.46, 0.36]).box([-40, 0, 0], [3, 36, 7], [0.56, 0.46, 0.36])
      // The piles begin 0.4 in front of the bank and end 0.4 above it, so they show against the
      // earth and over its edge.
      for (let x = -37; x < 40; x += 2.5) scene.box([x, 33.6, 0], [0.8, 0.8, 7.4], CONCRETE)
      for (let i = 0; i < 24; i++)
        scene.box([-14 + (i % 8) * 4, 16 + Math.floor(i / 8) * 5, 0], [0.6, 0.6, 0.8], CONCRETE)
      parts.excavator(scene, [-7, 11, 0], 0.5)
      parts.lorry(scene, [3, 13, 0], -0.1, YELLOW)
      parts.worker(scene, [1, 8, 0], 0.3, WHITE)
    },
    { eye: [0, -3, 4], lookAt: [0, 16, 1.6], ground: [0.58, 0.46, 0.34] },
  ],
  pouring: [
    (scene) => {
      parts.city(scene)
      reinforcement(scene)
      // The wet concrete begins at y 5 and reaches 0.22, just over the bars at 0.204, so the bars
      // stay visible in the foreground.
      scene.box([-8, 5, 0.02], [16, 11, 0.2], [0.46, 0.46, 0.45])
      // Both pieces of the hose share the point -1, 9, 4.5; moving one end alone would tear it
      // apart.
      scene
        .bar([-9, 14, 6], [-1, 9, 4.5], 0.25, WHITE)
        .bar([-1, 9, 4.5], [-0.6, 6.4, 0.9], 0.2, [0.12, 0.12, 0.13])
      parts.worker(scene, [-1.2, 6.2, 0.2], -0.6)
      parts.worker(scene, [0.6, 6.6, 0.2], 1.2)
      parts.worker(scene, [3, 8.5, 0.2], 0.3, WHITE)
    },
    { eye: [1.4, -0.6, 2.2], lookAt: [0, 7, 0.7], ground: [0.5, 0.5, 0.48] },
  ],
  'face-1': portrait(WHITE, [0.8, 0.6, 0.46], [0.4, 0.6, 0.78]),
  'face-2': portrait(RED, [0.76, 0.56, 0.42], [0.8, 0.7, 0.5]),
  'face-3': portrait(YELLOW, [0.84, 0.66, 0.52], [0.45, 0.66, 0.56]),
  'face-4': portrait(parts.BLUE, [0.78, 0.58, 0.44], [0.85, 0.8, 0.74]),
  room: [
    (scene) => {
      scene.box([-3, 0, -0.1], [6, 7, 0.1], CONCRETE).box([-3, 0, 2.9], [6, 7, 0.1], CONCRETE)
      scene.box([-3.2, 0, 0], [0.2, 7, 2.9], WHITE).box([3, 0, 0], [0.2, 7, 2.9], [0.72, 0.69, 0.63])
      // Sill, lintel and the two side pieces leave a window from -1.4 to 1.4 across and from 0.9
      // to 2.4 in height. The sun of this shot has a positive y so that its light falls through
      // it.
      scene.box([-3, 7, 0], [6, 0.2, 0.9], WHITE).box([-3, 7, 2.4], [6, 0.2, 0.5], WHITE)
      scene.box([-3, 7, 0.9], [1.6, 0.2, 1.5], WHITE).box([1.4, 7, 0.9], [1.6, 0.2, 1.5], WHITE)
      // Two pipes on the right wall from 0.3 up to the ceiling at 2.9, each with a box at its
      // lower end.
      for (const y of [2.5, 4.5])
        scene
          .box([2.94, y, 0.3], [0.06, 0.05, 2.6], YELLOW)
          .box([2.9, y - 0.06, 0.3], [0.1, 0.17, 0.12], WHITE)
      scene.box([-1.6, 4, 0], [1.6, 0.5, 0.8], TIMBER).box([1.6, 5.6, 0], [0.4, 0.4, 0.45], WHITE)
      parts.worker(scene, [1.9, 4.3, 0], -1.4, WHITE)
    },
    { eye: [-1.2, 0.3, 1.6], lookAt: [0.3, 6, 1.3], opening: 1.2, sun: [-0.25, 0.8, 0.5], skylight: 1.9 },
  ],
}

/**
 * The first match wins, so the pattern that fits every name has to stay last.
 */
const SIZES: [name: RegExp, width: number, height: number][] = [
  [/^banner/, 960, 450],
  [/^face/, 200, 200],
  [/^/, 720, 540],
]

/**
 * Taken from the entries themselves, so a new picture is listed without a second change.
 */
export const PHOTOS = Object.keys(photos)

export function drawPhoto(name: string): Uint8Array {
  // The name must be one of the list; an unknown one gives undefined, and taking it apart throws.
  const [draw, shot] = photos[name]
  const [, width, height] = SIZES.find(([names]) => names.test(name)) ?? SIZES[0]
  // A new scene for each picture, because a scene only gathers faces and would carry them over
  // into the next.
  const scene = new Scene()
  draw(scene)
  return photograph(scene, shot, width, height)
}
