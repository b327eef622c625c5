import { MATERIALS } from '../../buildings/materials'
import { type Flat, Solid } from '../../buildings/Solid'
import type { Point } from '../../modelFiles/transforms'
import type { Piece } from '../Workpiece'
import { SIDES } from './outlines'

const CARBIDE = { color: [0.42, 0.43, 0.46], specular: [0.7, 0.7, 0.72], glossiness: 60 } as const
const COATING = { color: [0.78, 0.6, 0.26], specular: [0.7, 0.6, 0.4], glossiness: 50 } as const
const CORNERS_OF_FLUTE = 14
const INSERTS = 5

/** Radians that the flutes turn about the tool for each radius that they rise. */
const TWIST = 0.6

interface Fluted {
  radius: number
  flutes: number
  /** Of the part that cuts. */
  height: number
  /** How deep the flutes go, as a share of the radius. */
  depth: number
  /** Height of the cone that it ends in. */
  tip?: number
}

/** All cutters stand with their lowest point on the origin. */
export function endMill(radius: number): Piece[] {
  return [
    {
      material: CARBIDE,
      solid: fluted({ radius, flutes: 4, height: 26, depth: 0.38 }).cylinder([0, 0, 26], radius, 14, SIDES),
    },
    { material: MATERIALS.darkMetal, solid: holder(radius, 40) },
  ]
}

export function drill(radius: number): Piece[] {
  const tip = 0.6 * radius
  const shape = { radius, flutes: 2, height: 48, depth: 0.55, tip }
  return [
    { material: CARBIDE, solid: fluted(shape).cylinder([0, 0, 48], radius, 12, SIDES) },
    { material: MATERIALS.darkMetal, solid: holder(radius, 60) },
  ]
}

/** A disc with a ring of small cutting plates that can be replaced. */
export function faceMill(radius: number): Piece[] {
  const body = new Solid().revolve(
    [
      [0, 3],
      [radius - 5, 3],
      [radius - 2.5, 12],
      [radius - 4, 20],
      [13, 22],
      [13, 30],
      [0, 30],
    ],
    { sides: SIDES },
  )
  const inserts = new Solid()
  const insert = new Solid().softBox([radius - 9, -2, 0], [radius, 2, 9], 0.8)
  for (let i = 0; i < INSERTS; i++) inserts.add(insert, [0, 0, 0], (2 * Math.PI * i) / INSERTS)
  return [
    { material: MATERIALS.galvanised, solid: body },
    { material: COATING, solid: inserts },
    { material: MATERIALS.darkMetal, solid: holder(10, 30) },
  ]
}

/** Chuck, flange and the cone that goes into the spindle. */
function holder(shank: number, height: number): Solid {
  const profile: Flat[] = [
    [shank, 0],
    [12, 0],
    [14, 3],
    [14, 14],
    [11.5, 16],
    [11.5, 30],
    [23, 33],
    [23, 37],
    [20.5, 39],
    [20.5, 42],
    [23, 44],
    [23, 48],
    [16, 48],
    [9, 84],
    [0, 84],
  ]
  return new Solid().revolve(profile, { at: [0, 0, height], sides: SIDES })
}

function fluted({ radius, flutes, height, depth, tip = 0 }: Fluted): Solid {
  const solid = new Solid()
  const corners = flutes * CORNERS_OF_FLUTE
  const steps = Math.ceil(height / radius) * 4
  const point = (corner: number, step: number): Point => {
    const z = tip + ((height - tip) * step) / steps
    const angle = (2 * Math.PI * corner) / corners + (TWIST * z) / radius
    const r = radius * (1 - depth * hollow((corner % CORNERS_OF_FLUTE) / CORNERS_OF_FLUTE))
    return [r * Math.cos(angle), r * Math.sin(angle), z]
  }
  for (let corner = 0; corner < corners; corner++) {
    for (let step = 0; step < steps; step++) {
      const quad = [
        point(corner, step),
        point(corner + 1, step),
        point(corner + 1, step + 1),
        point(corner, step + 1),
      ]
      solid.face(quad, normalOf(quad))
    }
    const end = [point(corner, 0), point(corner + 1, 0), [0, 0, 0] as const]
    solid.face(end, tip > 0 ? [end[0][0], end[0][1], -radius] : [0, 0, -1])
  }
  return solid
}

/** From 0 on the cutting edge to 1 in the middle of the flute, over one flute's share of the way round. */
function hollow(share: number): number {
  const EDGE = 0.3
  const DEEPEST = 0.45
  if (share <= EDGE) return 0
  const way = share < DEEPEST ? (share - EDGE) / (DEEPEST - EDGE) : (1 - share) / (1 - DEEPEST)
  return Math.sin((way * Math.PI) / 2)
}

/** Of a quad whose corners run counter-clockwise when seen from outside. */
function normalOf([a, b, c, d]: readonly Point[]): Point {
  const [ux, uy, uz] = [0, 1, 2].map((axis) => c[axis] - a[axis])
  const [vx, vy, vz] = [0, 1, 2].map((axis) => d[axis] - b[axis])
  return [uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx]
}
