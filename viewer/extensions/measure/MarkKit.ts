import type { Belongings } from '../../core/Belongings'
import type { Viewer3D } from '../../core/Viewer3D'
import {
  BufferGeometry,
  CylinderGeometry,
  DoubleSide,
  Float32BufferAttribute,
  Group,
  Line,
  Mesh,
  type Object3D,
  SphereGeometry,
  Vector3,
  type Vector4,
} from '../../foundation/three'
import { BasicMaterial } from '../../render/BasicMaterial'
import { DashedLineMaterial } from '../../render/LineMaterial'
import { CUTPLANES_CHANGE_EVENT } from '../../shared/eventNames'
import { OVER_ALL, overlayColor } from '../shared/overlayPaint'
import { screenScale } from '../shared/screenScale'

export interface Look {
  color: number
  opacity: number
  /** For what belongs to a building: where that is cut, only what is left of it is marked. */
  isCut?: boolean
}

const Y = new Vector3(0, 1, 0)
const X = new Vector3(1, 0, 0)

/** The shapes and paints that all marks over a model share. Only surfaces have a geometry of their own. */
export class MarkKit {
  /** Size 1, around their middle and along the y axis. */
  readonly ball = new SphereGeometry(1, 24, 12)
  readonly tube = new CylinderGeometry(1, 1, 1, 8, 1, true)
  /** From 0 to 1 along the x axis. */
  readonly line = new Line(new BufferGeometry().setFromPoints([new Vector3(), X])).computeLineDistances()
    .geometry
  private readonly paints = new Map<string, BasicMaterial>()
  private readonly dashes = new Map<string, DashedLineMaterial>()
  private readonly cuts: Vector4[] = []

  constructor(viewer: Viewer3D, own: Belongings) {
    const followCuts = () => {
      this.cuts.splice(0, this.cuts.length, ...viewer.engine.getCutPlanes())
    }
    followCuts()
    own.listen(CUTPLANES_CHANGE_EVENT, followCuts)
  }

  paint({ color, opacity, isCut = false }: Look): BasicMaterial {
    const key = `${color} ${opacity} ${isCut}`
    const known = this.paints.get(key)
    if (known) return known
    const made = new BasicMaterial({ ...OVER_ALL, color: overlayColor(color), opacity, side: DoubleSide })
    if (isCut) made.cutplanes = this.cuts
    this.paints.set(key, made)
    return made
  }

  /** Half as long as a dash are the gaps. */
  dashedPaint({ color, opacity }: Look): DashedLineMaterial {
    const key = `${color} ${opacity}`
    const known = this.dashes.get(key)
    if (known) return known
    const made = new DashedLineMaterial({ ...OVER_ALL, color: overlayColor(color), opacity })
    this.dashes.set(key, made)
    return made
  }

  dispose(): void {
    for (const part of [this.ball, this.tube, this.line, ...this.paints.values(), ...this.dashes.values()]) {
      part.dispose()
    }
    this.paints.clear()
    this.dashes.clear()
  }
}

/** Marks that come and go together, each as thick on the screen wherever the camera is. */
export class Marks extends Group {
  /** By object, how its size follows from the view. */
  private readonly sizes = new Map<Object3D, (size: number) => void>()
  private surfaces: BufferGeometry[] = []

  constructor(
    private readonly viewer: Viewer3D,
    private readonly kit: MarkKit,
  ) {
    super()
  }

  /** Sizes are radii in CSS pixels. */
  addBall(place: Vector3, look: Look, pixels: number): void {
    const ball = new Mesh(this.kit.ball, this.kit.paint(look))
    ball.position.copy(place)
    this.put(ball, (size) => ball.scale.setScalar(size * pixels))
  }

  addTube(from: Vector3, to: Vector3, look: Look, pixels: number): void {
    const length = from.distanceTo(to)
    if (length === 0) return
    const tube = new Mesh(this.kit.tube, this.kit.paint(look))
    tube.position.lerpVectors(from, to, 0.5)
    tube.quaternion.setFromUnitVectors(Y, new Vector3().subVectors(to, from).divideScalar(length))
    this.put(tube, (size) => tube.scale.set(size * pixels, length, size * pixels))
  }

  /** Two points a piece. */
  addPieces(pieces: readonly Vector3[], look: Look, pixels: number): void {
    for (let i = 0; i + 1 < pieces.length; i += 2) this.addTube(pieces[i], pieces[i + 1], look, pixels)
  }

  /** Dashes of so many pixels, with gaps half as long. */
  addDashes(from: Vector3, to: Vector3, look: Look, pixels: number): void {
    const length = from.distanceTo(to)
    if (length === 0) return
    const paint = this.kit.dashedPaint(look)
    const line = new Line(this.kit.line, paint)
    line.position.copy(from)
    line.quaternion.setFromUnitVectors(X, new Vector3().subVectors(to, from).divideScalar(length))
    line.scale.setScalar(length)
    this.put(line, (size) => {
      paint.dashSize = (size * pixels) / length
      paint.gapSize = paint.dashSize / 2
    })
  }

  /** Three points a triangle. */
  addSurface(triangles: readonly Vector3[], look: Look): void {
    const geometry = new BufferGeometry()
    const positions = new Float32Array(triangles.length * 3)
    triangles.forEach((corner, i) => {
      corner.toArray(positions, 3 * i)
    })
    geometry.setAttribute('position', new Float32BufferAttribute(positions, 3))
    this.surfaces.push(geometry)
    this.put(new Mesh(geometry, this.kit.paint(look)))
  }

  /** After each change of the view. */
  resize(): void {
    for (const [object, apply] of this.sizes) apply(this.pixelAt(object))
  }

  empty(): void {
    if (this.children.length === 0) return
    this.clear()
    this.sizes.clear()
    for (const surface of this.surfaces.splice(0)) surface.dispose()
    this.viewer.engine.redrawOverlays()
  }

  /** One mark in no place at all would make the whole model vanish: the view is fitted to everything in it. */
  private put(object: Object3D, apply?: (size: number) => void): void {
    const { x, y, z } = object.position
    if (!Number.isFinite(x + y + z)) return
    this.add(object)
    if (apply) {
      this.sizes.set(object, apply)
      apply(this.pixelAt(object))
    }
    this.viewer.engine.redrawOverlays()
  }

  private pixelAt({ position }: Object3D): number {
    return screenScale(this.viewer, position, 1)
  }
}
