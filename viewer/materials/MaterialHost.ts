import type { Vector3 } from '../foundation/three'
import type { LightingState } from '../render/LightingState'
import type { ViewerMaterial } from '../render/ViewerMaterial'

/** What the materials need of the viewer that they belong to. */
export interface MaterialHost {
  glrenderer(): {
    readonly lighting: LightingState
    getMaxTextureSize(): number
    /** Links programs before they are needed, and answers one material for each new one. */
    prepare(materials: Iterable<ViewerMaterial>, onParts: boolean): ViewerMaterial[]
  }
  /** The render context. */
  renderer(): {
    applyMRTFlags(material: ViewerMaterial): void
    toggleTwoSided(isTwoSided: boolean): void
    getMaxAnisotropy(): number
  }
  /** Colours of the background, from 0 to 1. */
  clearColorTop: Vector3
  clearColorBottom: Vector3
  redraw(): void
  redrawOverlays(): void
  /** An environment file is missing or unreadable: the viewer goes on without any, and with its lights on. */
  environmentFailed(): void
}
