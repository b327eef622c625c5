/*
 * Renders a scene into a PNG without a graphics library. The faces are first projected into a
 * buffer that keeps the nearest face for each sample, then into a second one seen from the sun,
 * which serves as the shadow map. After both are complete, each pixel is coloured from its samples
 * with sun, sky light, haze and the colour of the ground or sky where no face was hit. Both
 * buffers rely on one fact: over a flat face the compared value changes linearly along rows and
 * columns, so it can be computed without intersecting rays.
 */
import { cross, dot, minus, type Point, plus, unit } from './points'
import type { Color, Face, Scene } from './Scene'
import { writePng } from './writePng'

export interface Shot {
  /**
   * Must not lie straight above or below the point looked at, as the sideways direction comes from
   * a cross product with the vertical.
   */
  eye: Point
  lookAt: Point
  /** Height of what the picture shows at a distance of one metre. */
  opening?: number
  /**
   * Points towards the sun and may have any length.
   */
  sun?: Point
  ground?: Color
  zenith?: Color
  horizon?: Color
  /** How much light comes from everywhere; 1 in the open. */
  skylight?: number
}

const UP: Point = [0, 0, 1]
/** Samples along each side of a pixel. */
const FINE = 2
/**
 * Faces are cut at this depth in metres, because projection divides by the depth.
 */
const NEAR = 0.1
const SHADOW_MAP = 1500
/** Metres over which haze hides two thirds of everything. */
const HAZE = 420

/** For each sample the nearest face and how near it is: the larger, the nearer. */
class Hits {
  /**
   * For the camera this is one divided by depth, for the sun the height towards it. In both,
   * larger wins.
   */
  readonly near: Float32Array
  readonly face: Int32Array

  constructor(
    readonly width: number,
    readonly height: number,
    farthest: number,
  ) {
    this.near = new Float32Array(width * height).fill(farthest)
    // -1 stands for no face; used as an index it gives undefined, which the shading tests for.
    this.face = new Int32Array(width * height).fill(-1)
  }

  /** Fills a convex outline, on which nearness is `base + x * perX + y * perY`. */
  fill(outline: [x: number, y: number][], [base, perX, perY]: Point, face: number): void {
    const ys = outline.map(([, y]) => y)
    // An empty outline gives infinite limits here, so the loop below does not run.
    const last = Math.min(this.height - 1, Math.ceil(Math.max(...ys)))
    for (let y = Math.max(0, Math.floor(Math.min(...ys))); y <= last; y++) {
      let left = Number.POSITIVE_INFINITY
      let right = Number.NEGATIVE_INFINITY
      for (let i = 0, from = outline[outline.length - 1]; i < outline.length; from = outline[i++]) {
        const to = outline[i]
        // Skips edges that do not cross the line through the middle of the row. This also rules
        // out level edges, for which the division below would be by zero.
        if (from[1] > y + 0.5 === to[1] > y + 0.5) continue
        const x = from[0] + ((y + 0.5 - from[1]) / (to[1] - from[1])) * (to[0] - from[0])
        if (x < left) left = x
        if (x > right) right = x
      }
      // Takes the samples whose middle lies from left up to but not including right, so faces
      // sharing an edge do not both claim a sample. From 2.3 to 5.5 that is 2, 3 and 4.
      const end = Math.min(this.width, Math.ceil(right - 0.5))
      for (let x = Math.max(0, Math.ceil(left - 0.5)); x < end; x++) {
        const near = base + (x + 0.5) * perX + (y + 0.5) * perY
        const at = y * this.width + x
        // On a tie the face added first stays.
        if (near <= this.near[at]) continue
        this.near[at] = near
        this.face[at] = face
      }
    }
  }
}

/** A picture in samples, and where it looks. */
interface View {
  eye: Point
  ahead: Point
  aside: Point
  above: Point
  columns: number
  rows: number
  /** Metres per sample at a distance of one metre. */
  step: number
}

export function photograph(scene: Scene, shot: Shot, width: number, height: number): Uint8Array {
  const { eye, lookAt, opening = 0.9, ground = [0.62, 0.55, 0.45], skylight = 1 } = shot
  const { zenith = [0.42, 0.62, 0.86], horizon = [0.84, 0.88, 0.9] } = shot
  const sun = unit(shot.sun ?? [-0.5, -0.55, 0.75])
  const ahead = unit(minus(lookAt, eye))
  const aside = unit(cross(ahead, UP))
  const above = cross(aside, ahead)
  const [columns, rows] = [width * FINE, height * FINE]
  // The opening is the height, so the width follows from the picture's shape: 0.9 at 720 by 540
  // shows 1.2 metres across at a distance of one metre.
  const step = opening / rows

  const seen = facesSeen(scene.faces, { eye, ahead, aside, above, columns, rows, step })

  // Close views need finer shadows.
  const shadowStep = (5 + 2.8 * Math.hypot(...minus(lookAt, eye))) / SHADOW_MAP
  // The map is centred on the point looked at. With the eye 10 metres away it spans 5 + 28 = 33
  // metres, 0.022 for each of its 1500 cells.
  const isLit = sunlight(scene.faces, sun, lookAt, shadowStep)
  const isOneFace = (one: number, other: number) => seen.face[one] === seen.face[other]
  const pixels = new Uint8Array(width * height * 3)
  const sum = new Float32Array(3)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      sum.fill(0)
      const first = y * FINE * columns + x * FINE
      const below = first + columns
      // Inside a single face one sample stands for all four; only pixels on an edge pay for four.
      // The sample numbers are written out for two samples a side.
      if (isOneFace(first, first + 1) && isOneFace(first, below) && isOneFace(first, below + 1))
        look(first, 1)
      else for (const sample of [first, first + 1, below, below + 1]) look(sample, 0.25)
      const at = (y * width + x) * 3
      // Capped because a Uint8Array wraps around: 256 would be stored as 0, turning bright spots
      // black.
      for (let i = 0; i < 3; i++) pixels[at + i] = Math.min(255, sum[i] * 255)
    }
  }
  return writePng(width, height, pixels)

  /** Adds what is seen at a point of the picture to the sum. Written without points: it runs a million times. */
  function look(sample: number, weight: number): void {
    // The ray has a length of exactly 1 along the viewing direction, so multiplying it by a depth
    // gives the point itself.
    const right = ((sample % columns) + 0.5 - columns / 2) * step
    const up = (rows / 2 - Math.floor(sample / columns) - 0.5) * step
    const rayX = ahead[0] + aside[0] * right + above[0] * up
    const rayY = ahead[1] + aside[1] * right + above[1] * up
    const rayZ = ahead[2] + aside[2] * right + above[2] * up
    const face = scene.faces[seen.face[sample]]
    // With no face, a ray that is level or rising shows the sky. The others fall steeply enough
    // for the division by rayZ below.
    if (!face && rayZ > -1e-4) {
      // The zenith colour is reached where the ray climbs at about 34 degrees, at a rise of 1 /
      // 1.8.
      const height = Math.min(1, (1.8 * rayZ) / Math.hypot(rayX, rayY, rayZ))
      for (let i = 0; i < 3; i++) sum[i] += weight * (horizon[i] + (zenith[i] - horizon[i]) * height)
      return
    }
    // Undoes the stored reciprocal, or finds where the ray meets the ground at height 0.
    const distance = face ? 1 / seen.near[sample] : -eye[2] / rayZ
    const normal = face ? face.normal : UP
    const [pointX, pointY, pointZ] = [
      eye[0] + rayX * distance,
      eye[1] + rayY * distance,
      eye[2] + rayZ * distance,
    ]
    const facing = dot(normal, sun)
    // The point is moved one shadow cell off its face before the lookup, so that the face does not
    // shade itself.
    const isBright =
      facing > 0 &&
      isLit(pointX + normal[0] * shadowStep, pointY + normal[1] * shadowStep, pointZ + normal[2] * shadowStep)
    // Uneven brightness between 0.96 and 1.04, fixed to the place in the scene and not to the
    // picture.
    const blotch =
      1 + 0.04 * Math.sin(1.9 * pointX + 2 * Math.sin(1.3 * pointY)) * Math.sin(2.3 * pointY + pointZ)
    // Sky light is 0.5 on a face looking up, 0.36 on a wall and 0.22 on an underside. Flat ground
    // under the default sun adds 0.85 * 0.71, about 1.1 in all.
    const tone = ((0.36 + 0.14 * normal[2]) * skylight + (isBright ? 0.85 * facing : 0)) * blotch
    const clear = Math.exp(-distance / HAZE)
    const color = face ? face.color : ground
    // Haze blends towards the horizon colour, so distant things fade into the sky behind them.
    for (let i = 0; i < 3; i++) {
      // What lies in shadow is lit by the blue sky alone.
      const tint = isBright ? 1 : 0.94 + 0.06 * i
      sum[i] += weight * (horizon[i] + (color[i] * tone * tint - horizon[i]) * clear)
    }
  }
}

function facesSeen(faces: Face[], { eye, ahead, aside, above, columns, rows, step }: View): Hits {
  const seen = new Hits(columns, rows, 0)
  const inView = (point: Point): Point => [dot(point, aside), dot(point, above), dot(point, ahead)]
  faces.forEach(({ corners, normal }, i) => {
    const distance = dot(normal, minus(corners[0], eye))
    // The normal points away from the eye or across the view, so the face shows its back and a
    // nearer one of the same body hides it.
    if (distance >= 0) return
    const outline = inFront(corners.map((corner) => inView(minus(corner, eye))))
    const [perX, perY] = [dot(normal, aside) * step, -dot(normal, above) * step]
    // On the face's plane, one divided by depth equals the normal times the ray, divided by the
    // distance. This is that product at the upper left corner of the picture; perY is negative
    // because rows count downwards.
    const base = dot(normal, ahead) - (perX * columns) / 2 - (perY * rows) / 2
    seen.fill(
      outline.map(([x, y, z]) => [columns / 2 + x / z / step, rows / 2 - y / z / step]),
      [base / distance, perX / distance, perY / distance],
      i,
    )
  })
  return seen
}

/** Tells whether the sun reaches a point, from a map of what it reaches first. */
function sunlight(
  faces: Face[],
  sun: Point,
  middle: Point,
  step: number,
): (x: number, y: number, z: number) => boolean {
  const aside = unit(cross(sun, UP))
  const above = cross(aside, sun)
  /** Metres from the middle, along an axis. */
  const place = (x: number, y: number, z: number, axis: Point) =>
    (x - middle[0]) * axis[0] + (y - middle[1]) * axis[1] + (z - middle[2]) * axis[2]
  const column = (x: number, y: number, z: number) => SHADOW_MAP / 2 + place(x, y, z, aside) / step
  const row = (x: number, y: number, z: number) => SHADOW_MAP / 2 + place(x, y, z, above) / step

  const lit = new Hits(SHADOW_MAP, SHADOW_MAP, Number.NEGATIVE_INFINITY)
  faces.forEach(({ corners, normal }, i) => {
    const facing = dot(normal, sun)
    // Faces turned away cast nothing of their own, and those nearly edge-on would make the
    // divisions below explode.
    if (facing <= 0.001) return
    const [perX, perY] = [(-dot(normal, aside) * step) / facing, (-dot(normal, above) * step) / facing]
    const outline = corners.map((corner): [number, number] => [column(...corner), row(...corner)])
    const [x, y] = outline[0]
    // Carries the plane's height from its first corner back to cell 0, 0, the form the filling
    // expects.
    lit.fill(outline, [place(...corners[0], sun) - x * perX - y * perY, perX, perY], i)
  })
  return (x, y, z) => {
    const [u, v] = [Math.floor(column(x, y, z)), Math.floor(row(x, y, z))]
    const isOutside = u < 0 || v < 0 || u >= SHADOW_MAP || v >= SHADOW_MAP
    // Beyond the map everything counts as lit. Inside it, two cells of tolerance absorb the coarse
    // grid, which would otherwise draw stripes on lit faces.
    return isOutside || lit.near[v * SHADOW_MAP + u] < place(x, y, z, sun) + 2 * step
  }
}

/** Cuts off what lies behind the viewer. */
function inFront(corners: Point[]): Point[] {
  // Walks the edges and keeps corners in front, adding a point wherever an edge crosses the limit.
  // Four corners can become five, or none.
  return corners.flatMap((corner, i) => {
    const next = corners[(i + 1) % corners.length]
    const kept = corner[2] > NEAR ? [corner] : []
    if (corner[2] > NEAR === next[2] > NEAR) return kept
    // From depth 0.5 to -0.3 the share is -0.4 / -0.8 = 0.5, and halfway the depth is indeed 0.1.
    return [...kept, plus(corner, minus(next, corner), (NEAR - corner[2]) / (next[2] - corner[2]))]
  })
}
