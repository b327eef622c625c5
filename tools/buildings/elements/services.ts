/*
 * Builds building services as lists of pieces: ducts, pipes and trays, outlets, lamps and
 * equipment that stands on a surface. The functions are independent and keep no state, but their
 * origins differ. Runs start at x = 0 and extend by their length, so the next one can follow at
 * its end, whereas lamps, air units and solar panels are centred on x = 0. Air units and panels
 * rise from z = 0.
 */
import { block, type Piece } from '../Building'
import type { MaterialName } from '../materials'
import { outline, path, Solid } from '../Solid'

/** What hangs below the slabs. Ducts, pipes and trays run along x from the origin, around their axis. */

export function duct(length: number, width: number, height: number): Piece[] {
  const [w, h] = [width / 2, height / 2]
  const sheet = new Solid().box([0, -w, -h], [length, w, h])
  // A collar at each end, 4 cm long and 2.5 cm proud of the sheet; where two ducts meet, theirs
  // form a joint.
  for (const x of [0, length - 0.04]) sheet.box([x, -w - 0.025, -h - 0.025], [x + 0.04, w + 0.025, h + 0.025])
  return [{ material: 'galvanised', solid: sheet }]
}

export function pipe(length: number, radius: number, material: MaterialName): Piece[] {
  return [{ material, solid: new Solid().rod(path(0, 0, 0, length, 0, 0), radius, 8) }]
}

export function cableTray(length: number): Piece[] {
  // biome-ignore format: x and y of a corner stand together
  const section = outline(
    -0.15, 0.06,  -0.15, 0,
    0.15, 0,  0.15, 0.06,
    0.14, 0.06,  0.14, 0.01,
    -0.14, 0.01,  -0.14, 0.06,
  )
  const cables = new Solid()
  // With a radius of 0.018 around z = 0.03 the cables stay 2 mm above the tray's bottom at 0.01.
  for (const y of [-0.1, -0.05, 0.02, 0.07]) cables.rod(path(0, y, 0.03, length, y, 0.03), 0.018, 6)
  return [
    { material: 'galvanised', solid: new Solid().extrude('yz', section, [0, length]) },
    { material: 'plastic', solid: cables },
  ]
}

/** A square outlet that looks down, on a neck from the duct above. */
export function diffuser(neck = 0.3): Piece[] {
  // Four sides make the revolved profile square. The outlet's underside is at z = 0, and the neck
  // starts at the top of the plate.
  const plate = new Solid().revolve(outline(0, 0, 0.3, 0, 0.14, 0.1, 0, 0.1), { sides: 4 })
  return [
    { material: 'aluminium', solid: plate },
    { material: 'galvanised', solid: new Solid().cylinder([0, 0, 0.1], 0.12, neck, 10) },
  ]
}

export function sprinkler(): Piece[] {
  const head = new Solid().rod(path(0, 0, 0, 0, 0, -0.12), 0.012, 6).cylinder([0, 0, -0.15], 0.035, 0.006, 8)
  return [{ material: 'copper', solid: head }]
}

/** Hangs from two wires. */
export function linearLamp(length: number, drop = 0.6): Piece[] {
  const wires = new Solid()
  // The wires start inside the housing, which ends at 0.07, and go up to the drop, measured from
  // the lamp's underside.
  for (const x of [-length / 3, length / 3]) wires.rod(path(x, 0, 0.06, x, 0, drop), 0.004, 4)
  return [
    block('aluminium', [-length / 2, -0.06, 0.01], [length / 2, 0.06, 0.07]),
    block('light', [0.01 - length / 2, -0.05, 0], [length / 2 - 0.01, 0.05, 0.01]),
    { material: 'darkMetal', solid: wires },
  ]
}

export function airUnit(length = 4.4): Piece[] {
  const grilles = new Solid()
  // Slats of 6 cm alternate with gaps of 6 cm, at the -x end only.
  for (let z = 0.5; z < 1.7; z += 0.12)
    grilles.box([-length / 2 - 0.03, -0.8, z], [-length / 2, 0.8, z + 0.06])
  const fans = new Solid()
  // The fans sit on top of the housing. Their centres are half the length apart, so below a length
  // of 2.2 they would overlap.
  for (const x of [-length / 4, length / 4]) fans.cylinder([x, 0, 2.05], 0.55, 0.2, 24)
  return [
    block('galvanised', [-length / 2, -1, 0.25], [length / 2, 1, 2.05]),
    block('darkMetal', [0.1 - length / 2, -0.9, 0], [length / 2 - 0.1, 0.9, 0.25]),
    { material: 'darkMetal', solid: grilles.add(fans) },
  ]
}

/** Leans back to the sun, which stands towards -y. */
export function solarPanel(): Piece[] {
  // A quaternion holds half the angle: 0.12 means a turn of 0.24 radians about x, nearly 14
  // degrees, which lowers the edge towards -y.
  const lean = { turn: [Math.sin(0.12), 0, 0, Math.cos(0.12)] as const }
  const legs = new Solid()
  // The legs are not turned with the panel; they stand upright and differ in height instead, 0.2
  // in front and 0.4 behind.
  for (const x of [-0.75, 0.75])
    legs.box([x, -0.45, 0], [x + 0.04, -0.41, 0.2]).box([x, 0.42, 0], [x + 0.04, 0.46, 0.4])
  return [
    { ...block('aluminium', [-0.86, -0.5, 0.29], [0.86, 0.5, 0.32]), place: lean },
    { ...block('screen', [-0.84, -0.48, 0.32], [0.84, 0.48, 0.325]), place: lean },
    { material: 'aluminium', solid: legs },
  ]
}
