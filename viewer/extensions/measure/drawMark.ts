/*
 * Turns each kind of mark into tubes, dashes and triangles, and hands them to the `Marks` it is
 * given. The caller's opacity reaches lines only; filled surfaces keep their own fixed one. Points
 * are worked out on copies, so a mark's own vectors stay unchanged.
 */
import { Vector3 } from '../../foundation/three'
import type { Marks } from './MarkKit'
import type { Mark } from './marks'

/** Radii of lines and lengths of dashes, in CSS pixels. */
const DISTANCE_LINE = 2.5
const ANGLE_LINE = 1.25
const DASH = 20

const ORANGE = 0xff9900
const SECTOR = { color: 0x999999, opacity: 0.5 }
const PLANE = { color: 0x66ccff, opacity: 0.2 }
const DASHES = 0x0033ff

/** Degrees of an arc for which one straight piece stands. */
const ARC_STEP = 4
/** The arc's radius in that of the angle. */
const ARC = 0.9

/** Whatever explains a measurement, apart from figures. */
export function drawMark(marks: Marks, mark: Mark, opacity: number): void {
  switch (mark.kind) {
    case 'dimension':
      marks.addTube(mark.from, mark.to, { color: ORANGE, opacity }, DISTANCE_LINE)
      break
    case 'dashed':
      marks.addDashes(mark.from, mark.to, { color: DASHES, opacity }, DASH)
      break
    case 'square':
      marks.addSurface(squareOf(mark), PLANE)
      break
    case 'sector':
      drawSector(marks, mark, opacity)
  }
}

function squareOf({ centre, normal, side }: Extract<Mark, { kind: 'square' }>): Vector3[] {
  const across = new Vector3(0, 0, 1).cross(normal)
  // On a level face the normal runs along z and the cross product vanishes, so the x axis steps
  // in.
  if (across.lengthSq() < 1e-6) across.set(1, 0, 0)
  // Corners lie one `across` and one `along` from the centre, so half the side gives the full
  // side. `along` gets the same length only if `normal` has length 1.
  across.setLength(side / 2)
  const along = normal.clone().cross(across)
  const corner = (x: number, y: number) => centre.clone().addScaledVector(across, x).addScaledVector(along, y)
  const [a, b, c, d] = [corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, 1)]
  return [a, b, c, a, c, d]
}

type Sector = Extract<Mark, { kind: 'sector' }>

function drawSector(marks: Marks, sector: Sector, opacity: number): void {
  const { apex, angle } = sector
  // 90 degrees give 23 steps of about 3.9 each; at least one step keeps `step / steps` from
  // dividing 0 by 0.
  const steps = Math.max(Math.ceil(angle / ARC_STEP), 1)
  const points = Array.from({ length: steps + 1 }, (_, step) => pointOfSector(sector, step / steps))
  const outline = { color: ORANGE, opacity }
  marks.addSurface(
    points.slice(1).flatMap((point, step) => [apex, points[step], point]),
    SECTOR,
  )
  for (let step = 0; step < steps; step++) {
    const [from, to] = [points[step], points[step + 1]].map((point) => apex.clone().lerp(point, ARC))
    marks.addTube(from, to, outline, ANGLE_LINE)
  }
  marks.addTube(apex, points[0], outline, ANGLE_LINE)
  marks.addTube(apex, points[steps], outline, ANGLE_LINE)
}

/** On the full radius; 0 is where the angle begins, 1 where it ends. */
export function pointOfSector({ apex, start, normal, angle }: Sector, share: number): Vector3 {
  const turn = (share * angle * Math.PI) / 180
  return start.clone().sub(apex).applyAxisAngle(normal, turn).add(apex)
}
