import { DoubleSide, NoBlending } from '../foundation/three'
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

/** What a drawing's materials know of it beside the vertices. */
interface Masks {
  /** By the renderer's numbers of layers. */
  layers: ByteMask
  /** By the ids of objects. */
  selected?: ByteMask
}

const LAYER_SIDE = 256
/** Objects in a row of their mask, and most of its rows: ids in a picture have three bytes. */
const OBJECTS_PER_ROW = 4096

/** How large the picture is, and a unit of the world in it, in device pixels. */
export interface PixelScale {
  pixelsPerUnit: number
  deviceWidth: number
  deviceHeight: number
}

class StrokeMaterial extends ShaderMaterial<typeof LineShader.uniforms> {
  constructor(private readonly owner: Pick<DrawingData, 'modelScale'>) {
    super(LineShader, { transparent: true, depthTest: false, depthWrite: false, side: DoubleSide })
    // Strokes cover each other in their order, whichever way they turn.
    this.forceSinglePass = true
    // A plan may lie on the very floor that it shows.
    this.polygonOffset = true
    this.polygonOffsetFactor = this.polygonOffsetUnits = -2
  }

  /** In space, what stands before a sheet hides it. */
  setInSpace(isInSpace: boolean): void {
    this.depthTest = isInSpace
    if (isInSpace) this.defines.IN_SPACE = 1
    else delete this.defines.IN_SPACE
    this.needsUpdate = true
  }

  setPixelScale({ pixelsPerUnit, deviceWidth, deviceHeight }: PixelScale): void {
    const scale = pixelsPerUnit * this.owner.modelScale
    this.uniforms.deviceWidth.value = deviceWidth
    this.uniforms.deviceHeight.value = deviceHeight
    this.uniforms.pixelsPerUnit.value = scale
    this.uniforms.aaRange.value = 0.5 / scale
  }
}

/**
 * What drawings are painted with. Meshes with the same kinds of shapes share a material. Which layers are shown and
 * which objects are selected stands in masks, so that neither costs a new vertex or program. Without a name, a drawing
 * is the one that came last.
 */
export class DrawingMaterials {
  private pixelScale: PixelScale = { pixelsPerUnit: 1, deviceWidth: 0, deviceHeight: 1 }
  private viewportId = 0
  private isInSpace = false
  private readonly materials = new Set<StrokeMaterial>()
  private readonly masks = new Map<DrawingData, Masks>()

  constructor(
    private readonly host: MaterialHost,
    private readonly table: OwnedTable<ViewerMaterial>,
  ) {}

  /** Answers the key. Lines that belong to no drawing have no layers, and may lie anywhere in space. */
  create(data: DrawingData | null, options: LineMaterialOptions, variant?: LineVariant): string {
    const key = keyOf(data, options, variant)
    if (this.table.get(data, key)) return key
    const material = new StrokeMaterial(data ?? { modelScale: options.modelScale || 1 })
    const { defines, uniforms } = material
    material.setPixelScale(this.pixelScale)
    uniforms.viewportId.value = this.viewportId
    if (variant === 'id') {
      defines.ID_COLOR = 1
      material.blending = NoBlending
    }
    if (variant === 'selection') defines.SELECTION_RENDERER = 1
    if (!options.skipEllipticals) defines.HAS_ELLIPTICALS = 1
    if (!options.skipCircles) defines.HAS_CIRCLES = 1
    if (!options.skipTriangleGeoms) defines.HAS_TRIANGLE_GEOMS = 1
    const masks = data && this.masks.get(data)
    if (!data) defines.IN_SPACE = 1
    if (masks) {
      material.setInSpace(this.isInSpace)
      defines.HAS_LAYERS = 1
      uniforms.tLayerMask.value = masks.layers.texture
    }
    this.table.set(data, key, material)
    this.materials.add(material)
    material.addEventListener('dispose', () => this.materials.delete(material))
    this.host.renderer().applyMRTFlags(material)
    const address = options.image?.dataURI
    if (address) this.loadImage(data, key, material, address)
    return key
  }

  /** The quad of an image is not drawn before there is something to see. */
  private loadImage(data: DrawingData | null, key: string, material: StrokeMaterial, address: string): void {
    const texture = loadTextureWithSecurity(address, data?.trustedUrl ?? '', () => {
      if (this.table.get(data, key) !== material) return
      if (texture.image instanceof HTMLImageElement) texture.image = resizeImage(texture.image)
      material.addEventListener('dispose', () => texture.dispose())
      material.uniforms.tRaster.value = texture
      material.defines.HAS_RASTER_QUADS = 1
      material.needsUpdate = true
      this.host.redraw()
    })
  }

  setPixelScale(pixelScale: PixelScale): void {
    this.pixelScale = pixelScale
    for (const material of this.materials) material.setPixelScale(pixelScale)
  }

  /** Whether drawings are seen aslant, as over a building: each line is then measured where it is. */
  setInSpace(isInSpace: boolean): void {
    if (isInSpace === this.isInSpace) return
    this.isInSpace = isInSpace
    for (const material of this.materials) {
      // Lines that belong to no drawing stay in space.
      if (material.defines.HAS_LAYERS) material.setInSpace(isInSpace)
    }
  }

  /** Dims all other viewports; 0 dims none. */
  setViewport(viewportId: number): void {
    this.viewportId = viewportId
    for (const { uniforms } of this.materials) uniforms.viewportId.value = viewportId
    this.host.redraw()
  }

  // --- Layers and selected objects ----------------------------------------------------------------------------

  get current(): DrawingData | undefined {
    return [...this.masks.keys()].at(-1)
  }

  /** All layers begin visible. Comes before the drawing's first material. */
  addLayers(data: DrawingData): void {
    this.masks.set(data, { layers: new ByteMask(LAYER_SIDE, LAYER_SIDE, data.layerCount) })
  }

  /** `indices` are those of the file. */
  setLayerVisible(indices: Iterable<number>, visible: boolean): void {
    const { current } = this
    if (!current) return
    let isChange = false
    for (const index of indices) {
      const number = current.layersMap.get(index)
      if (number !== undefined && this.layersOf(current).set(number, visible)) isChange = true
    }
    if (isChange) this.host.redraw()
  }

  isLayerVisible(index: number): boolean {
    const { current } = this
    const number = current?.layersMap.get(index)
    return current !== undefined && number !== undefined && this.layersOf(current).has(number)
  }

  /** By the number in the mask, as the drawing's vertices have it. */
  isLayerNumberVisible(data: DrawingData, number: number): boolean {
    return this.layersOf(data).has(number)
  }

  /** As soon as the largest id is known. Answers what draws the selected objects of the drawing. */
  addSelection(data: DrawingData): ViewerMaterial {
    const rowCount = 2 ** Math.ceil(Math.log2((data.maxObjectNumber + 1) / OBJECTS_PER_ROW))
    const rows = Math.min(Math.max(rowCount, 1), OBJECTS_PER_ROW, this.host.glrenderer().getMaxTextureSize())
    const selected = new ByteMask(OBJECTS_PER_ROW, rows)
    const masks = this.masks.get(data)
    masks?.selected?.texture.dispose()
    if (masks) masks.selected = selected
    const key = this.create(data, { modelScale: data.modelScale }, 'selection')
    const material = this.table.get(data, key) as StrokeMaterial
    material.uniforms.tSelectionTexture.value = selected.texture
    material.uniforms.vSelTexSize.value.set(OBJECTS_PER_ROW, rows)
    return material
  }

  highlight(dbId: number, value: boolean, data = this.current): void {
    const selected = data && this.masks.get(data)?.selected
    if (selected?.set(dbId, value)) this.host.redrawOverlays()
  }

  /** The drawing, or everything, has gone; its materials go with the table. */
  remove(data?: DrawingData): void {
    for (const owner of data ? [data] : [...this.masks.keys()]) {
      const masks = this.masks.get(owner)
      masks?.layers.texture.dispose()
      masks?.selected?.texture.dispose()
      this.masks.delete(owner)
    }
  }

  private layersOf(data: DrawingData): ByteMask {
    return (this.masks.get(data) as Masks).layers
  }
}

function keyOf(data: DrawingData | null, options: LineMaterialOptions, variant?: LineVariant): string {
  const { image, skipEllipticals, skipCircles, skipTriangleGeoms } = options
  const parts = [
    '__lineMaterial__',
    image && `image:${image.name}`,
    variant,
    skipEllipticals && 'skipEllipticals',
    skipCircles && 'skipCircles',
    skipTriangleGeoms && 'skipTriangleGeoms',
    data?.basePath,
  ]
  return parts.filter((part) => typeof part === 'string').join('|')
}
