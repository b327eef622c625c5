/*
 * Checks where the arrows around the cube lead and where a click on each region takes the camera,
 * in one world along the axes and one that is askew. `axes` builds the directions of a world, and
 * `viewFrom` places a camera relative to a shared centre. The arrows are compared with a table
 * written out by hand, while the regions are checked by geometry: direction, distance and up.
 */
import { describe, expect, test } from 'vitest'
import { Vector3 } from '../foundation/three'
import { type CubeOrientation, cubeMove, faceBeyond, turnCube, type WorldAxes } from './cubeViews'

const worlds: [string, WorldAxes][] = [
  ['an upright world', axes(new Vector3(0, 0, 1), new Vector3(0, 1, 0))],
  ['an oblique one', axes(new Vector3(0.3, 0.7, -0.2), new Vector3(0.5, 0.1, 0.9))],
]

/**
 * Changes both vectors it is given. `ahead` need not be at right angles to `up`, as only its part
 * across `up` is kept. In the upright world, front (0, 1, 0) and up (0, 0, 1) give right (1, 0,
 * 0).
 */
function axes(up: Vector3, ahead: Vector3): WorldAxes {
  up.normalize()
  const front = ahead.projectOnPlane(up).normalize()
  return { up, front, right: new Vector3().crossVectors(front, up) }
}

/** Beside each face and orientation: where the arrows up, down, right and left lead. */
const ARROWS = `front up: top bottom right left | front right: right left bottom top
  front down: bottom top left right | front left: left right top bottom
  right up: top bottom back front | right right: back front bottom top
  right down: bottom top front back | right left: front back top bottom
  left up: top bottom front back | left right: front back bottom top
  left down: bottom top back front | left left: back front top bottom
  back up: top bottom left right | back right: left right bottom top
  back down: bottom top right left | back left: right left top bottom
  top up: back front right left | top right: right left front back
  top down: front back left right | top left: left right back front
  bottom up: front back right left | bottom right: right left back front
  bottom down: back front left right | bottom left: left right front back`
  .split(/\||\n/)
  .map((row) => row.trim().split(/:? /) as [string, CubeOrientation, ...string[]])

/** Of the camera in the upright picture of a face. */
function uprightOn(face: string, { up, front }: WorldAxes): Vector3 {
  // The world's up would point along the line of sight on these two faces, so the front direction
  // takes its place.
  if (face === 'top') return front.clone()
  return face === 'bottom' ? front.clone().negate() : up.clone()
}

/**
 * Away from the origin, so that a position mistaken for a direction from the centre gives a wrong
 * result.
 */
const center = new Vector3(4, -7, 2)

function viewFrom(position: Vector3, up: Vector3) {
  return { center: center.clone(), position: position.clone().add(center), up: up.clone() }
}

describe.each(worlds)('in %s', (_, world) => {
  const { up, front, right } = world
  // `front` points ahead, into the building, so the front face looks the opposite way.
  const outward: Record<string, Vector3> = {
    front: front.clone().negate(),
    back: front,
    top: up,
    bottom: up.clone().negate(),
    right,
    left: right.clone().negate(),
  }

  test.each(ARROWS)('from %s with the camera’s up to the %s', (face, orientation, ...targets) => {
    const upright = uprightOn(face, world)
    // The right-hand side of the upright picture: for the front face of the upright world, (0, 0,
    // 1) × (0, -1, 0) gives (1, 0, 0).
    const aside = new Vector3().crossVectors(upright, outward[face] as Vector3)
    const ups = { up: upright, down: upright.clone().negate(), right: aside, left: aside.clone().negate() }
    const view = viewFrom((outward[face] as Vector3).clone().multiplyScalar(30), ups[orientation])
    // In the order of the table's columns, since the results are compared as a list.
    const edges: CubeOrientation[] = ['up', 'down', 'right', 'left']
    expect(edges.map((edge) => faceBeyond(edge, view, world))).toEqual(targets)
  })

  test('every region is seen from its side, from as far away, with an up across the view', () => {
    const signs = [-1, 0, 1]
    const regions = signs.flatMap((x) => signs.flatMap((y) => signs.map((z) => [x, y, z] as const)))
    for (const [x, y, z] of regions) {
      // The sides come in the order x, y, z, so (-1, 1, 0) gives `left,top`. The middle (0, 0, 0)
      // gives an empty name and is skipped, which leaves 26 regions.
      const names = [['left', '', 'right'][x + 1], ['bottom', '', 'top'][y + 1], ['back', '', 'front'][z + 1]]
      const region = names.filter(Boolean).join(',')
      if (!region) continue
      // A new view for each region, because `turnCube` changes the one it gets.
      const view = viewFrom(new Vector3(3, 20, -9), new Vector3(1, 0, 0))
      const distance = view.position.distanceTo(center)
      turnCube(cubeMove(region, view, world), 1, view)
      const side = new Vector3()
      // An edge or a corner is seen along the sum of its sides' directions; only the angle is
      // compared, so its length does not matter.
      for (const name of names) if (name) side.add(outward[name] as Vector3)
      const arm = view.position.clone().sub(center)
      expect(arm.angleTo(side), region).toBeLessThan(1e-6)
      expect(arm.length()).toBeCloseTo(distance)
      // For an up of length 1 this is the cosine of its angle to the line of sight, and below 0.9
      // means more than about 26 degrees apart.
      expect(Math.abs(view.up.dot(arm) / distance)).toBeLessThan(0.9)
    }
  })
})
