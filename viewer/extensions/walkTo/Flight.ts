import { Vector3 } from '../../foundation/three'
import type { Navigation } from '../../navigation/Navigation'
import type { UnifiedCamera } from '../../navigation/UnifiedCamera'

/** Milliseconds, however far it goes. */
const DURATION = 1000

const place = new Vector3()
const eye = new Vector3()
const found: number[] = []

/** Takes the camera straight to a place, step by step with the frames, until something else moves it. */
export class Flight {
  isRunning = false
  private readonly from = new Vector3()
  private readonly to = new Vector3()
  /** Time of the first frame. */
  private start: number | undefined
  /** The camera as the last step has left it. */
  private readonly left: number[] = []

  constructor(private readonly navigation: Navigation) {}

  begin(to: Vector3): void {
    this.from.copy(this.navigation.getPosition())
    this.to.copy(to)
    this.start = undefined
    this.isRunning = true
  }

  /** Whether somebody else has moved the camera since the last step. */
  isDisturbed(camera: UnifiedCamera): boolean {
    if (this.start === undefined) return false
    write(camera, found)
    return found.some((value, index) => value !== this.left[index])
  }

  /** The view keeps its direction, and looks as far as the pivot. Answers whether that was the last step. */
  step(camera: UnifiedCamera, time: number): boolean {
    this.start ??= time
    const share = Math.min((time - this.start) / DURATION, 1)
    const distance = camera.position.distanceTo(camera.pivot ?? camera.target)
    eye.subVectors(camera.target, camera.position).setLength(distance)
    place.lerpVectors(this.from, this.to, share)
    this.navigation.setView(place, eye.add(place))
    write(camera, this.left)
    return share === 1
  }
}

function write(camera: UnifiedCamera, into: number[]): void {
  const { position, target, up, worldup, isPerspective, fov, zoom, aspect } = camera
  ;[position, target, up, worldup].forEach((vector, index) => {
    vector.toArray(into, 3 * index)
  })
  into[12] = Number(isPerspective)
  into[13] = fov
  into[14] = zoom
  into[15] = aspect
}
