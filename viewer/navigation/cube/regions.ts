import { Box3, BufferGeometry, Float32BufferAttribute, type Ray, Vector3 } from '../../foundation/three'

/** The cube's surface is cut into 6 faces, 12 edges and 8 corners; each has a name that tells its sides. */

/** Half the side of the surface, just outside the labelled box, and of the middle part of each face. */
const SURFACE = 105
const MIDDLE = 60

const NAMES = [
  ...['front', 'right', 'back', 'left', 'bottom', 'top'],
  ...['front,top,right', 'back,top,right', 'front,top,left', 'back,top,left'],
  ...['front,bottom,right', 'back,bottom,right', 'front,bottom,left', 'back,bottom,left'],
  ...['top,front', 'top,right', 'top,left', 'top,back'],
  ...['bottom,front', 'bottom,right', 'bottom,left', 'bottom,back'],
  ...['left,front', 'front,right', 'right,back', 'back,left'],
]

/** A region by the signs of its coordinates: 1 and -1 are outer parts, 0 the middle. */
type Signs = [x: number, y: number, z: number]

const byPlace = new Map(NAMES.map((name) => [String(signsOf(name)), name]))
const surface = new Box3().setFromCenterAndSize(new Vector3(), new Vector3().setScalar(2 * SURFACE))
const entry = new Vector3()

/** The region that a ray meets first. */
export function regionAt(ray: Ray): string | null {
  if (!ray.intersectBox(surface, entry)) return null
  const signs = entry.toArray().map((value) => (value > MIDDLE ? 1 : value < -MIDDLE ? -1 : 0))
  return byPlace.get(String(signs)) ?? null
}

/** The region's part of the surface: a rectangle on each of its sides. */
export function regionGeometry(name: string): BufferGeometry {
  const signs = signsOf(name)
  const points: number[] = []
  signs.forEach((sign, axis) => {
    if (sign !== 0) points.push(...rectangle(signs, axis))
  })
  return new BufferGeometry().setAttribute('position', new Float32BufferAttribute(points, 3))
}

function signsOf(name: string): Signs {
  const sign = (plus: string, minus: string) => (name.includes(plus) ? 1 : name.includes(minus) ? -1 : 0)
  return [sign('right', 'left'), sign('top', 'bottom'), sign('front', 'back')]
}

/** Two triangles that face outwards. */
function rectangle(signs: Signs, axis: number): number[] {
  const next = (axis + 1) % 3
  const last = (axis + 2) % 3
  const [a, b] = [extent(signs[next]), extent(signs[last])]
  const corner = (i: number, j: number) => {
    const point = [0, 0, 0]
    point[axis] = signs[axis] * SURFACE
    point[next] = a[i]
    point[last] = b[j]
    return point
  }
  const corners = [corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 0), corner(1, 1), corner(0, 1)]
  return (signs[axis] > 0 ? corners : corners.reverse()).flat()
}

function extent(sign: number): [from: number, to: number] {
  if (sign === 0) return [-MIDDLE, MIDDLE]
  return sign > 0 ? [MIDDLE, SURFACE] : [-SURFACE, -MIDDLE]
}
