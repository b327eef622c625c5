/*
 * Declares types only: what the engine may ask of the things it draws with, and what they may ask
 * of it. The renderer has to be made first, because the shadow and the reflection take it at
 * creation and the render context takes it in `init`. The materials get an owner instead, through
 * which they reach the context and the renderer when they need them. Environment rotation, tone
 * mapping and clear colours have setters on more than one part, and nothing in these types passes
 * a value on, so whoever changes one has to tell each part concerned.
 */
import type { Color, Light, Scene, Vector3, Vector4 } from '../foundation/three'
import type { UnifiedCamera } from '../navigation/UnifiedCamera'
import type { EnvironmentCube } from '../render/LightingState'
import type { RenderContextSettings } from '../render/RenderContextSettings'
import type { RenderTarget } from '../render/RenderTarget'
import type { GeometryReleaser } from '../scene/GeometryList'
import type { JovBufferGeometry } from '../scene/JovBufferGeometry'
import type { PackageData } from '../scene/PackageData'
import type { RenderBatch } from '../scene/RenderBatch'
import type { SceneMaterial } from '../scene/SceneMaterial'
import type { OverlayScene } from './Overlays'

/**
 * The main pass, the shadow and the reflection accept the same union, so one batch can be handed
 * to each of them in turn.
 */
type Drawable = Scene | RenderBatch

/** What the engine drives, as far as it uses it. Tests hand it parts that write down what they are told. */
export interface EngineParts {
  createRenderer(canvas: HTMLCanvasElement, onRestored: () => void): EngineRenderer
  /**
   * Comes without a renderer or a size; `init` brings both, so that call belongs before any
   * drawing.
   */
  createRenderContext(): EngineRenderContext
  createMaterials(host: MaterialOwner): EngineMaterials
  createShadow(renderer: EngineRenderer): EngineShadow
  createReflection(renderer: EngineRenderer, width: number, height: number): EngineReflection
}

export interface EngineRenderer extends GeometryReleaser {
  /** Gives up the GPU with all that is on it. */
  dispose(): void
}

export interface EngineRenderContext {
  settings: RenderContextSettings
  init(renderer: EngineRenderer, width: number, height: number): void
  setSize(width: number, height: number): void
  cleanup(): void
  beginScene(scene: Scene, camera: UnifiedCamera, lights: Light[], needClear: boolean): void
  /**
   * The three flags are independent: `renderScenePart(scene, false, false, true)` asks for ids
   * alone.
   */
  renderScenePart(scene: Drawable, color: boolean, normalDepth: boolean, ids: boolean): void
  renderOverlays(overlays: Iterable<OverlayScene>, lights: Light[]): void
  clearAllOverlays(): void
  overlayUpdate(timeStamp: number): boolean
  composeFinalFrame(skipAOPass?: boolean): void
  presentBuffer(): void
  getColorTarget(): RenderTarget
  idAtPixel(x: number, y: number): number
  rolloverObjectViewport(x: number | null, y: number | null, dbIds?: number[]): boolean
  initPostPipeline(useSAO: boolean, useFXAA: boolean): void
  toggleCelShading(on: boolean): void
  toggleEnvMapBackground(on: boolean): void
  setClearColors(top: Vector3, bottom: Vector3): void
  setCubeMap(cube: EnvironmentCube | null): void
  /**
   * Radians, so a quarter turn is about 1.571. The materials and the reflection have the same
   * setter, but only the context can be asked for the value.
   */
  setEnvRotation(radians: number): void
  getEnvRotation(): number
  setAOOptions(radius?: number, intensity?: number): void
  getAORadius(): number
  getAOIntensity(): number
  setTonemapExposureBias(bias: number): void
  getExposureBias(): number
  setTonemapMethod(method: number): void
  getToneMapMethod(): number
  /**
   * For a model in millimetres this is 0.001, for one in metres 1.
   */
  setUnitScale(metersPerUnit: number): void
}

/** What the materials ask of the engine. */
export interface MaterialOwner {
  /**
   * A method and not a field, so the materials get the context that the owner has at the time of
   * the call.
   */
  renderer(): EngineRenderContext
  glrenderer(): EngineRenderer
  invalidate(needsClear: boolean, needsRender?: boolean, overlayDirty?: boolean): void
  /** The surroundings of the current light preset can't be loaded. */
  environmentFailed(): void
  clearColorTop: Vector3
  clearColorBottom: Vector3
}

export interface EngineMaterials {
  hasOmbrel: boolean
  /** The environment's cube, or one made of the background colours. */
  reflectionCube: (EnvironmentCube & { isBgColor?: boolean }) | null
  dtor(): void
  updateMaterials(): void
  convertMaterials(data: PackageData): number
  loadTextures(data: PackageData): void
  /**
   * The package may be null but the answer, by its type, may not, so callers use it without a
   * check.
   */
  findMaterial(data: PackageData | null, name: string): SceneMaterial
  addMaterial(name: string, material: SceneMaterial, skipHeuristics?: boolean, owner?: PackageData): void
  addMaterialNonHDR(name: string, material: SceneMaterial, owner?: PackageData): void
  cloneMaterial<M extends SceneMaterial>(material: M, owner?: PackageData): M
  applyGeometryFlagsToMaterial(material: SceneMaterial, geometry: JovBufferGeometry): void
  togglePolygonOffset(on: boolean): void
  toggleMRTSetting(): void
  updatePixelScale(pixelsPerUnit: number): void
  setRenderOmbrel(on: boolean): void
  setCubeMapFromColors(top: Vector3, bottom: Vector3): EnvironmentCube | null
  setCubeMap(path: string | null, exposure: number): EnvironmentCube | null
  setIrradianceMap(path: string | null, exposure: number): EnvironmentCube | null
  setEnvExposure(exposure: number): void
  setEnvRotation(radians: number): void
  setTonemapMethod(method: number): void
  setTonemapExposureBias(bias: number): void
  getCutPlanes(): Vector4[]
  getCutPlanesRaw(): Vector4[]
  setCutPlanes(planes?: Vector4[] | null): void
  cleanup(data?: PackageData): void
}

export interface EngineShadow {
  /**
   * Here `size` comes second, while the reflection's `setTransform` has `upDir` second and `size`
   * last. All of them are Vector3, so the compiler won't notice arguments in the wrong order.
   */
  setTransform(centre: Vector3, size: Vector3, lookDir: Vector3, upDir?: Vector3): void
  renderIntoShadow(scene: Drawable): void
  postprocess(): void
  renderShadow(camera: UnifiedCamera, target?: RenderTarget): void
  clear(): void
  isValid(): boolean
  setColor(color: Color): void
  setAlpha(alpha: number): void
  getDepthMaterial(): SceneMaterial
  dispose(): void
}

export interface EngineReflection {
  outTarget: RenderTarget
  setTransform(centre: Vector3, upDir: Vector3, size: Vector3): void
  setSize(width: number, height: number): void
  updateCamera(camera: UnifiedCamera): void
  isGroundCulled(): boolean
  renderIntoReflection(scene: Drawable): void
  postprocess(camera: UnifiedCamera): void
  /**
   * The target is required here, whereas `renderShadow` can be called without one.
   */
  renderReflection(camera: UnifiedCamera, target: RenderTarget): void
  clear(): void
  setClearColors(top: Vector3, bottom: Vector3): void
  toggleEnvMapBackground(on: boolean): void
  setEnvRotation(radians: number): void
  setColor(color: Color): void
  setAlpha(alpha: number): void
  /**
   * The parts are ended by different names: `dispose` for the renderer and the shadow, `cleanup`
   * for the context and this one, `dtor` for the materials.
   */
  cleanup(): void
}
