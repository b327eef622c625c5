import {
  BoxGeometry,
  type BufferGeometry,
  DoubleSide,
  FrontSide,
  Line,
  Mesh,
  OctahedronGeometry,
  type Side,
  SphereGeometry,
} from '../../../foundation/three'
import { BasicMaterial } from '../../../render/BasicMaterial'
import { AXIS_COLORS } from '../../shared/overlayPaint'
import { GizmoMaterial } from './GizmoMaterial'
import { along, createCircleGeometry, createLineGeometry, ring, square } from './shapes'

/**
 * The kinds of gizmos, part by part. A part's name says what its handle does: "X", "Y" and "Z" move along an axis, two
 * letters within a plane, all three freely. With "R" it turns: about an axis, about the line of sight ("RE"), or freely.
 * Later parts are drawn over earlier ones.
 */

export type Part = (Mesh | Line) & { material: GizmoMaterial }

export interface GizmoKind {
  handles: Part[]
  /** What the pointer is caught by; never seen, and larger than the handles. */
  pickers: Mesh[]
  /** Seen only while their handle is highlighted. All others then fade. */
  highlights?: Part[]
  /** Within it the pointer is near the gizmo. */
  hemiPicker?: Mesh[]
}

const { x: RED, y: GREEN, z: BLUE } = AXIS_COLORS
const RIM = 0x202020

function solid(name: string, shape: BufferGeometry, color: number, opacity?: number): Part {
  return named(name, new Mesh(shape, new GizmoMaterial(color, opacity)))
}

function line(name: string, shape: BufferGeometry, color: number): Part {
  return named(name, new Line(shape, new GizmoMaterial(color)))
}

/** Arcs are open at their ends, and so have to be hit from inside as well. */
function picker(name: string, shape: BufferGeometry, side: Side = DoubleSide): Mesh {
  return named(name, new Mesh(shape, new BasicMaterial({ side })))
}

function named<Of extends Part | Mesh>(name: string, part: Of): Of {
  part.name = name
  return part
}

const axisPickers = () => [
  picker('X', along('X', 0.6, 0.2, 0, 1, 4)),
  picker('Y', along('Y', 0.6, 0.2, 0, 1, 4)),
  picker('Z', along('Z', 0.6, 0.2, 0, 1, 4)),
]

export const TransformGizmoTranslate = (): GizmoKind => ({
  handles: [
    line('X', createLineGeometry('X'), RED),
    solid('X', along('X', 1, 0, 0.05, 0.2, 12), RED),
    line('Y', createLineGeometry('Y'), GREEN),
    solid('Y', along('Y', 1, 0, 0.05, 0.2, 12), GREEN),
    line('Z', createLineGeometry('Z'), BLUE),
    solid('Z', along('Z', 1, 0, 0.05, 0.2, 12), BLUE),
    solid('XYZ', new OctahedronGeometry(0.1, 0), 0xffffff, 0.25),
    solid('XY', square('XY', 0.29, 0.15), 0xffff00, 0.25),
    solid('YZ', square('YZ', 0.29, 0.15), 0x00ffff, 0.25),
    solid('XZ', square('XZ', 0.29, 0.15), 0xff00ff, 0.25),
  ],
  pickers: [
    ...axisPickers(),
    picker('XYZ', new OctahedronGeometry(0.2, 0)),
    picker('XY', square('XY', 0.4, 0.2), FrontSide),
    picker('YZ', square('YZ', 0.4, 0.2), FrontSide),
    picker('XZ', square('XZ', 0.4, 0.2), FrontSide),
  ],
  hemiPicker: [picker('XYZ', new BoxGeometry(1.2, 1.2, 1.2, 1, 1, 1).translate(0.5, 0.5, 0.5))],
})

export const TransformGizmoRotate = (): GizmoKind => ({
  handles: [
    line('RX', createCircleGeometry(1, 'X', 0.5), 0xff0000),
    line('RY', createCircleGeometry(1, 'Y', 0.5), 0x00ff00),
    line('RZ', createCircleGeometry(1, 'Z', 0.5), 0x0000ff),
    line('RE', createCircleGeometry(1.25, 'Z'), 0x00ffff),
    line('RXYZE', createCircleGeometry(1, 'Z'), 0xff00ff),
  ],
  pickers: [
    picker('RX', ring('X', Math.PI, 1, 0.12, 4, 12)),
    picker('RY', ring('Y', Math.PI, 1, 0.12, 4, 12)),
    picker('RZ', ring('Z', Math.PI, 1, 0.12, 4, 12)),
    picker('RE', ring('Z', 2 * Math.PI, 1.25, 0.12, 2, 24)),
    picker('RXYZE', ring('Z', 2 * Math.PI, 1, 0.12, 2, 24)),
  ],
})

/** Radians of the arcs that tilt a plane. */
const TILT = 0.3 * Math.PI

/** Of a plane that cuts: its normal is Z. */
export const TransformGizmoTranslateRotate = (): GizmoKind => ({
  handles: [
    // White with a dark rim: it is seen on walls, lawns and sky.
    solid('Z', along('Z', 0.5, 0.03, 0.03, 0.63, 4), RIM),
    solid('Z', along('Z', 0.76, 0, 0.08, 0.28, 12), RIM),
    solid('Z', along('Z', 0.5, 0.015, 0.015, 0.6, 4), 0xffffff),
    solid('Z', along('Z', 0.75, 0, 0.05, 0.2, 12), 0xffffff),
    solid('RX', along('Z', 1, 0.05, 0.05, 0.015, 60), 0xff0000),
    solid('RX', ring('X', TILT, 1, 0.015, 12, 60), 0xff0000),
    solid('RY', along('Y', 0, 0.05, 0.05, 0.01, 60).translate(0, 0, 1), 0x0000ff),
    solid('RY', ring('Y', TILT, 1, 0.015, 12, 60), 0x0000ff),
  ],
  pickers: [
    picker('Z', along('Z', 0.5, 0.12, 0.12, 0.65, 4)),
    picker('RX', ring('X', TILT, 1, 0.12, 4, 12)),
    picker('RY', ring('Y', TILT, 1, 0.12, 4, 12)),
  ],
  highlights: [
    solid('RX', ring('X', 2 * Math.PI, 1, 0.02, 12, 60), 0xff0000),
    solid('RY', ring('Y', 2 * Math.PI, 1, 0.02, 12, 60), 0x0000ff),
  ],
  hemiPicker: [picker('XYZ', new SphereGeometry(1.2, 8, 8, 0, Math.PI))],
})

export const TransformGizmoScale = (): GizmoKind => ({
  handles: [
    line('X', createLineGeometry('X'), 0xff0000),
    solid('X', along('X', 1, 0.125, 0.125, 0.125, 8), 0xff0000),
    line('Y', createLineGeometry('Y'), 0x00ff00),
    solid('Y', along('Y', 1, 0.125, 0.125, 0.125, 8), 0x00ff00),
    line('Z', createLineGeometry('Z'), 0x0000ff),
    solid('Z', along('Z', 1, 0.125, 0.125, 0.125, 8), 0x0000ff),
    solid('XYZ', new BoxGeometry(0.125, 0.125, 0.125, 1, 1, 1), 0xffffff, 0.25),
  ],
  pickers: [...axisPickers(), picker('XYZ', new BoxGeometry(0.4, 0.4, 0.4, 1, 1, 1))],
})
