import type { ExtensionEngine } from '../../../engine/ExtensionEngine'
import { FrontSide, Vector2 } from '../../../foundation/three'
import { PhongMaterial } from '../../../render/PhongMaterial'
import type { ViewerMaterial } from '../../../render/ViewerMaterial'
import type { RenderModel } from '../../../scene/RenderModel'
import { hatchTint } from './hatchTint'

/**
 * Where two objects overlap, both surfaces lie in the plane. Each material has its layer there, or the two would show
 * through each other in specks and patches.
 */
const LAYERS = 32
/** In the smallest steps of a depth buffer. */
const LAYER_HEIGHT = 3
/** In the depth that the plane gains over a pixel: GPUs move corners by up to 1/32 of one. */
const LAYER_SLOPE = 1 / 16
/** Before all of them. */
export const TOP_LAYER = {
  polygonOffset: true,
  polygonOffsetFactor: -2 - LAYER_SLOPE * LAYERS,
  polygonOffsetUnits: -LAYER_HEIGHT * LAYERS,
}

/** Device pixels from one hatch line to the next. */
const HATCH_DISTANCE = 10
/** A whole and even surface, whatever it is cut through. */
const CUT_FACE = {
  cutplanes: null,
  side: FrontSide,
  depthTest: true,
  depthWrite: true,
  polygonOffset: true,
  transparent: false,
  opacity: 1,
  alphaTest: 0,
  vertexColors: false,
  decals: null,
}

/** What cuts are closed with: for each material a hatched one of the same colour. */
export class CapMaterials {
  private readonly made = new Map<ViewerMaterial, ViewerMaterial>()

  constructor(private readonly engine: ExtensionEngine) {}

  /** For each new cut: the tint may have changed since, and what the engine draws beside colours. */
  refresh(): void {
    for (const material of this.made.values()) {
      tint(material)
      this.engine.renderer().applyMRTFlags(material)
    }
  }

  /** Links a program for each kind of material. Otherwise the first pushes would wait for those that only they need. */
  prepare(models: readonly RenderModel[]): void {
    if (this.made.size > 0) return
    const { engine } = this
    const materials = models.flatMap((model) => engine.matman().materialsOf(model.getData()))
    const kinds = new Map(materials.map((material) => [Object.keys(material.defines).join(), material]))
    engine.glrenderer().prepare(Array.from(kinds.values(), (material) => this.of(material)))
  }

  of(source: ViewerMaterial): ViewerMaterial {
    const known = this.made.get(source)
    if (known) return known
    const material = this.engine.matman().cloneMaterial(source)
    Object.assign(material, CUT_FACE, Object.fromEntries(material.mapNames.map((name) => [name, null])))
    if (material instanceof PhongMaterial) material.metal = false
    const layer = this.made.size % LAYERS
    // Also the lowest one lies before a face of the model in the same plane.
    material.polygonOffsetFactor = -1 - LAYER_SLOPE * layer
    material.polygonOffsetUnits = -1 - LAYER_HEIGHT * layer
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

function tint(material: ViewerMaterial): void {
  const { r, g, b } = hatchTint.tintColor
  material.hatchTintColor.setRGB(r, g, b)
  material.hatchTintIntensity = hatchTint.tintIntensity
}
