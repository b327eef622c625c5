/*
 * Returns kitchen and bath fittings and lamps as lists of pieces, each pairing a material name
 * with a solid in metres. The functions keep no state and never call each other; what ties them
 * together is a shared set of measures. Sink and hob begin at z = 0.92, exactly where the worktop
 * of the kitchen unit ends, and floor and wall units both reach back to y = 0.3. Those parts
 * therefore fit when they are placed at the same origin, and a changed height has to be carried
 * through all of them.
 */
import type { Piece } from '../Building'
import type { MaterialName } from '../materials'
import { outline, path, Solid } from '../Solid'

/** Kitchen, bath and lamps; like furniture with the back towards y. */

export function kitchenUnit(width: number): Piece[] {
  // Only the worktop uses this depth; the boxes below have their 0.3 written out, so both must
  // change together.
  const depth = 0.6
  // Each front stops 3 mm short of the unit's sides, which leaves a 6 mm joint between neighbours.
  const fronts = new Solid().box([0.003 - width / 2, -0.32, 0.1], [width / 2 - 0.003, -0.3, 0.86])
  // The width must exceed 0.12, or the handle's ends would swap. The plinth later joins this
  // solid, as both are dark metal.
  const handle = new Solid().box([0.06 - width / 2, -0.345, 0.8], [width / 2 - 0.06, -0.32, 0.812])
  return [
    { material: 'whiteWood', solid: new Solid().box([-width / 2, -0.3, 0.1], [width / 2, 0.3, 0.88]) },
    { material: 'greenPaint', solid: fronts },
    { material: 'darkMetal', solid: handle.box([-width / 2, -0.25, 0], [width / 2, 0.3, 0.1]) },
    {
      material: 'oak',
      solid: new Solid().box([-width / 2, -depth / 2 - 0.03, 0.88], [width / 2, depth / 2, 0.92]),
    },
  ]
}

export function wallUnit(width: number): Piece[] {
  return [
    { material: 'whiteWood', solid: new Solid().box([-width / 2, -0.05, 1.45], [width / 2, 0.3, 2.15]) },
    {
      material: 'greenPaint',
      solid: new Solid().box([0.003 - width / 2, -0.07, 1.45], [width / 2 - 0.003, -0.05, 2.15]),
    },
  ]
}

/** Lies in the worktop of a unit. */
export function sink(): Piece[] {
  // The worktop gets no hole: a dark sheet 2 mm above the steel rim stands for the hollow.
  const bowl = new Solid()
    .box([-0.3, -0.2, 0.92], [0.3, 0.2, 0.926])
    .rod(path(0, 0.16, 0.92, 0, 0.16, 1.2, 0, 0.02, 1.22, 0, 0, 1.17), 0.012)
  return [
    { material: 'steel', solid: bowl },
    { material: 'darkMetal', solid: new Solid().box([-0.26, -0.17, 0.926], [0.08, 0.12, 0.928]) },
  ]
}

export function hob(): Piece[] {
  const rings = new Solid()
  for (const [x, y, radius] of [
    [-0.15, -0.11, 0.09],
    [0.15, -0.11, 0.07],
    [-0.15, 0.12, 0.07],
    [0.15, 0.12, 0.09],
  ]) {
    // Starts where the plate ends, so that the rings lie on it and not in it.
    rings.cylinder([x, y, 0.928], radius, 0.002, 24)
  }
  return [
    { material: 'plastic', solid: new Solid().box([-0.29, -0.25, 0.92], [0.29, 0.25, 0.928]) },
    { material: 'darkMetal', solid: rings },
  ]
}

export function fridge(): Piece[] {
  // The doors leave 1 cm between them, from 0.72 to 0.73, and begin at the front of the body.
  const doors = new Solid()
    .softBox([-0.3, -0.36, 0.08], [0.3, -0.3, 0.72], 0.01)
    .softBox([-0.3, -0.36, 0.73], [0.3, -0.3, 1.95], 0.01)
  const handles = new Solid()
    .rod(path(-0.25, -0.39, 0.5, -0.25, -0.39, 0.68), 0.01)
    .rod(path(-0.25, -0.39, 0.8, -0.25, -0.39, 1.3), 0.01)
  return [
    { material: 'aluminium', solid: new Solid().box([-0.3, -0.3, 0.02], [0.3, 0.32, 1.95]) },
    { material: 'steel', solid: doors },
    { material: 'darkMetal', solid: handles },
  ]
}

export function toilet(): Piece[] {
  // The profile gives radius and height in pairs and starts and ends on the axis, so the bowl is
  // closed.
  const bowl = new Solid()
    .revolve(outline(0, 0, 0.11, 0, 0.1, 0.15, 0.18, 0.36, 0.19, 0.4, 0, 0.4), {
      at: [0, -0.1, 0],
      sides: 20,
    })
    .softBox([-0.18, 0.12, 0.36], [0.18, 0.3, 0.8], 0.03)
    .box([-0.1, -0.1, 0], [0.1, 0.25, 0.36])
  const seat = new Solid().cylinder([0, -0.1, 0.4], 0.2, 0.025, 20)
  return [
    { material: 'ceramic', solid: bowl },
    { material: 'whiteWood', solid: seat },
  ]
}

export function basin(): Piece[] {
  // The profile climbs the outside to the rim at 0.88, then descends inside to 0.77. The column
  // ends at 0.74, within the thickness of the bottom.
  const bowl = new Solid()
    .revolve(outline(0, 0.72, 0.14, 0.74, 0.24, 0.88, 0.22, 0.88, 0.13, 0.78, 0, 0.77), { sides: 20 })
    .box([-0.25, 0.1, 0.8], [0.25, 0.28, 0.88])
    .cylinder([0, 0.05, 0], 0.07, 0.74, 12)
  const tap = new Solid().rod(path(0, 0.2, 0.88, 0, 0.2, 1, 0, 0.08, 1.01), 0.012)
  return [
    { material: 'ceramic', solid: bowl },
    { material: 'steel', solid: tap },
  ]
}

export function mirror(width: number, height: number): Piece[] {
  return [
    {
      material: 'aluminium',
      solid: new Solid().box([-width / 2, 0.27, 1.15], [width / 2, 0.29, 1.15 + height]),
    },
  ]
}

export function bath(): Piece[] {
  const outer = [
    [-0.85, -0.38],
    [0.85, -0.38],
    [0.85, 0.38],
    [-0.85, 0.38],
  ] as const
  const inner = [
    [-0.76, -0.29],
    [0.76, -0.29],
    [0.76, 0.29],
    [-0.76, 0.29],
  ] as const
  // The extruded ring has no bottom. The box closes it and overlaps it by 2 cm, which leaves no
  // gap.
  const tub = new Solid()
    .extrude('xy', outer, [0.12, 0.58], [inner])
    .box([-0.85, -0.38, 0], [0.85, 0.38, 0.14])
  return [
    { material: 'ceramic', solid: tub },
    {
      material: 'steel',
      solid: new Solid().rod(path(0.6, 0.34, 0.58, 0.6, 0.34, 0.72, 0.6, 0.2, 0.72), 0.014),
    },
  ]
}

/** Hangs from the given height. */
export function pendant(ceiling: number, drop: number, shade: MaterialName = 'ochreFabric'): Piece[] {
  // Lower edge of the shade. With a ceiling at 2.5 and a drop of 0.8 it is 1.7, and the cord runs
  // from 1.88 up to 2.5. The drop must exceed 0.18, or no cord remains.
  const z = ceiling - drop
  return [
    { material: 'darkMetal', solid: new Solid().cylinder([0, 0, z + 0.18], 0.004, drop - 0.18, 6) },
    {
      material: shade,
      solid: new Solid().revolve(outline(0.22, 0, 0.1, 0.17, 0.02, 0.2, 0, 0.2), {
        at: [0, 0, z],
        sides: 24,
        smooth: true,
      }),
    },
    { material: 'light', solid: new Solid().ball([0, 0, z + 0.06], 0.06) },
  ]
}

export function floorLamp(): Piece[] {
  // Open below, so the ball of light shows from underneath; the pole ends at 1.42, inside that
  // ball.
  const shade = new Solid().revolve(outline(0.2, 1.35, 0.14, 1.65, 0, 1.65), { sides: 24 })
  return [
    {
      material: 'darkMetal',
      solid: new Solid().cylinder([0, 0, 0], 0.14, 0.02, 20).cylinder([0, 0, 0.02], 0.01, 1.4, 8),
    },
    { material: 'linen', solid: shade },
    { material: 'light', solid: new Solid().ball([0, 0, 1.45], 0.06) },
  ]
}
