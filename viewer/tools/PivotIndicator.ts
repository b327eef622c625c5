import { type Material, Mesh, SphereGeometry, type Vector3 } from '../foundation/three'
import type { ToolEngine } from './host'

const OVERLAY = 'pivot'
const COLOR = 0x007f00
const OPACITY = 0.6
const FADE_TIME = 500

/** A green ball that shows what the view turns about. */
export class PivotIndicator {
  private readonly mesh: Mesh<SphereGeometry, Material>
  /** When the fade is over, in milliseconds of `performance.now`; 0 while none runs. */
  private fadeEnd = 0

  constructor(private readonly engine: ToolEngine) {
    this.mesh = new Mesh(new SphereGeometry(), engine.createPivotMaterial(COLOR, OPACITY))
    // A building turns about its middle, which its walls would hide.
    this.mesh.material.depthTest = false
    this.mesh.visible = false
    engine.createOverlayScene(OVERLAY)
  }

  get shown(): boolean {
    return this.mesh.visible
  }

  get fading(): boolean {
    return this.fadeEnd > 0
  }

  /** `radius` in world units. */
  show(position: Vector3, radius: number, fade: boolean): void {
    this.mesh.scale.setScalar(radius)
    this.mesh.position.copy(position)
    this.mesh.material.opacity = OPACITY
    if (!this.shown) this.engine.addOverlay(OVERLAY, this.mesh)
    this.mesh.visible = true
    this.fadeEnd = fade ? performance.now() + FADE_TIME : 0
    this.redraw()
  }

  hide(): void {
    if (!this.shown) return
    this.mesh.visible = false
    this.engine.removeOverlay(OVERLAY, this.mesh)
    this.fadeEnd = 0
    this.redraw()
  }

  /** One step of the fade. True while one runs. */
  fade(): boolean {
    if (!this.fading) return false
    const left = this.fadeEnd - performance.now()
    if (left <= 0) this.hide()
    else this.mesh.material.opacity = (left / FADE_TIME) * OPACITY
    return true
  }

  private redraw(): void {
    this.engine.redrawOverlays()
  }
}
