/*
 * Turns requests about the look of the picture into changes of lights, materials, renderer and
 * ground, then asks for as much drawing as the change needs. Many setters first compare old and
 * new, so that a repeated value costs no new picture. Options of the renderer mostly end in
 * `tellOption`, which also informs listeners. The light keeps two numbers, one for what is on show
 * and one for buildings while a drawing leads, so that a drawing can borrow the light and give it
 * back.
 */
import { type Color, DoubleSide, Vector3, type Vector4 } from '../foundation/three'
import { DefaultLightPreset2d, type LightPreset, LightPresets } from '../materials/lightPresets'
import type { GlimmetWebGLRenderer } from '../render/GlimmetWebGLRenderer'
import type { Lighting } from '../render/LightingState'
import type { Looks } from '../render/LooksState'
import { PhongMaterial } from '../render/PhongMaterial'
import type { ViewContext } from '../render/RenderContext'
import type { RenderModel } from '../scene/RenderModel'
import { CUTPLANES_CHANGE_EVENT, RENDER_OPTION_CHANGED_EVENT } from '../shared/eventNames'
import { applyLightOfFile, applyLightPreset, applyWithoutEnvironment, presetIndex } from './applyLightPreset'
import type { EngineLights } from './EngineLights'
import type { GroundEffects } from './GroundEffects'
import { PickingOperations } from './PickingOperations'

const SELECTED = { color: 0x6699ff, specular: 0x080808, emissive: 0x334c77 }

/** How the engine's picture looks: light, background, ground and cuts, and the colours of what is selected. */
export abstract class AppearanceOperations extends PickingOperations {
  abstract readonly engineLights: EngineLights
  abstract readonly ground: GroundEffects

  /**
   * Without depth writing, the highlight doesn't hide what is drawn after it.
   */
  readonly selectionMaterialBase = new PhongMaterial({ ...SELECTED, depthWrite: false, side: DoubleSide })
  readonly selectionMaterialTop = new PhongMaterial({
    ...SELECTED,
    depthWrite: false,
    opacity: 0.15,
    transparent: true,
  })
  readonly fadeMaterial = withBothSides(
    new PhongMaterial({ opacity: 0.1, transparent: true, reflectivity: 0, depthWrite: false }),
  )
  readonly highlightMaterial = withBothSides(new PhongMaterial(SELECTED))
  progressiveRender = true
  showGhosting = true
  showOverlaysWhileMoving = true
  skipAOWhenMoving = false
  linesHidden = false
  /**
   * No preset has been applied yet. -1 is no row, so a first request for row 0 isn't taken for a
   * repetition.
   */
  private lightIndex = -1
  /** That of buildings, while a drawing is lit by its own. */
  private buildingLight: number | null = null

  abstract glrenderer(): GlimmetWebGLRenderer
  abstract renderer(): ViewContext
  abstract redraw(): void
  abstract redrawOverlays(): void
  abstract sceneUpdated(objectsMoved: boolean): void
  abstract visibilityChanged(): void
  protected abstract fire(type: string): void

  // --- Light -----------------------------------------------------------------------------------------------

  get lights() {
    return this.engineLights.list
  }

  get lightsOn(): boolean {
    return this.engineLights.isOn
  }

  get dir_light1() {
    return this.engineLights.direct
  }

  get amb_light() {
    return this.engineLights.ambient
  }

  initLights(distance: number): void {
    this.engineLights.init(this.camera, distance, this.lightPresetRow())
  }

  toggleLights(on: boolean, forOverlay?: boolean): void {
    this.engineLights.toggle(on, this.lightPresetRow(), forOverlay)
  }

  /**
   * The index goes through `presetIndex` here too, since `resumeLightPreset` may have stored one
   * that was not checked.
   */
  lightPresetRow(): LightPreset {
    return LightPresets[presetIndex(this.lightIndex)]
  }

  currentLightPreset(): number {
    return this.lightIndex
  }

  setLightPreset(index: number, force?: boolean): void {
    // The index is compared as it was given but stored as a valid row. Asking for 99 stores the
    // default, so asking for 99 again applies that once more.
    if (index === this.lightIndex && !force) return
    this.lightIndex = presetIndex(index)
    applyLightPreset(this, this.lightPresetRow())
    this.redraw()
    this.redrawOverlays()
    this.fireRenderOptionChanged()
  }

  /** Whatever is on show now. */
  get lightOfBuildings(): number {
    // `??` rather than `||`, because 0 is a valid row.
    return this.buildingLight ?? this.lightIndex
  }

  lightDrawing(): void {
    // Must be noted before the drawing's preset overwrites `lightIndex`. With a second drawing the
    // getter returns the number already kept, so the light of buildings isn't lost.
    this.buildingLight = this.lightOfBuildings
    this.setLightPreset(DefaultLightPreset2d)
  }

  /** No drawing leads any more. */
  lightBuildings(): void {
    const index = this.lightOfBuildings
    // Cleared before resuming; otherwise `resumeLightPreset` would find a drawing in charge and
    // just store the number again.
    this.buildingLight = null
    this.resumeLightPreset(index)
  }

  /** The next building is lit by it, and one that is there already at once. */
  resumeLightPreset(index: number): void {
    // While a drawing leads, the number is only kept for later. With a building on show it is
    // applied by force, because `lightIndex` may have been set by the last branch without ever
    // being applied. With no model, nothing is lit yet and the number waits.
    if (this.buildingLight !== null) this.buildingLight = index
    else if (this.model) this.setLightPreset(index, true)
    else this.lightIndex = index
  }

  /** Answers whether the model's file names a preset. */
  setLightPresetFromFile(model: RenderModel): boolean {
    return applyLightOfFile(this, model)
  }

  environmentFailed(): void {
    applyWithoutEnvironment(this)
    this.redraw()
    this.redrawOverlays()
  }

  // --- Picture ---------------------------------------------------------------------------------------------

  /** Channels from 0 to 1. */
  get clearColorTop(): Vector3 {
    return this.glrenderer().looks.colorTop
  }

  get clearColorBottom(): Vector3 {
    return this.glrenderer().looks.colorBottom
  }

  /** 0 to 255 each: above and below. */
  setClearColors(r: number, g: number, b: number, r2: number, g2: number, b2: number): void {
    const top = new Vector3(r, g, b).divideScalar(255)
    const bottom = new Vector3(r2, g2, b2).divideScalar(255)
    // Compared before the renderer is told, since both getters read the renderer's own colours.
    const isChange = !top.equals(this.clearColorTop) || !bottom.equals(this.clearColorBottom)
    this.renderer().setClearColors(top, bottom)
    const { reflectionCube } = this.matman()
    // Reflections follow the background only while no real environment is loaded: a cube map that
    // was not made from background colours stays.
    if (!reflectionCube || reflectionCube.isBgColor) this.matman().setCubeMapFromColors(top, bottom)
    this.tellOption(isChange)
  }

  /**
   * Unlike the options that use `tellOption`, this and the next toggle tell listeners nothing.
   */
  toggleProgressive(on: boolean): void {
    if (on !== this.progressiveRender) this.redraw()
    this.progressiveRender = on
  }

  toggleGhosting(on: boolean): void {
    if (on !== this.showGhosting) this.redraw()
    this.showGhosting = on
  }

  toggleOverlaysWhileMoving(on: boolean): void {
    this.showOverlaysWhileMoving = on
  }

  setOptimizeNavigation(on: boolean): void {
    this.skipAOWhenMoving = on
  }

  togglePostProcess(useSAO: boolean, useFXAA: boolean): void {
    this.tellOption(this.changePasses(() => this.renderer().initPostPipeline(useSAO, useFXAA)))
  }

  toggleCelShading(on: boolean): void {
    this.tellOption(this.changePasses(() => this.renderer().toggleCelShading(on)))
  }

  /** Answers whether the context now draws other things, or in another way. */
  private changePasses(change: () => void): boolean {
    // The settings are compared as text, before and after. This relies on `change` altering this
    // same object: if the renderer put a new one in its place, the old one would look unchanged.
    const { settings } = this.renderer()
    const before = Object.values(settings).join()
    change()
    const isChange = Object.values(settings).join() !== before
    // Other targets are empty, those of what lies over the model, too.
    if (isChange) this.redrawOverlays()
    return isChange
  }

  toggleEnvMapBackground(on: boolean): void {
    this.changeLook('envMapBg', on)
  }

  changeLook<Name extends keyof Looks>(name: Name, value: Looks[Name]): void {
    // Compared by identity, so a new vector with equal numbers counts as a change.
    if (value === this.glrenderer().looks[name]) return
    if (this.changePasses(() => this.renderer().changeLooks({ [name]: value }))) {
      this.matman().toggleMRTSetting()
    }
    this.redraw()
  }

  isEnvMapBackground(): boolean {
    return this.glrenderer().looks.envMapBg
  }

  toggleRenderOmbrel(on: boolean): void {
    this.matman().setRenderOmbrel(on)
  }

  setTonemapMethod(method: Lighting['toneMap']): void {
    if (method === this.renderer().getToneMapMethod()) return
    this.renderer().setTonemapMethod(method)
    this.tellOption(true)
  }

  /** log2 */
  setTonemapExposureBias(bias: number): void {
    // A step of 1 doubles the exposure, so a bias of 3 means eight times as much light.
    if (bias === this.renderer().getExposureBias()) return
    this.renderer().setTonemapExposureBias(bias)
    this.tellOption(true)
  }

  setGhostingBrightness(darkerFade: boolean): void {
    this.fadeMaterial.color.set(darkerFade ? 0x101010 : 0xffffff)
  }

  setSelectionColor(color: Color): void {
    // Looking at one material is enough, since this method gives all three the same colour.
    if (color.equals(this.selectionMaterialBase.color)) return
    for (const material of [this.selectionMaterialBase, this.selectionMaterialTop, this.highlightMaterial]) {
      // Copied into the existing object, not assigned: the two-sided twin of `highlightMaterial`
      // shares that object and would otherwise keep the old colour.
      material.color.copy(color)
      material.emissive.copy(color).multiplyScalar(0.5)
    }
    this.redraw()
    this.redrawOverlays()
  }

  /** False while there is no model. */
  hideLines(hide: boolean): boolean {
    // Remembered even when the queue is empty and the answer is false.
    this.linesHidden = hide
    if (this.modelQueue().isEmpty()) return false
    if (this.modelQueue().hideLines(hide)) this.visibilityChanged()
    return true
  }

  // --- Layers, viewports and cuts --------------------------------------------------------------------------

  /** By the indices in the drawing's file. */
  setLayerVisible(indices: Iterable<number>, visible: boolean): void {
    this.matman().setLayerVisible(indices, visible)
  }

  isLayerVisible(index: number): boolean {
    return this.matman().isLayerVisible(index)
  }

  /** Dims all other viewports of a drawing; 0 dims none. */
  updateViewportId(viewportId: number): void {
    this.matman().updateViewportId(viewportId)
  }

  getCutPlanes(): Vector4[] {
    return this.matman().getCutPlanes()
  }

  setCutPlanes(planes?: Vector4[] | null): void {
    // Writes all planes as one text. Comparing numbers finds a real change even if the caller
    // passes the same vectors again with other values.
    const numbers = () =>
      this.matman()
        .getCutPlanes()
        .flatMap((plane) => plane.toArray())
        .join()
    const before = numbers()
    // Planes beyond what the renderer can take are dropped from the end. Null and undefined both
    // arrive as undefined.
    this.matman().setCutPlanes(planes?.slice(0, this.glrenderer().getMaxCutPlanes()))
    if (numbers() !== before) this.sceneUpdated(false)
    // Sent on each call, even when the planes are the same.
    this.fire(CUTPLANES_CHANGE_EVENT)
  }

  // --- Ground ----------------------------------------------------------------------------------------------

  toggleGroundShadow(on: boolean): void {
    // The ground answers whether anything changed; a repeated value neither draws nor informs
    // listeners.
    if (this.ground.toggleShadow(on)) this.tellOption(true)
  }

  setGroundShadowColor(color: Color): void {
    // Colours and strengths of the ground redraw the picture but send no event, unlike switching
    // the effect on or off.
    if (this.ground.setShadowStyle({ color })) this.redraw()
  }

  setGroundShadowAlpha(alpha: number): void {
    if (this.ground.setShadowStyle({ alpha })) this.redraw()
  }

  toggleGroundReflection(on: boolean): void {
    if (this.ground.toggleReflection(on)) this.tellOption(true)
  }

  setGroundReflectionColor(color: Color): void {
    if (this.ground.setReflectionStyle({ color })) this.redraw()
  }

  setGroundReflectionAlpha(alpha: number): void {
    if (this.ground.setReflectionStyle({ alpha })) this.redraw()
  }

  fireRenderOptionChanged(): void {
    // Brought up to date before listeners hear of the change, as they may draw or ask at once.
    this.matman().toggleMRTSetting()
    this.fire(RENDER_OPTION_CHANGED_EVENT)
  }

  /** Listeners hear of every call. A picture that is still right is not drawn again, or one of them might ask for ever. */
  private tellOption(isChange: boolean): void {
    if (isChange) this.redraw()
    this.fireRenderOptionChanged()
  }
}

/** Of a solid one then sees two faces, which are as strong together as one alone. Both materials have the same colours. */
function withBothSides(material: PhongMaterial): PhongMaterial {
  const { color, emissive, specular } = material
  const sides = { side: DoubleSide, forceSinglePass: true }
  // `clone` makes colours of its own, so the originals are put back: a later change in place then
  // reaches both materials. The opacity is computed at each reading. For 0.1 it gives 1 - √0.9 ≈
  // 0.051, and two such faces let through 0.949² = 0.9, just as one face of 0.1 does. As it has no
  // setter, assigning the twin's opacity throws in a module; change the original instead.
  const twin = Object.assign(material.clone(), { color, emissive, specular, ...sides })
  // Host pages may change it at any time.
  Object.defineProperty(twin, 'opacity', { get: () => 1 - Math.sqrt(1 - material.opacity) })
  material.twoSided = twin
  return material
}
