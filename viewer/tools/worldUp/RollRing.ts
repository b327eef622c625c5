import {
  BoxGeometry,
  type BufferGeometry,
  CircleGeometry,
  Group,
  type Material,
  MathUtils,
  Mesh,
  PerspectiveCamera,
  RingGeometry,
  type Vector3,
} from '../../foundation/three'
import type { Navigation } from '../../navigation/Navigation'
import type { UnifiedCamera } from '../../navigation/UnifiedCamera'
import type { ToolEngine } from '../host'
import type { Roll } from './Roll'
import { AXES, NO_SNAP } from './snapAngles'

const OVERLAY = 'roll'
const COLOR = 0x5a646e
const OPACITY = 0.9
/** Degrees. The ring has a camera of its own, so that it looks the same in every lens. */
const FOV = 30
const HEIGHT_AT_1 = 2 * Math.tan(MathUtils.degToRad(FOV / 2))
/** Diameter as a share of the smaller side of the view. */
const SIZE = 0.65

/** Sizes in a space in which the ring's diameter is 1. */
const BAND = 0.0123
const BAR = { length: 0.93, thickness: 0.0086 }
const UP_MARK = 0.005
const MARK = 0.00615
const FLAG = 0.00308
/** Just outside the ring. */
const MARK_AT = 0.54
/** Marks grow up to three times as the roll comes near, and four times on their axis. */
const MARK_SCALE = 1.23

/** A ring around what the view rolls about, with a mark for each axis and one for the present up. */
export class RollRing {
  private readonly camera = new PerspectiveCamera(FOV)
  private readonly group = new Group()
  private readonly material: Material
  private readonly ring: Mesh
  private readonly up: Mesh
  private readonly bars: Mesh[]
  private readonly marks: { disc: Mesh; flag: Mesh }[]
  private distance = 0

  constructor(
    private readonly engine: ToolEngine,
    private readonly navigation: Navigation,
    private readonly viewed: UnifiedCamera,
  ) {
    this.material = engine.createPivotMaterial(COLOR, OPACITY)
    this.material.depthTest = this.material.depthWrite = false
    this.ring = this.mesh(new RingGeometry(0.5 - BAND, 0.5, 60))
    this.up = this.mesh(new CircleGeometry(UP_MARK, 32))
    const { length, thickness } = BAR
    this.bars = [
      this.mesh(new BoxGeometry(length, thickness, thickness)),
      this.mesh(new BoxGeometry(thickness, length, thickness)),
      this.mesh(new BoxGeometry(thickness, thickness, length)),
    ]
    this.marks = AXES.map(() => {
      const disc = this.mesh(new CircleGeometry(MARK, 16))
      const flag = this.mesh(new CircleGeometry(FLAG, 16))
      disc.add(flag)
      return { disc, flag }
    })
    this.ring.add(...this.marks.map(({ disc }) => disc))
    this.group.add(this.ring, this.up, ...this.bars)
    engine.createOverlayScene(OVERLAY, undefined, undefined, this.camera)
  }

  show(): void {
    this.engine.addOverlay(OVERLAY, this.group)
  }

  hide(): void {
    this.engine.removeOverlay(OVERLAY, this.group)
  }

  dispose(): void {
    this.hide()
    this.engine.removeOverlayScene(OVERLAY)
    this.group.traverse((part) => {
      if (part instanceof Mesh) part.geometry.dispose()
    })
    this.material.dispose()
  }

  /** Around a point of the line of sight, upright as the camera is now. */
  place(centre: Vector3, { angles }: Roll): void {
    const eye = this.viewed.position
    this.distance = centre.distanceTo(eye)
    this.group.position.copy(centre)
    this.resize()
    this.camera.near = this.distance - this.group.scale.x
    this.camera.far = this.distance + this.group.scale.x
    this.navigation.orient(this.ring, centre, eye, this.navigation.getCameraUpVector())
    this.marks.forEach(({ disc }, i) => {
      const angle = angles[i] as number
      disc.visible = angle !== NO_SNAP
      if (disc.visible) disc.position.set(-Math.sin(angle) * MARK_AT, Math.cos(angle) * MARK_AT, 0)
    })
  }

  resize(): void {
    const { aspect } = this.viewed
    this.group.scale.setScalar(SIZE * HEIGHT_AT_1 * this.distance * Math.min(aspect, 1))
  }

  /** Shows where the roll stands, as the viewer's camera sees it. */
  follow(roll: Roll): void {
    const { camera, navigation, viewed } = this
    camera.position.copy(viewed.position)
    camera.quaternion.copy(viewed.quaternion)
    camera.up.copy(viewed.up)
    camera.aspect = viewed.aspect
    camera.updateProjectionMatrix()

    const up = navigation.getCameraUpVector()
    // On the side of the world's up, also when the camera is upside down.
    if (up.dot(navigation.getWorldUpVector()) < 0) up.negate()
    navigation.orient(this.up, this.group.position, viewed.position, up)
    this.up.position.copy(up).multiplyScalar(0.5 - BAND / 2)
    let isSnapped = false
    this.marks.forEach(({ disc, flag }, i) => {
      flag.visible = roll.isOn(i)
      isSnapped ||= flag.visible
      const nearness = Math.max(1, 3 * (1 - (3 * roll.distanceTo(i)) / Math.PI))
      disc.scale.setScalar((flag.visible ? 4 : nearness) * MARK_SCALE)
    })
    for (const bar of this.bars) bar.visible = isSnapped
    this.engine.redrawOverlays()
  }

  private mesh(geometry: BufferGeometry): Mesh {
    return new Mesh(geometry, this.material)
  }
}
