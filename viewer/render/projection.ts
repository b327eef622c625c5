import type { Matrix4 } from '../foundation/three'
import type { RenderCamera } from './RenderCamera'
import type { Size } from './targetPlan'

/** What turns a pixel and its depth back into a point in the camera's space. */
type PixelProjection = [x: number, y: number, atX: number, atY: number]

export function pixelProjection(camera: RenderCamera, { width, height }: Size): PixelProjection {
  const at = entries(camera.projectionMatrix)
  const step: [number, number] = [-2 / (width * at(0, 0)), -2 / (height * at(1, 1))]
  return camera.isPerspective
    ? [...step, (1 - at(0, 2)) / at(0, 0), (1 + at(1, 2)) / at(1, 1)]
    : [...step, (1 - at(0, 3)) / at(0, 0), (1 - at(1, 3)) / at(1, 1)]
}

/** Pixels that one unit covers at a distance of one, for the radius of ambient occlusion: an eighth of them. */
export function occlusionScale(camera: RenderCamera, { height }: Size): number {
  return (height * entries(camera.projectionMatrix)(1, 1)) / 8
}

function entries({ elements }: Matrix4): (row: number, column: number) => number {
  return (row, column) => elements[column * 4 + row]
}
