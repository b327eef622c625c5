import type { Viewer3DImpl } from '../../../engine/Viewer3DImpl'
import { FrontSide, Vector2 } from '../../../foundation/three'
import type { PhongMaterial } from '../../../render/PhongMaterial'
import { hatchTint } from './hatchTint'

/**
 * Where two objects overlap, both surfaces lie in the plane. Each material has its layer there, or the two would show
 * through each other in specks.
 */
const LAYERS = 32
/** In the smallest steps of a depth buffer. */
const LAYER_HEIGHT = 3
/** Before all of them. */
export const TOP_LAYER = {
  polygonOffset: true,
  polygonOffsetFactor: -2,
  polygonOffsetUnits: -LAYER_HEIGHT * LAYERS,
}

/** Device pixels from one hatch line to the next. */
const HATCH_DISTANCE = 10
/** A whole and even surface, whatever it is cut through. All share one program: none is compiled during a push. */
const CUT_FACE = {
  cutplanes: null,
  side: FrontSide,
  depthTest: true,
  depthWrite: true,
  // It lies before a face of the model in the same plane.
  polygonOffset: true,
  polygonOffsetFactor: -1,
  transparent: false,
  opacity: 1,
  alphaTest: 0,
  metal: false,
  vertexColors: false,
  map: null,
  bumpMap: null,
  normalMap: null,
  alphaMap: null,
  specularMap: null,
  decals: null,
}

/** What cuts are closed with: for each material a hatched one of the same colour. */
export class CapMaterials {
  private readonly made = new Map<PhongMaterial, PhongMaterial>()

  constructor(private readonly engine: Viewer3DImpl) {}

  /** For each new cut: the tint may have changed since, and what the engine draws beside colours. */
  refresh(): void {
    for (const material of this.made.values()) {
      tint(material)
      this.engine.renderer().applyMRTFlags(material)
    }
  }

  of(source: PhongMaterial): PhongMaterial {
    const known = this.made.get(source)
    if (known) return known
    const material = this.engine.matman().cloneMaterial(source)
    Object.assign(material, CUT_FACE)
    material.polygonOffsetUnits = -1 - LAYER_HEIGHT * (this.made.size % LAYERS)
    material.hatchParams = new Vector2(Math.tan(((source.id + 2) * Math.PI) / 8), HATCH_DISTANCE)
    tint(material)
    this.made.set(source, material)
    return material
  }

  clear(): void {
    for (const material of this.made.values()) material.dispose()
    this.made.clear()
  }
}

function tint(material: PhongMaterial): void {
  const { r, g, b } = hatchTint.tintColor
  material.hatchTintColor.setRGB(r, g, b)
  material.hatchTintIntensity = hatchTint.tintIntensity
}
