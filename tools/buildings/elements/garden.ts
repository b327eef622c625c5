/*
 * Builds plants, garden furniture and a car as lists of pieces. Trunk and crowns are made once,
 * when the module loads, and shared by every tree through a scaled placement; the other functions
 * make new solids on each call. Variation comes from random numbers drawn by index, with a seed
 * where one is given, rather than from any running state. The hedge starts at the origin and runs
 * along x, while the others stand around it.
 */
import type { Piece } from '../Building'
import type { MaterialName } from '../materials'
import { outline, path, Solid } from '../Solid'
import { random } from '../textures'

/**
 * Drawn for a tree of height 1, like the crowns, and reaches up to 0.6, into the foliage.
 */
const TRUNK = new Solid().revolve(outline(0.035, 0, 0.022, 0.1, 0.014, 0.6), { sides: 8, smooth: true })
/** A few crowns serve all trees: each tree is one of them in its own size. */
const CROWNS = [1, 2, 3, 4].map(drawCrown)

export function tree(height: number, crown: number, leaves: MaterialName = 'leaves'): Piece[] {
  // The scale equals the height because the shared models are about one unit tall. Nothing may be
  // added to those solids here, or every tree would change. The crown number wraps around, so 5
  // picks the same crown as 1.
  const place = { scale: height }
  return [
    { material: 'bark', solid: TRUNK, place },
    { material: leaves, solid: CROWNS[crown % CROWNS.length], place },
  ]
}

/** Clumps of leaves all over an egg, turned from one to the next by the golden angle. */
function drawCrown(seed: number): Solid {
  const crown = new Solid()
  const clumps = 40
  for (let i = 0; i < clumps; i++) {
    // Runs in even steps from 0.975 down to -0.975, which spreads the clumps evenly over a sphere;
    // the square root below gives the matching distance from the axis.
    const up = 1 - (2 * (i + 0.5)) / clumps
    const angle = 2.4 * i + seed
    const reach = 0.19 + 0.05 * random(i, seed)
    const out = reach * Math.sqrt(1 - up * up)
    // The factor 1.25 stretches the sphere upwards into the egg.
    const centre = [out * Math.cos(angle), out * Math.sin(angle), 0.64 + 1.25 * reach * up] as const
    crown.ball(centre, 0.08 + 0.04 * random(i + 40, seed), 8)
  }
  // The large ball in the middle fills what would show between the clumps.
  return crown.ball([0, 0, 0.64], 0.21, 10).shadeAround([0, 0, 0.6], 0.65)
}

export function hedge(length: number, height = 1.1): Piece[] {
  const bush = new Solid()
  // Rounding up keeps the spacing at 0.45 or less, below the 0.54 diameter of the balls, so they
  // overlap. A length of 2 gives 5 balls, 0.4 apart.
  const balls = Math.ceil(length / 0.45)
  bush.softBox([0, -0.28, 0], [length, 0.28, height], 0.1)
  for (let i = 0; i < balls; i++) {
    const x = ((i + 0.5) * length) / balls
    // The balls rise 13 to 21 cm above the given height.
    bush.ball([x, 0.1 * random(i, 1) - 0.05, height - 0.14 + 0.08 * random(i, 2)], 0.27, 8)
  }
  return [{ material: 'darkLeaves', solid: bush }]
}

export function pottedPlant(height: number, seed: number): Piece[] {
  const pot = height * 0.28
  const leaves = new Solid()
  for (let i = 0; i < 14; i++) {
    const angle = 2.4 * i
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
    const reach = height * (0.14 + 0.2 * random(i, seed))
    const top = height * (0.62 + 0.38 * random(i + 20, seed))
    const width = height * 0.045
    // A point on the leaf: s is the share of the reach outwards, side the offset across it in
    // units of width, z the height. The tip uses 1.1, a little beyond the reach.
    const blade = (s: number, z: number, side: number): [number, number, number] => [
      s * reach * cos - side * width * sin,
      s * reach * sin + side * width * cos,
      z,
    ]
    // Seen from both sides, so each leaf has two.
    for (const up of [-1, 1]) {
      leaves
        .face(
          [
            blade(0.05, pot, -0.2),
            blade(0.05, pot, 0.2),
            blade(0.6, top * 0.85, 1),
            blade(0.6, top * 0.85, -1),
          ],
          [-up * cos, -up * sin, 0.5 * up],
        )
        .face(
          [blade(0.6, top * 0.85, -1), blade(0.6, top * 0.85, 1), blade(1.1, top, 0)],
          [-up * cos, -up * sin, up],
        )
    }
  }
  // The last point lies below the rim, so the top sinks towards the middle.
  const profile = [
    [0, 0],
    [pot * 0.36, 0],
    [pot * 0.5, pot],
    [pot * 0.44, pot],
    [0, pot * 0.95],
  ] as const
  return [
    { material: 'ceramic', solid: new Solid().revolve(profile, { sides: 18 }) },
    { material: 'darkLeaves', solid: leaves },
  ]
}

export function parasol(): Piece[] {
  // Two cones, one for each side of the cloth. The second profile runs from the axis outwards,
  // which turns its surface down.
  const cloth = new Solid()
    .revolve(outline(1.5, 2.15, 0, 2.65), { sides: 8 })
    .revolve(outline(0, 2.62, 1.49, 2.13), { sides: 8 })
  return [
    {
      material: 'aluminium',
      solid: new Solid().cylinder([0, 0, 0], 0.28, 0.06, 20).cylinder([0, 0, 0.06], 0.022, 2.6, 10),
    },
    { material: 'linen', solid: cloth },
  ]
}

export function bench(length = 1.6): Piece[] {
  const boards = new Solid()
  for (let i = 0; i < 4; i++)
    boards.box([-length / 2, -0.22 + 0.11 * i, 0.42], [length / 2, -0.13 + 0.11 * i, 0.45])
  for (let i = 0; i < 3; i++)
    boards.box([-length / 2, 0.24, 0.52 + 0.11 * i], [length / 2, 0.265, 0.61 + 0.11 * i])
  const frame = new Solid()
  // The rear posts go up to 0.84 to hold the back; a beam at 0.38 to 0.42 carries the seat boards.
  for (const x of [-length / 2 + 0.2, length / 2 - 0.2]) {
    frame.box([x - 0.02, -0.2, 0], [x + 0.02, -0.16, 0.42]).box([x - 0.02, 0.2, 0], [x + 0.02, 0.24, 0.84])
    frame.box([x - 0.02, -0.2, 0.38], [x + 0.02, 0.24, 0.42])
  }
  return [
    { material: 'oak', solid: boards },
    { material: 'darkMetal', solid: frame },
  ]
}

/** A small estate car, its bonnet towards -y. */
export function car(paint: MaterialName): Piece[] {
  const body = new Solid().softBox([-0.88, -2.1, 0.3], [0.88, 2.1, 0.88], 0.12)
  const cabin = new Solid().softBox([-0.78, -0.95, 0.8], [0.78, 2, 1.42], 0.1).bend(([x, y, z]) => {
    // Zero up to z = 0.88 and one at 1.42, so only the upper part tapers. There the front moves
    // from y = -0.95 to -0.33 and the rear from 2 to 1.78, which fits the roof panel.
    const lean = Math.max(0, (z - 0.88) / 0.54)
    return [x * (1 - 0.14 * lean), y + (y < 0 ? 0.62 : -0.22) * lean, z]
  })
  const roof = new Solid().softBox([-0.66, -0.32, 1.4], [0.66, 1.74, 1.45], 0.02)
  const wheels = new Solid()
  const rims = new Solid()
  for (const x of [-0.8, 0.8]) {
    for (const y of [-1.32, 1.32]) {
      // Points away from the car on either side, so each rim stands 1 cm out of its tyre.
      const out = Math.sign(x)
      wheels.rod(path(x - 0.1 * out, y, 0.32, x + 0.1 * out, y, 0.32), 0.32, 20)
      rims.rod(path(x, y, 0.32, x + 0.11 * out, y, 0.32), 0.2, 16)
    }
  }
  const lights = new Solid()
  for (const x of [-0.62, 0.62]) lights.box([x - 0.16, -2.11, 0.62], [x + 0.16, -2.05, 0.74])
  return [
    { material: paint, solid: body.add(roof) },
    { material: 'screen', solid: cabin },
    { material: 'plastic', solid: wheels },
    { material: 'aluminium', solid: rims },
    { material: 'light', solid: lights },
  ]
}
