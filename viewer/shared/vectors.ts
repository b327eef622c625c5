/** Plain records for points and boxes: they cross threads and need no maths library. */

export interface Vector2Record {
  x: number
  y: number
}

export interface Vector3Record {
  x: number
  y: number
  z: number
}

export interface QuaternionRecord extends Vector3Record {
  w: number
}

export interface Box3Record {
  min: Vector3Record
  max: Vector3Record
}

export interface PlaneRecord {
  normal: Vector3Record
  constant: number
}

export interface SphereRecord {
  center: Vector3Record
  radius: number
}
