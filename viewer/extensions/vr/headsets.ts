import type { QuaternionLike, Vector3Like } from '../../foundation/three'
import type { HeadPose } from './HeadPose'

/** An early interface of browsers to headsets, which no current one offers. */

export interface HeadsetDisplay {
  /** Display and sensor of one headset have the same. */
  hardwareUnitId: string
}

export interface PositionSensor {
  hardwareUnitId: string
  /** Metres, and a turn, with y up. Either is missing while the headset is out of sight. */
  getState(): { position?: Vector3Like | null; orientation?: QuaternionLike | null }
}

export interface Headsets {
  displays: HeadsetDisplay[]
  sensors: PositionSensor[]
}

type Class = new () => unknown

interface Browser {
  navigator: {
    getVRDevices?(): Promise<unknown[]>
    mozGetVRDevices?(callback: (devices: unknown[]) => void): void
  }
  HMDVRDevice?: Class
  PositionSensorVRDevice?: Class
}

/** Null where the browser knows no headsets: then nobody has to wait. */
export function listHeadsets(): Promise<Headsets> | null {
  const { navigator, HMDVRDevice, PositionSensorVRDevice } = globalThis as unknown as Browser
  let devices: Promise<unknown[]>
  if (navigator.getVRDevices) devices = navigator.getVRDevices().catch(() => [])
  else if (navigator.mozGetVRDevices) {
    devices = new Promise((resolve) => navigator.mozGetVRDevices?.(resolve))
  } else return null
  return devices.then((all) => ({
    displays: all.filter((device) => isA(device, HMDVRDevice)) as HeadsetDisplay[],
    sensors: all.filter((device) => isA(device, PositionSensorVRDevice)) as PositionSensor[],
  }))
}

function isA(device: unknown, kind?: Class): boolean {
  return kind !== undefined && device instanceof kind
}

/** What the sensor doesn't see now stays as it was. */
export function readSensor(sensor: PositionSensor, { position, orientation }: HeadPose): void {
  const state = sensor.getState()
  if (state.position) position.copy(state.position)
  if (state.orientation) orientation.copy(state.orientation).normalize()
}
