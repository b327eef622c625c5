/*
 * Builds the things on a building site out of two shapes of the scene, boxes and bars. A box is
 * given by its lower corner and its size, a bar by its two ends and its thickness, in metres. The
 * crane, the people and the vehicles measure their parts from their own corner through turnedAt
 * and hand the same turn, in radians, to the box, so that place and shape turn together. The
 * skeleton, scaffold, fence and city stand along the axes.
 */
import { minus, type Point, plus, turnedAt } from './points'
import type { Color, Scene } from './Scene'

export const CONCRETE: Color = [0.66, 0.65, 0.62]
export const STEEL: Color = [0.44, 0.37, 0.33]
export const TIMBER: Color = [0.72, 0.52, 0.3]
export const YELLOW: Color = [0.95, 0.7, 0.1]
export const ORANGE: Color = [0.95, 0.4, 0.1]
export const RED: Color = [0.8, 0.14, 0.1]
export const WHITE: Color = [0.92, 0.92, 0.9]
export const BLUE: Color = [0.16, 0.36, 0.66]
export const DARK: Color = [0.16, 0.17, 0.19]
const NET: Color = [0.16, 0.46, 0.3]
const SKIN: Color = [0.78, 0.56, 0.42]

/** Metres from one floor to the next. */
export const STOREY = 3

/** The concrete skeleton of a house. Its lower floors are walled up, its top floor is being made. */
export function skeleton(scene: Scene, at: Point, bays: [number, number], floors: number, walled = 0): void {
  // A bay is 4 m along x and 5 m along y. Bays of [3, 2] give 12 by 10 m with 4 by 3 columns, as
  // both ends of a row get one.
  const [width, depth] = [bays[0] * 4, bays[1] * 5]
  // Runs once more than there are floors: 2 floors give slabs at 0, 3 and 6 m, and the last
  // carries starter bars instead of columns.
  for (let floor = 0; floor <= floors; floor++) {
    const level = plus(at, [0, 0, floor * STOREY])
    // The slab hangs below its level, so a column of STOREY - 0.22 = 2.78 m ends just under the
    // next slab.
    scene.box(plus(level, [-0.5, -0.5, -0.22]), [width + 1, depth + 1, 0.22], CONCRETE)
    for (let x = 0; x <= bays[0]; x++) {
      for (let y = 0; y <= bays[1]; y++) {
        const foot = plus(level, [x * 4 - 0.25, y * 5 - 0.25, 0])
        if (floor < floors) scene.box(foot, [0.5, 0.5, STOREY - 0.22], CONCRETE)
        else starterBars(scene, foot)
      }
    }
    // Floors are walled from the ground up. With walled equal to floors, the top slab still stays
    // open.
    if (floor >= walled) continue
    // The front at y = 0 gets a window in each bay. Between two columns 4 - 0.5 = 3.5 m are free,
    // filled by wall, glass and wall: 0.7 + 2.1 + 0.7.
    for (let x = 0; x < bays[0]; x++) {
      const start = plus(level, [x * 4 + 0.25, -0.1, 0])
      scene.box(start, [3.5, 0.2, 0.9], WHITE)
      scene.box(plus(start, [0, 0, 2.3]), [3.5, 0.2, 0.48], WHITE)
      scene
        .box(plus(start, [0, 0, 0.9]), [0.7, 0.2, 1.4], WHITE)
        .box(plus(start, [2.8, 0, 0.9]), [0.7, 0.2, 1.4], WHITE)
      scene.box(plus(start, [0.7, 0.08, 0.9]), [2.1, 0.05, 1.4], [0.3, 0.42, 0.52])
    }
    // The two sides are closed without windows, and the back stays open.
    scene.box(plus(level, [-0.1, 0, 0]), [0.2, depth, STOREY - 0.22], WHITE)
    scene.box(plus(level, [width - 0.1, 0, 0]), [0.2, depth, STOREY - 0.22], WHITE)
  }
}

/** The steel that sticks out where the next column will stand. */
function starterBars(scene: Scene, foot: Point): void {
  for (const x of [0, 0.4]) {
    for (const y of [0, 0.4]) scene.box(plus(foot, [x, y, 0]), [0.05, 0.05, 1.1], STEEL)
  }
}

/** Poles, planks and the green net that catches what falls; in front of a wall along x. */
export function scaffold(scene: Scene, at: Point, length: number, height: number, netTo = height): void {
  // Poles stand 2 m apart, so an even length puts the last pair right at the end.
  for (let x = 0; x <= length; x += 2) {
    for (const y of [0, 1]) scene.box(plus(at, [x, y, 0]), [0.07, 0.07, height + 1], STEEL)
    scene.bar(plus(at, [x, 0, 0]), plus(at, [x + 2, 0, Math.min(4, height)]), 0.05, STEEL)
  }
  // A height of 9 gives five decks, at 1.8, 3.6, 5.4, 7.2 and 9 m. The spare half metre also keeps
  // rounding in the sum from losing the last one.
  for (let z = 1.8; z <= height + 0.5; z += 1.8) {
    scene.box(plus(at, [0, 0.05, z]), [length, 0.95, 0.06], TIMBER)
    for (const rail of [0.5, 1]) scene.box(plus(at, [0, 0, z + rail]), [length, 0.05, 0.05], YELLOW)
  }
  // The net hangs 6 cm before the poles, on the viewer's side. A netTo of 0 leaves it off.
  for (let x = 0; x < length; x += 2) {
    for (let z = 0; z < netTo; z += 1.8)
      scene.box(plus(at, [x + 0.06, -0.06, z + 0.06]), [1.9, 0.02, 1.7], NET)
  }
}

/** Bars along the corners of a section, and one to and fro between each two of them. */
function lattice(scene: Scene, from: Point, to: Point, section: Point[]): void {
  // The corners of the section are offsets in the site's directions and are not turned here; a
  // caller with a turned beam has to turn them first.
  const along = minus(to, from)
  // The length is cut into whole steps of about 1.4 m: the crane's arm of 11 + 34 = 45 m gets 32.
  const steps = Math.round(Math.hypot(...along) / 1.4)
  section.forEach((corner, i) => {
    const next = section[(i + 1) % section.length]
    scene.bar(plus(from, corner), plus(to, corner), 0.16, YELLOW)
    for (let step = 0; step < steps; step++) {
      // Swapping the ends at each step makes a zigzag, in which a bar starts at the corner where
      // the last one ended.
      const [here, there] = step % 2 ? [corner, next] : [next, corner]
      const start = plus(plus(from, along, step / steps), here)
      scene.bar(start, plus(plus(from, along, (step + 1) / steps), there), 0.09, YELLOW)
    }
  })
}

export function towerCrane(scene: Scene, at: Point, height: number, turn: number): void {
  const top = plus(at, [0, 0, height])
  const place = turnedAt(top, turn)
  // Metres along the arm from the top of the mast; negative ones lie on the side of the
  // counterweight.
  const reach = (metres: number, up = 0) => place(metres, 0, up)
  const corner = (x: number, y: number, z = 0): Point => [x, y, z]
  lattice(scene, at, top, [corner(0, 0), corner(1.6, 0), corner(1.6, 1.6), corner(0, 1.6)])
  // The direction across the arm, 1.3 m long, since lattice needs it in the site's axes. With a
  // turn of 0 it is [0, 1.3].
  const [x, y] = minus(place(0, 1.3, 0), top)
  lattice(scene, reach(-11), reach(34), [corner(0, 0), corner(x, y), corner(x / 2, y / 2, 1.3)])
  scene.bar(top, reach(0, 6), 0.5, YELLOW)
  scene.bar(reach(0, 6), reach(26, 1.2), 0.08, DARK).bar(reach(0, 6), reach(-10, 0.5), 0.08, DARK)
  scene.bar(reach(-11, -1), reach(-8, -1), 2, CONCRETE)
  scene.box(reach(1.6, -2.2), [1.5, 1.5, 2], WHITE, turn)
  // On a crane of 40 m the rope is 18 m long, and the load's upper side lies 10 cm below its end.
  scene.bar(reach(22), reach(22, -height * 0.45), 0.06, DARK)
  scene.box(reach(21, -height * 0.45 - 1), [2.4, 1, 0.9], STEEL, turn)
}

export function worker(
  scene: Scene,
  at: Point,
  turn: number,
  helmet: Color = YELLOW,
  vest: Color = ORANGE,
  skin: Color = SKIN,
): void {
  // The face is on the side of negative ahead, so with a turn of 0 the worker looks at the viewer.
  // The place given is the ground between the feet.
  const place = turnedAt(at, turn)
  const part = (aside: number, ahead: number, up: number, size: Point, color: Color) =>
    scene.box(place(aside, ahead, up), size, color, turn)
  for (const side of [-0.2, 0.03]) part(side, -0.1, 0, [0.17, 0.2, 0.85], [0.2, 0.24, 0.36])
  part(-0.23, -0.13, 0.85, [0.46, 0.27, 0.6], vest)
  // The stripe is 5 mm larger than the vest on its sides, else the vest would hide it.
  part(-0.235, -0.135, 1.05, [0.47, 0.28, 0.07], [0.9, 0.92, 0.7])
  for (const side of [-0.35, 0.23]) part(side, -0.08, 0.82, [0.12, 0.16, 0.62], vest)
  part(-0.1, -0.11, 1.47, [0.2, 0.22, 0.2], skin)
  for (const side of [-0.06, 0.03]) part(side, -0.115, 1.57, [0.03, 0.02, 0.03], DARK)
  part(-0.04, -0.115, 1.51, [0.08, 0.02, 0.012], [0.5, 0.24, 0.2])
  part(-0.15, -0.16, 1.64, [0.3, 0.32, 0.06], helmet)
  part(-0.12, -0.13, 1.7, [0.24, 0.26, 0.11], helmet)
}

export function excavator(scene: Scene, at: Point, turn: number): void {
  const place = turnedAt(at, turn)
  for (const side of [0, 2.2]) scene.box(place(0, side, 0), [4, 0.6, 0.9], DARK, turn)
  scene.box(place(-0.3, 0.2, 1), [3.8, 2.4, 1.1], YELLOW, turn)
  scene.box(place(1.9, 0.3, 2.1), [1.4, 1.1, 1.2], [0.3, 0.4, 0.46], turn)
  scene.box(place(1.85, 0.25, 3.3), [1.5, 1.2, 0.12], YELLOW, turn)
  // The arm goes up to 4.4 m and down again, ahead of the body along its own x, and ends in the
  // bucket.
  scene.bar(place(3, 1.8, 1.7), place(5.4, 1.8, 4.4), 0.5, YELLOW)
  scene.bar(place(5.3, 1.8, 4.5), place(7.4, 1.8, 2.2), 0.38, YELLOW)
  scene.box(place(6.6, 1.2, 1.1), [1.1, 1.2, 1.1], DARK, turn)
}

export function lorry(scene: Scene, at: Point, turn: number, cab: Color): void {
  const place = turnedAt(at, turn)
  for (const ahead of [0.6, 1.9, 6.4])
    for (const side of [-0.05, 2.1]) scene.box(place(ahead, side, 0), [1, 0.4, 1], DARK, turn)
  scene.box(place(0, 0.1, 0.8), [8, 2.2, 0.3], DARK, turn)
  scene.box(place(0, 0, 1.1), [5.6, 2.4, 0.25], STEEL, turn)
  for (const side of [0, 2.3]) scene.box(place(0, side, 1.3), [5.6, 0.08, 0.7], cab, turn)
  scene.box(place(6, 0, 0.9), [2, 2.4, 2], cab, turn)
  // The extra 3 cm let the windscreen stand out from the front of the cab, which ends at 8 m.
  scene.box(place(7, 0.1, 1.9), [1.03, 2.2, 0.8], [0.25, 0.33, 0.4], turn)
}

/** A board fence with a red foot, as it closes the site off. */
export function fence(scene: Scene, from: Point, length: number): void {
  // Whole panels are set, so a length of 10 gives four of them, ending at 11.95 m.
  for (let x = 0; x < length; x += 3) {
    scene
      .box(plus(from, [x, 0, 0.4]), [2.95, 0.05, 2], BLUE)
      .box(plus(from, [x, -0.02, 0]), [2.95, 0.1, 0.4], WHITE)
  }
}

/** Finished houses far behind the site. */
export function city(scene: Scene): void {
  // Remainders stand in for chance, so the skyline is the same in each picture. House 1 is 22 + 37
  // = 59 m high and stands at y = 150 + 53 = 203.
  for (let i = 0; i < 26; i++) {
    const height = 22 + ((i * 37) % 41)
    const shade = 0.62 + ((i * 13) % 7) * 0.03
    const corner: Point = [-190 + i * 15, 150 + ((i * 53) % 70), 0]
    scene.box(corner, [11, 12, height], [shade, shade, shade + 0.02])
    for (let z = 4; z < height - 2; z += 3.2) {
      for (const x of [0.8, 6]) scene.box(plus(corner, [x, -0.1, z]), [4.2, 0.1, 1.6], [0.36, 0.42, 0.48])
    }
  }
}
