import { expect, test, vi } from 'vitest'
import { BoxGeometry, MathUtils, Mesh, Ray, Raycaster, Vector3 } from '../../foundation/three'
import { regionAt, regionGeometry } from './regions'

/** Each region with the sides of the cube that it lies on. */
const REGIONS = `front +z, right +x, back -z, left -x, bottom -y, top +y,
  front,top,right +z+y+x, back,top,right -z+y+x, front,top,left +z+y-x, back,top,left -z+y-x,
  front,bottom,right +z-y+x, back,bottom,right -z-y+x, front,bottom,left +z-y-x, back,bottom,left -z-y-x,
  top,front +y+z, top,right +y+x, top,left +y-x, top,back +y-z,
  bottom,front -y+z, bottom,right -y+x, bottom,left -y-x, bottom,back -y-z,
  left,front -x+z, front,right +z+x, right,back +x-z, back,left -z-x`
  .split(/, \s*|,\n\s*/)
  .map((row) => row.trim().split(' ') as [name: string, sides: string])

/** The cube's surface in pieces as thin as a sheet: 45, 120 and 45 wide in each direction. */
const pieces = REGIONS.flatMap(([name, text]) => {
  const sides = text.match(/[+-][xyz]/g) ?? []
  return sides.map((own) => {
    const piece = new Mesh(new BoxGeometry())
    piece.scale.setScalar(120)
    for (const side of sides) {
      const axis = side[1] as 'x' | 'y' | 'z'
      const sign = side[0] === '+' ? 1 : -1
      piece.position[axis] = sign * (side === own ? 105 : 82.5)
      piece.scale[axis] = side === own ? 1e-4 : 45
    }
    piece.name = name
    piece.updateMatrixWorld()
    return piece
  })
})

test('a ray finds the region that it meets first, and its highlight lies there', () => {
  // The same rays each time: one that meets the very edge of two regions could belong to either.
  MathUtils.seededRandom(3)
  vi.spyOn(Math, 'random').mockImplementation(() => MathUtils.seededRandom())
  const found = new Set<string>()
  for (let i = 0; i < 2000; i++) {
    const eye = new Vector3().randomDirection().multiplyScalar(700)
    const aim = new Vector3().randomDirection().multiplyScalar(180)
    const caster = new Raycaster(eye, aim.sub(eye).normalize())
    const [hit] = caster.intersectObjects(pieces)
    const name = regionAt(new Ray(eye, caster.ray.direction))
    expect(name).toBe(hit?.object.name ?? null)
    if (!name || !hit) continue
    found.add(name)
    const [light] = caster.intersectObject(new Mesh(regionGeometry(name)))
    expect(light?.distance).toBeCloseTo(hit.distance, 2)
  }
  expect(found.size).toBe(26)
})
