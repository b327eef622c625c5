import { Vector3 } from '../../foundation/three'
import { HeadPose } from './HeadPose'
import { type HeadsetDisplay, type Headsets, type PositionSensor, readSensor } from './headsets'

/** Metres from where the head was, and how much farther it must go to be as fast as a key. */
const DEAD_ZONE = 0.15
const FULL_PUSH = 0.0762

/** The head in a headset of a computer. It looks, and it can be a joystick. All with y up. */
export class HeadsetHead {
  display: HeadsetDisplay | undefined
  sensor: PositionSensor | undefined
  readonly look = new Vector3(0, 0, -1)
  isJoystick = false
  private readonly pose = new HeadPose()
  private readonly origin = new Vector3()

  /** What was found before stays known. */
  choose({ displays, sensors }: Headsets): void {
    const display = displays.at(-1) ?? this.display
    const isOfDisplay = ({ hardwareUnitId: id }: PositionSensor) => !display || id === display.hardwareUnitId
    this.display = display
    this.sensor = sensors.filter(isOfDisplay).at(-1) ?? this.sensor
  }

  /** Answers whether there is a headset that tells how it is held. */
  read(): boolean {
    if (!this.display || !this.sensor) return false
    readSensor(this.sensor, this.pose)
    this.look.set(0, 0, -1).applyQuaternion(this.pose.orientation)
    return true
  }

  /** As a joystick it rests where the head is now. */
  toggleJoystick(): void {
    this.isJoystick = !this.isJoystick
    if (this.isJoystick) this.origin.copy(this.pose.position)
  }

  /** Writes where the head leans, with a length of 1 for the speed of a key. */
  push(into: Vector3): Vector3 {
    const way = into.subVectors(this.pose.position, this.origin).length()
    return into.setLength(this.isJoystick ? Math.max(way - DEAD_ZONE, 0) / FULL_PUSH : 0)
  }
}
