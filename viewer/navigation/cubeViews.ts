import { MathUtils, Matrix4, Quaternion, Vector3 } from '../foundation/three'
import type { MovingView } from './handMotion'

/** Views as the orientation cube names them. */

export type CubeFace = 'front' | 'back' | 'top' | 'bottom' | 'left' | 'right'
/** Where the camera's up points in the upright picture of a face. */
export type CubeOrientation = 'up' | 'down' | 'left' | 'right'

/** Directions of the world; right is front × up. */
export interface WorldAxes {
  up: Vector3
  front: Vector3
  right: Vector3
}

/** A turn about the centre, which stays where it is unless the end has another one. */
export interface CubeMove {
  center: Vector3
  distance: number
  from: Quaternion
  to: Quaternion
  /** Where the turn ends; its up need not be orthogonal to the view. */
  end: MovingView
}

/** Where the camera stands to see a face: a world axis and the side of it. */
const SIDES: Record<CubeFace, [keyof WorldAxes, 1 | -1]> = {
  back: ['front', 1],
  front: ['front', -1],
  top: ['up', 1],
  bottom: ['up', -1],
  right: ['right', 1],
  left: ['right', -1],
}

const FACES = Object.keys(SIDES) as CubeFace[]
const ORIENTATIONS: CubeOrientation[] = ['up', 'down', 'right', 'left']

/** The faces that lie above, below, to the right and to the left in the upright picture of a face. */
const NEIGHBOURS: Record<CubeFace, CubeFace[]> = {
  front: ['top', 'bottom', 'right', 'left'],
  right: ['top', 'bottom', 'back', 'front'],
  left: ['top', 'bottom', 'front', 'back'],
  back: ['top', 'bottom', 'left', 'right'],
  top: ['back', 'front', 'right', 'left'],
  bottom: ['front', 'back', 'right', 'left'],
}

const matrix = new Matrix4()
const turn = new Quaternion()
const along = new Vector3()
const up = new Vector3()
const right = new Vector3()

/** Prepares the turn from a view to a region of the cube: a face, an edge ("top,front") or a corner. */
export function cubeMove(region: string, view: MovingView, world: WorldAxes): CubeMove {
  const faces = FACES.filter((face) => region.includes(face))
  const offset = new Vector3()
  for (const face of faces) offset.add(sideOf(face, world))
  const distance = view.position.distanceTo(view.center)
  const position = offset.setLength(distance).add(view.center)
  const [face] = faces
  const end = { position, center: view.center.clone(), up: world.up.clone() }
  if (faces.length === 1 && (face === 'top' || face === 'bottom')) {
    end.up = nearestLevelUp(face === 'top' ? 1 : -1, view, world)
  }
  return {
    center: view.center.clone(),
    distance,
    from: frameOf(view.position, view.center, view.up),
    to: frameOf(end.position, view.center, end.up).normalize(),
    end,
  }
}

/** Takes the view a share of the way along the turn. */
export function turnCube(
  { center, distance, from, to, end }: CubeMove,
  share: number,
  view: MovingView,
): void {
  view.center.lerpVectors(center, end.center, share)
  if (share === 1) {
    view.position.copy(end.position)
    view.up.copy(end.up)
    return
  }
  matrix
    .makeRotationFromQuaternion(turn.slerpQuaternions(from, to, share))
    .extractBasis(along, view.up, right)
  const away = MathUtils.lerp(distance, end.position.distanceTo(end.center), share)
  view.position.copy(view.center).addScaledVector(along, -away)
}

/** How the camera is rolled in the picture of a face; nothing when it is between two orientations. */
export function orientationOn(
  face: string,
  cameraUp: Vector3,
  world: WorldAxes,
): CubeOrientation | undefined {
  if (!Object.hasOwn(NEIGHBOURS, face)) return undefined
  const rounded = roundTenths(cameraUp.clone())
  const isUp = (side: CubeFace) => rounded.equals(roundTenths(sideOf(side, world)))
  return ORIENTATIONS[NEIGHBOURS[face as CubeFace].findIndex(isUp)]
}

/** The face that lies beyond an edge of the cube's picture: the one that looks that way most. */
export function faceBeyond(edge: CubeOrientation, view: MovingView, world: WorldAxes): CubeFace {
  const direction = view.up.clone()
  if (edge === 'right' || edge === 'left') {
    direction.crossVectors(along.subVectors(view.center, view.position), view.up)
  }
  if (edge === 'down' || edge === 'left') direction.negate()
  const towards = (face: CubeFace) => sideOf(face, world).dot(direction)
  return FACES.reduce((best, face) => (towards(face) > towards(best) ? face : best))
}

/** Whether a unit vector lies along one of the world's axes, either way. */
export function isAxisAligned(vector: Vector3, world: WorldAxes): boolean {
  return Object.values(world).some((axis) => Math.abs(Math.abs(vector.dot(axis)) - 1) < 0.00001)
}

function sideOf(face: CubeFace, world: WorldAxes): Vector3 {
  const [axis, sign] = SIDES[face]
  return world[axis].clone().multiplyScalar(sign)
}

/** Seen from the top or the bottom, the level axis that turns the camera least becomes its up. */
function nearestLevelUp(sign: 1 | -1, view: MovingView, { front, right }: WorldAxes): Vector3 {
  along.subVectors(view.center, view.position).normalize().addScaledVector(view.up, sign)
  const candidates = [front, front.clone().negate(), right, right.clone().negate()]
  const nearest = candidates.reduce((best, axis) => (axis.dot(along) > best.dot(along) ? axis : best))
  return nearest.clone().multiplyScalar(sign)
}

/** A view as a rotation whose columns are its direction, its up and its right. */
function frameOf(position: Vector3, center: Vector3, viewUp: Vector3): Quaternion {
  along.subVectors(center, position).normalize()
  right.crossVectors(along, viewUp).normalize()
  up.crossVectors(right, along)
  return new Quaternion().setFromRotationMatrix(matrix.makeBasis(along, up, right))
}

function roundTenths(vector: Vector3): Vector3 {
  return vector.multiplyScalar(10).addScalar(0.5).floor().divideScalar(10)
}
