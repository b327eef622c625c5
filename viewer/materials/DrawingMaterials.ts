import { DoubleSide, NoBlending, type Texture } from '../foundation/three'
import { ShaderMaterial } from '../render/ShaderMaterial'
import { LineShader } from '../render/shaders/lineShader'
import type { ViewerMaterial } from '../render/ViewerMaterial'
import type { DrawingData } from '../scene/DrawingData'
import type { LineMaterialOptions } from '../shared/drawing'
import { ByteMask } from './ByteMask'
import { loadTextureWithSecurity, resizeImage } from './loadTexture'
import type { MaterialHost } from './MaterialHost'
import type { OwnedTable } from './OwnedTable'

/** Draws ids alone, or selected objects alone, in place of everything in its own colours. */
export type LineVariant = 'id' | 'selection'

interface Masks {
  layers: ByteMask
  /** From the end of the load on. */
  selection?: ByteMask
}

class LineMaterial2D extends ShaderMaterial<typeof LineShader.uniforms> {
  constructor(private readonly modelScale: number) {
    super(LineShader, { transparent: true, depthTest: false, depthWrite: false, side: DoubleSide })
  }

  /** Device pixels in a unit of the world. */
  setPixelScale(pixelsPerUnit: number): void {
    const scale = pixelsPerUnit * this.modelScale
    this.uniforms.pixelsPerUnit.value = scale
    this.uniforms.aaRange.value = 0.5 / scale
  }
}

/**
 * What drawings are painted with. Meshes with the same kinds of shapes share a material. Which layers are shown and
 * which objects are selected stands in masks, so that no vertex changes for them.
 */
export class DrawingMaterials {
  private pixelsPerUnit = 1
  private viewportId = 0
  private readonly masks = new Map<DrawingData, Masks>()

  constructor(
    private readonly host: MaterialHost,
    private readonly table: OwnedTable<ViewerMaterial>,
  ) {}

  /** Answers the key. Without a drawing, nothing can switch the lines off. */
  create(data: DrawingData | null, options: LineMaterialOptions, variant?: LineVariant): string {
    const key = keyOf(data, options, variant)
    if (this.table.get(data, key)) return key
    const material = new LineMaterial2D(options.modelScale || 1)
    material.setPixelScale(this.pixelsPerUnit)
    material.uniforms.viewportId.value = this.viewportId
    if (variant === 'id') {
      material.defines.ID_COLOR = 1
      material.blending = NoBlending
    }
    if (variant === 'selection') material.defines.SELECTION_RENDERER = 1
    if (!options.skipEllipticals) material.defines.HAS_ELLIPTICALS = 1
    if (!options.skipCircles) material.defines.HAS_CIRCLES = 1
    if (!options.skipTriangleGeoms) material.defines.HAS_TRIANGLE_GEOMS = 1
    const masks = data && this.masks.get(data)
    if (masks) {
      material.defines.HAS_LAYERS = 1
      material.uniforms.tLayerMask.value = masks.layers.texture
    }
    this.table.set(data, key, material)
    this.host.renderer().applyMRTFlags(material)
    const address = options.image?.dataURI
    if (data && address) this.loadImage(data, key, material, address)
    return key
  }

  private loadImage(data: DrawingData, key: string, material: LineMaterial2D, address: string): void {
    const texture: Texture = loadTextureWithSecurity(address, data.basePath, () => {
      if (this.table.get(data, key) !== material) return
      if (texture.image instanceof HTMLImageElement) texture.image = resizeImage(texture.image)
      material.addEventListener('dispose', () => texture.dispose())
      material.uniforms.tRaster.value = texture
      material.defines.HAS_RASTER_QUADS = 1
      material.needsUpdate = true
      this.host.redraw()
    })
  }

  /** All layers begin visible. */
  addLayers(data: DrawingData): void {
    const layers = new ByteMask(256, 256)
    layers.fill(data.layerCount)
    this.masks.set(data, { layers })
  }

  remove(data: DrawingData): void {
    const masks = this.masks.get(data)
    masks?.layers.texture.dispose()
    masks?.selection?.texture.dispose()
    this.masks.delete(data)
  }

  // --- What changes while they are drawn ----------------------------------------------------------------------

  /** Device pixels in a unit of the world. */
  setPixelScale(pixelsPerUnit: number): void {
    this.pixelsPerUnit = pixelsPerUnit
    for (const material of this.all()) material.setPixelScale(pixelsPerUnit)
  }

  private all(): LineMaterial2D[] {
    return this.table.all().filter((material) => material instanceof LineMaterial2D)
  }
}

function keyOf(data: DrawingData | null, options: LineMaterialOptions, variant?: LineVariant): string {
  const { image, skipEllipticals, skipCircles, skipTriangleGeoms } = options
  return [
    '__lineMaterial__',
    image && `image:${image.name}`,
    variant,
    skipEllipticals && 'skipEllipticals',
    skipCircles && 'skipCircles',
    skipTriangleGeoms && 'skipTriangleGeoms',
    data?.basePath,
  ]
    .filter((part) => part !== undefined && part !== false)
    .join('|')
}
