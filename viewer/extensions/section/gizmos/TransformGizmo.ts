import { Group, type Mesh, Object3D } from '../../../foundation/three'
import type { GizmoKind, Part } from './kinds'

/** How much is left of the handles beside the one in use. */
const FADED = 0.1

/** Handles that push and turn an object. They only show themselves: `TransformControls` knows the pointer. */
export class TransformGizmo extends Object3D {
  readonly pickers: Mesh[]
  /** Those that only push. */
  readonly subPickers: Mesh[]
  readonly hemiPicker: Mesh[]
  private readonly handles: Part[]
  private readonly highlights: Part[]

  constructor({ handles, pickers, highlights = [], hemiPicker = [] }: GizmoKind) {
    super()
    this.handles = handles
    this.highlights = highlights
    this.pickers = pickers
    this.subPickers = pickers.filter(({ name }) => !name.includes('R'))
    this.hemiPicker = hemiPicker
    // Rays hit what isn't seen, too.
    const unseen = new Group().add(...pickers, ...hemiPicker)
    unseen.visible = false
    this.add(...handles, ...highlights, unseen)
    this.hide()
  }

  hide(): void {
    this.visible = false
  }

  /**
   * All handles alike, but the one that was highlighted keeps its colour until the next is. Answers whether any had
   * faded.
   */
  show(): boolean {
    this.visible = true
    for (const ring of this.highlights) ring.visible = false
    if (this.highlights.length === 0) return false
    const faded = this.handles.filter(({ material }) => material.opacity !== material.oldOpacity)
    for (const { material } of faded) material.opacity = material.oldOpacity
    return faded.length > 0
  }

  highlight(name: string | null): void {
    const fades = this.highlights.length > 0
    for (const { name: own, material } of [...this.handles, ...this.highlights]) {
      material.highlight(own === name)
      if (fades && own !== name) material.opacity = FADED
    }
    for (const ring of this.highlights) ring.visible = ring.name === name
  }

  showRotation(isShown: boolean): void {
    for (const handle of this.handles) handle.visible = isShown || !handle.name.includes('R')
  }

  override dispose(): void {
    super.dispose()
    for (const { geometry, material } of [...this.handles, ...this.highlights]) {
      geometry.dispose()
      material.dispose()
    }
  }
}
