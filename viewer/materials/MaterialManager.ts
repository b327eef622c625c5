import { stderr } from '../foundation/stderr'
import { DoubleSide, type Side, Texture, type Vector3, Vector4 } from '../foundation/three'
import type { Lighting } from '../render/LightingState'
import { OmbrelMaterial } from '../render/ombrel/OmbrelMaterial'
import { PhongMaterial } from '../render/PhongMaterial'
import type { ViewerMaterial } from '../render/ViewerMaterial'
import { type DrawingData, drawingOf } from '../scene/DrawingData'
import type { JovBufferGeometry } from '../scene/JovBufferGeometry'
import type { PackageData } from '../scene/PackageData'
import type { RenderModel } from '../scene/RenderModel'
import type { LineMaterialOptions } from '../shared/drawing'
import { type AnyPhong, guessReflection, scaleRelief } from './adaptToShading'
import { convertPackage } from './convertPackage'
import { fallbackMaterial } from './convertSimplePhong'
import { DrawingMaterials, type PixelScale } from './DrawingMaterials'
import { EnvironmentSlot } from './EnvironmentSlot'
import { CreateCubeMapFromColors, type EnvironmentMap, evenLight } from './environmentMaps'
import type { MaterialHost } from './MaterialHost'
import { OwnedTable, type Owner } from './OwnedTable'
import type { PackageMaterial } from './PackageMaterial'
import { TextureCache, withEmptyTextures } from './TextureCache'

/** The materials of a viewer, those of its models and its own, with their textures, light and cut planes. */
export class MaterialManager {
  /** Some material is the simple version of a library material. */
  hasOmbrel = false
  /** Device pixels that a unit of the model takes on the screen. */
  pixelsPerUnit = 1
  readonly defaultMaterial = fallbackMaterial()
  private renderOmbrel = true
  private readonly materials = new OwnedTable<ViewerMaterial>()
  /** Take part in cut planes, but not in the lighting. */
  private readonly materialsNonHDR = new OwnedTable<ViewerMaterial>()
  private readonly drawings: DrawingMaterials
  private readonly adapted = new WeakSet<ViewerMaterial>()
  /** They stand in for what is two-sided already. */
  private readonly twins = new WeakSet<ViewerMaterial>()
  private readonly textures = new TextureCache(() => this.host.renderer().getMaxAnisotropy())
  private readonly radiance = new EnvironmentSlot(
    (environment) => this.light({ environment }),
    (error) => this.reportEnvironment(error),
    // Materials have the same programs with it as with the one that comes.
    evenLight,
  )
  private readonly irradiance = new EnvironmentSlot(
    (irradiance) => this.light({ irradiance }),
    (error) => this.reportEnvironment(error),
    // Most presets have no lamps: on a slow line the model would be black.
    evenLight,
  )
  /** All materials refer to this one list. */
  private readonly cutplanes: Vector4[] = []
  /** Sides that materials showed before a cut. */
  private readonly sidesBefore = new WeakMap<ViewerMaterial, Side>()

  constructor(private readonly host: MaterialHost) {
    this.drawings = new DrawingMaterials(host, this.materials)
    this.defaultMaterial.reflectivity = 0
    this.addMaterial('__defaultMaterial__', this.defaultMaterial)
  }

  /** May run twice. Answers that arrive later change nothing. */
  dtor(): void {
    this.cleanup()
    this.radiance.set(null)
    this.irradiance.set(null)
  }

  // --- Models -----------------------------------------------------------------------------------------------

  /** For models that are loaded from now on: library materials are drawn as such where a package has them. */
  setRenderOmbrel(value: boolean): void {
    this.renderOmbrel = value
  }

  /** Answers how many materials the package has, without their decals. */
  convertMaterials(data: PackageData): number {
    const converted = convertPackage(data, this.renderOmbrel)
    for (const { id, material, isOmbrel } of converted) this.addMaterial(id, material, isOmbrel, data)
    const materials = this.materials.of(data)
    this.host
      .glrenderer()
      .prepare(
        [...materials, ...materials.filter(isTextured).flatMap((material) => dressed(material, data))],
        true,
      )
    return converted.filter(({ material }) => !material.isDecal).length
  }

  /** Links what nearly every building is drawn with, while its package is on its way. */
  prepareUsual(): void {
    const plain = this.defaultMaterial
    const textured = Object.assign(plain.clone(), { map: new Texture(), alphaTest: 0.01 })
    this.host.glrenderer().prepare([plain, textured], true)
  }

  findMaterial(data: Owner, name: string): ViewerMaterial {
    const material = this.materials.get(data, name)
    if (!material) stderr(`Unknown material ${name}. Using default.`)
    return material ?? this.defaultMaterial
  }

  /** With their decals. */
  materialsOf(data: PackageData): ViewerMaterial[] {
    return this.materials.of(data)
  }

  loadTextures(data: PackageData): void {
    for (const material of this.materialsOf(data)) this.loadTexture(material, data)
  }

  loadTexture(material: ViewerMaterial, data: PackageData): void {
    if ('textureMaps' in material) this.textures.load(material as PackageMaterial, data)
  }

  /** At the start of every frame: textures that have arrived come into use. */
  updateMaterials(): void {
    if (this.textures.update()) this.host.redraw()
  }

  /** Releases the materials and textures of a package, or all of them. */
  cleanup(data?: PackageData | null): void {
    const owner = data ?? undefined
    this.textures.remove(owner)
    this.drawings.remove(owner as DrawingData | undefined)
    for (const material of [...this.materials.remove(owner), ...this.materialsNonHDR.remove(owner)]) {
      material.dispose()
    }
  }

  // --- Single materials -------------------------------------------------------------------------------------

  /** Registers a material that takes the viewer's lighting. Those of the viewer itself have no owner. */
  addMaterial(name: string, material: ViewerMaterial, skipHeuristics = false, owner: Owner = null): void {
    this.hasOmbrel ||= Boolean((material as AnyPhong).nuvexType?.includes('Ombrel'))
    if (material instanceof PhongMaterial && !this.adapted.has(material)) {
      this.adapted.add(material)
      if (!skipHeuristics) guessReflection(material)
      scaleRelief(material)
    }
    material.takesLighting = true
    material.cutplanes = this.cutplanes
    if (this.cutplanes.length > 0) this.openSides(material)
    if (material.side === DoubleSide && !this.twins.has(material)) this.host.renderer().toggleTwoSided(true)
    this.host.renderer().applyMRTFlags(material)
    this.materials.set(owner, name, material)
    const { twoSided } = material
    if (!twoSided) return
    this.twins.add(twoSided)
    this.addMaterial(`${name}|twoSided`, twoSided, true, owner)
  }

  /** Registers a material that takes part in the cut planes alone. */
  addMaterialNonHDR(name: string, material: ViewerMaterial, owner: Owner = null): void {
    material.cutplanes = this.cutplanes
    this.materialsNonHDR.set(owner, name, material)
  }

  /** The material itself stays with its owner. */
  removeMaterialNonHDR(name: string, owner: Owner = null): void {
    this.materialsNonHDR.delete(owner, name)
  }

  /** A copy that belongs to the caller. It takes part in the lighting and the cut planes like the original. */
  cloneMaterial<Kind extends ViewerMaterial>(material: Kind): Kind {
    const copy = material.clone()
    if (this.adapted.has(material)) this.adapted.add(copy)
    this.host.renderer().applyMRTFlags(copy)
    return copy
  }

  applyGeometryFlagsToMaterial(material: ViewerMaterial, geometry: JovBufferGeometry): void {
    const { color, uv } = geometry.attributes
    if (color && !material.vertexColors) {
      material.vertexColors = true
      material.needsUpdate = true
    }
    if (uv?.isPattern && material instanceof PhongMaterial) usePatternAsRelief(material)
  }

  /** Moves faces back a little, so that their outlines lie before them. */
  togglePolygonOffset(isOn: boolean): void {
    for (const material of this.materials.all()) {
      if (!(material instanceof PhongMaterial || material instanceof OmbrelMaterial)) continue
      material.polygonOffset = true
      material.polygonOffsetFactor = isOn ? 1 : 0
      material.polygonOffsetUnits = isOn ? 1 : 0
      material.needsUpdate = true
    }
  }

  /** After the render context has changed what it draws beside colours. */
  toggleMRTSetting(): void {
    for (const material of this.materials.all()) this.host.renderer().applyMRTFlags(material)
  }

  updatePixelScale(scale: PixelScale): void {
    this.pixelsPerUnit = scale.pixelsPerUnit
    this.drawings.setPixelScale(scale)
  }

  /** Whether drawings are seen aslant. */
  showDrawingsInSpace(isInSpace: boolean): void {
    this.drawings.setInSpace(isInSpace)
  }

  // --- Drawings ---------------------------------------------------------------------------------------------

  /** Answers the key for `findMaterial`. Lines that belong to no drawing have no layers. */
  create2DMaterial(
    data: DrawingData | null,
    options: LineMaterialOptions,
    isIdMaterial = false,
    isSelectionMaterial = false,
  ): string {
    const variant = isIdMaterial ? 'id' : isSelectionMaterial ? 'selection' : undefined
    return this.drawings.create(data, options, variant)
  }

  /** Dims all viewports but one; 0 dims none. */
  updateViewportId(viewportId: number): void {
    this.drawings.setViewport(viewportId)
  }

  /** Comes before the drawing's first material. */
  initLayersTexture(model: RenderModel): void {
    this.drawings.addLayers(drawingOf(model))
  }

  /** The indices in the file, and the layer numbers in the mask, of the drawing that came last. */
  get layersMap(): ReadonlyMap<number, number> | undefined {
    return this.drawings.current?.layersMap
  }

  /** By the indices in the file. */
  setLayerVisible(indices: Iterable<number>, visible: boolean): void {
    this.drawings.setLayerVisible(indices, visible)
  }

  isLayerVisible(index: number): boolean {
    return this.drawings.isLayerVisible(index)
  }

  /** By the number that the drawing's vertices have. */
  isLayerNumberVisible(data: DrawingData, number: number): boolean {
    return this.drawings.isLayerNumberVisible(data, number)
  }

  /** Answers what draws the drawing's selected objects, and nothing else. */
  init2DSelectionMaterial(model: RenderModel): ViewerMaterial {
    return this.drawings.addSelection(drawingOf(model))
  }

  highlightObject2D(dbId: number, value: boolean, model?: RenderModel): void {
    this.drawings.highlight(dbId, value, model && drawingOf(model))
  }

  // --- Light ------------------------------------------------------------------------------------------------

  /** The environment that was asked for last. It may still be on its way. */
  get reflectionCube(): EnvironmentMap | null {
    return this.radiance.wanted
  }

  get irradianceMap(): EnvironmentMap | null {
    return this.irradiance.wanted
  }

  /** Colours run from 0 to 1. */
  setCubeMapFromColors(top: Vector3, bottom: Vector3): EnvironmentMap {
    const map = CreateCubeMapFromColors(top, bottom)
    map.isBgColor = true
    this.radiance.set(map)
    return map
  }

  /** Without a file the background's colours light the model. `exposure` is log2, as for all that follow. */
  setCubeMap(path: string | null, exposure = 0): EnvironmentMap {
    if (path) return this.radiance.load(path, exposure)
    return this.setCubeMapFromColors(this.host.clearColorTop, this.host.clearColorBottom)
  }

  setIrradianceMap(path: string | null, exposure = 0): EnvironmentMap | null {
    if (path) return this.irradiance.load(path, exposure)
    this.irradiance.set(null)
    return null
  }

  setTonemapMethod(toneMap: Lighting['toneMap']): void {
    this.host.glrenderer().lighting.change({ toneMap })
  }

  setTonemapExposureBias(exposureBias: number): void {
    this.host.glrenderer().lighting.change({ exposureBias })
  }

  setEnvExposure(environmentExposure: number): void {
    this.host.glrenderer().lighting.change({ environmentExposure })
  }

  /** Radians about the vertical axis. */
  setEnvRotation(environmentRotation: number): void {
    this.host.glrenderer().lighting.change({ environmentRotation })
  }

  private light(maps: Partial<Lighting>): void {
    this.host.glrenderer().lighting.change(maps)
    this.host.redraw()
  }

  private reportEnvironment(error: unknown): void {
    console.warn('The environment that lights the model is missing.', error)
    this.host.environmentFailed()
  }

  // --- Cut planes -------------------------------------------------------------------------------------------

  getCutPlanes(): Vector4[] {
    return [...this.cutplanes]
  }

  /** The list itself, for those who only read it. */
  getCutPlanesRaw(): readonly Vector4[] {
    return this.cutplanes
  }

  /**
   * Links the programs for a cut by so many planes before it comes. Else the picture would stand still then. Answers a
   * material for each new one, with planes that cut everything away.
   */
  prepareCut(count: number): ViewerMaterial[] {
    const cut = { cutplanes: Array.from({ length: count }, () => new Vector4(0, 0, 0, 1)), side: DoubleSide }
    const surfaces = this.materials.all().filter(({ takesLighting }) => takesLighting)
    return this.host.glrenderer().prepare(
      surfaces.map((material) => Object.assign(material.clone(), cut)),
      true,
    )
  }

  /** World space; what lies on the positive side of a plane is cut away. */
  setCutPlanes(planes: readonly Vector4[] | null = []): void {
    const copies = (planes ?? []).map((plane) => plane.clone())
    const [wasCut, isCut] = [this.cutplanes.length > 0, copies.length > 0]
    this.cutplanes.splice(0, this.cutplanes.length, ...copies)
    if (isCut === wasCut) return
    const materials = this.materials.all()
    for (const material of materials) {
      if (isCut) this.openSides(material)
      else this.closeSides(material)
    }
    const isTwoSided = materials.some((material) => material.side === DoubleSide && !this.twins.has(material))
    this.host.renderer().toggleTwoSided(isTwoSided)
  }

  /** Whoever looks into a cut object sees the backs of its faces. */
  private openSides(material: ViewerMaterial): void {
    if (material.side === DoubleSide) return
    this.sidesBefore.set(material, material.side)
    material.side = DoubleSide
    material.needsUpdate = true
  }

  private closeSides(material: ViewerMaterial): void {
    const side = this.sidesBefore.get(material)
    if (side === undefined) return
    this.sidesBefore.delete(material)
    material.side = side
    material.needsUpdate = true
  }
}

/** A material as it will be with its textures: that takes other programs. Geometry may turn a pattern into relief. */
function dressed(material: PackageMaterial, data: PackageData): ViewerMaterial[] {
  const flat = withEmptyTextures(material, data) as PackageMaterial & AnyPhong
  if (!flat.map || flat.bumpMap || !showsPatterns(flat)) return [flat]
  return [flat, Object.assign(flat.clone(), { bumpMap: flat.map })]
}

function isTextured(material: ViewerMaterial): material is PackageMaterial {
  return ((material as Partial<PackageMaterial>).textureMaps?.size ?? 0) > 0
}

/** Library materials have a relief of their own or none, and without a depth there is nothing to see. */
function showsPatterns({ nuvexType, bumpScale }: AnyPhong): boolean {
  return !nuvexType && Boolean(bumpScale)
}

/** A pattern that repeats, such as bricks, stands out of the surface as well, whether its picture is there or not. */
function usePatternAsRelief(material: AnyPhong): void {
  const { map, bumpMap, textureMaps } = material
  if (!showsPatterns(material)) return
  const ref = textureMaps?.get('map')
  if (ref && !textureMaps?.has('bumpMap')) textureMaps?.set('bumpMap', ref)
  if (map && !bumpMap) {
    material.bumpMap = map
    material.needsUpdate = true
  }
}
