import { stderr } from '../foundation/stderr'
import type { Light, Scene, Vector3 } from '../foundation/three'
import type { RenderBatch } from '../scene/RenderBatch'
import { isMobileDevice } from '../shared/device'
import type { GlimmetWebGLRenderer } from './GlimmetWebGLRenderer'
import { facesOf } from './gl/textureImages'
import { type EnvironmentCube, type Lighting, LightingState } from './LightingState'
import { ObjectIdReader } from './ObjectIdReader'
import { type FullScreenPass, PostProcessing } from './PostProcessing'
import type { JovShaderPass } from './passes/JovShaderPass'
import type { RenderCamera } from './RenderCamera'
import { defaultSettings } from './RenderContextSettings'
import { RenderTarget } from './RenderTarget'
import { RenderTargets } from './RenderTargets'
import { RolloverHighlight } from './RolloverHighlight'
import { type OverlayScene, renderOverlays } from './renderOverlays'
import { hasNormals, SceneDrawer } from './SceneDrawer'
import type { BlendShader } from './shaders/postShaders'
import { planTargets } from './targetPlan'
import type { ViewerMaterial } from './ViewerMaterial'

/**
 * Draws a frame: the scene, part by part and over as many ticks as it takes, into several targets, and from those
 * the picture on the screen. One for each view; the views of a viewer share its renderer.
 */
export class RenderContext {
  readonly settings = defaultSettings()
  private renderer: GlimmetWebGLRenderer | undefined
  private readonly targets = new RenderTargets()
  private readonly drawer = new SceneDrawer()
  private readonly post = new PostProcessing()
  private readonly highlight = new RolloverHighlight(this.post.compose.uniforms)
  private readonly idReader = new ObjectIdReader()
  private camera: RenderCamera | undefined
  private unitScale = 1
  /** What drawings switch off, while there is one. */
  private settingsOf3D: { sao: boolean; antialias: boolean; idbuffer: boolean } | undefined
  private isLeakTold = false
  /** Counts until there is a renderer. */
  private readonly ownLighting = new LightingState()

  // --- Size and settings ------------------------------------------------------------------------------------

  /** The size is that of the canvas in CSS pixels. */
  init(renderer: GlimmetWebGLRenderer | null | undefined, width: number, height: number): void {
    if (!renderer) {
      console.error('You need a gl context to make a renderer. Things will go downhill from here.')
      return
    }
    const { settings } = this
    this.renderer = renderer
    settings.idbuffer = !isMobileDevice()
    settings.logicalWidth = width
    settings.logicalHeight = height
    this.initPostPipeline(settings.sao, settings.antialias)
  }

  /** In CSS pixels; 0 x 0 releases all targets, while another context is in use. */
  setSize(width: number, height: number, force = false): void {
    const { renderer, settings, targets } = this
    if (!renderer) return
    // A GPU that is lost says no to everything. It is asked when it is back.
    const isLost = renderer.isContextLost()
    // Both read depths.
    if (!isLost && hasNormals(settings) && !canDrawDepths(renderer))
      settings.sao = settings.toonShaded = false
    const plan = planTargets(settings, width, height, renderer.getPixelRatio())
    settings.logicalWidth = width
    settings.logicalHeight = height
    settings.deviceWidth = plan.device.width
    settings.deviceHeight = plan.device.height
    const isGone = width === 0 && height === 0
    if (force || isGone) this.cleanup()
    if (isGone) return
    renderer.setSize(width, height)
    if (isLost) return
    stderr(`width: ${plan.device.width} height: ${plan.device.height}`)
    targets.apply(plan, renderer, settings.useHdrTarget, !isMRTBroken())
    this.post.setTargets(targets, settings, plan.device)
    this.idReader.forget()
  }

  /** The GPU is back after a loss. */
  restore(): void {
    this.setSize(this.settings.logicalWidth ?? 0, this.settings.logicalHeight ?? 0)
  }

  cleanup(): void {
    this.targets.release()
  }

  /** Looks from now on as another context does, whatever was changed while that one was in use. */
  takeOver({ settings, settingsOf3D, drawer, post, unitScale }: RenderContext): void {
    const { sao, antialias, toonShaded, idbuffer } = settings
    Object.assign(this.settings, { sao, antialias, toonShaded, idbuffer })
    this.settingsOf3D = settingsOf3D && { ...settingsOf3D }
    this.post.setIs2D(settingsOf3D !== undefined)
    this.unitScale = unitScale
    this.drawer.takeOver(drawer)
    this.toggleTwoSided(settings.haveTwoSided)
    this.toggleEnvMapBackground(settings.envMapBg)
    const { radius, intensity } = post.occlusion.occlude.uniforms
    this.setAOOptions(radius.value, intensity.value)
  }

  initPostPipeline(useSAO: boolean, useFXAA: boolean): void {
    const { settings } = this
    settings.sao = useSAO
    settings.antialias = useFXAA
    if (useSAO) settings.toonShaded = false
    this.drawer.toggleTwoSided(settings.haveTwoSided)
    this.setSize(settings.logicalWidth ?? 0, settings.logicalHeight ?? 0)
    this.renderer?.prepare(this.post.materials(settings))
  }

  /** Off leaves ambient occlusion on and ids off. */
  toggleCelShading(value: boolean): void {
    const { settings } = this
    settings.toonShaded = settings.idbuffer = value
    this.initPostPipeline(!value, settings.antialias)
  }

  /** For drawings: ids always, occlusion and smoothing never. The material draws ids alone. */
  enter2DMode(idMaterial: ViewerMaterial): void {
    const { sao, antialias, idbuffer } = this.settings
    this.settingsOf3D ??= { sao, antialias, idbuffer }
    this.drawer.idMaterial = idMaterial
    this.settings.idbuffer = true
    this.post.setIs2D(true)
    this.initPostPipeline(false, false)
  }

  exit2DMode(): void {
    const saved = this.settingsOf3D
    if (!saved) return
    this.settingsOf3D = undefined
    this.drawer.idMaterial = null
    this.settings.idbuffer = saved.idbuffer
    this.post.setIs2D(false)
    this.initPostPipeline(saved.sao, saved.antialias)
  }

  hasMRT(): boolean {
    return !isMRTBroken() && Boolean(this.renderer?.supportsMRT())
  }

  /** Lets a material write what is drawn together with the colours. */
  applyMRTFlags(material: ViewerMaterial): void {
    const { together } = this.targets
    const mrtNormals = this.hasMRT() && together.normalDepth && hasNormals(this.settings)
    const mrtIdBuffer = this.hasMRT() && together.ids && this.settings.idbuffer
    if (material.mrtNormals === mrtNormals && material.mrtIdBuffer === mrtIdBuffer) return
    Object.assign(material, { mrtNormals, mrtIdBuffer, needsUpdate: true })
  }

  /** Channels from 0 to 1. Phones get one colour: a gradient costs them a pass. */
  setClearColors(colorTop: Vector3, colorBot?: Vector3 | null): void {
    this.drawer.setClearColors(colorTop, colorBot, isMobileDevice())
  }

  toggleEnvMapBackground(value: boolean): void {
    this.settings.envMapBg = value
    this.drawer.background.showEnvironment(value)
  }

  /** Whether normals and depths are drawn of backs too. */
  toggleTwoSided(isTwoSided: boolean): void {
    this.settings.haveTwoSided = isTwoSided
    this.drawer.toggleTwoSided(isTwoSided)
  }

  /** Metres in one unit of the model. */
  setUnitScale(metersPerUnit: number): void {
    this.unitScale = metersPerUnit
  }

  getUnitScale(): number {
    return this.unitScale
  }

  getMaxAnisotropy(): number {
    return this.renderer?.getMaxAnisotropy() ?? 1
  }

  getBlendPass(): JovShaderPass<typeof BlendShader.uniforms> {
    return this.post.compose
  }

  getColorTarget(): RenderTarget | undefined {
    return this.targets.color
  }

  /** For its owner to give it the model's cut planes. */
  getDepthMaterial(): ViewerMaterial {
    return this.drawer.depthMaterial
  }

  // --- Light ------------------------------------------------------------------------------------------------

  /** World units; what is absent stays. */
  setAOOptions(radius?: number, intensity?: number): void {
    const { uniforms } = this.post.occlusion.occlude
    if (radius !== undefined) uniforms.radius.value = radius
    if (intensity !== undefined) uniforms.intensity.value = intensity
    this.post.sceneChanged()
  }

  getAORadius(): number {
    return this.post.occlusion.occlude.uniforms.radius.value
  }

  getAOIntensity(): number {
    return this.post.occlusion.occlude.uniforms.intensity.value
  }

  /** An environment that is still loading is left to the one who loads it. */
  setCubeMap(environment: EnvironmentCube | null): void {
    if (!environment || facesOf(environment)) this.lighting.change({ environment })
  }

  /** Radians about the vertical axis. */
  setEnvRotation(environmentRotation: number): void {
    this.lighting.change({ environmentRotation })
  }

  getEnvRotation(): number {
    return this.lighting.environmentRotation
  }

  /** log2. */
  setTonemapExposureBias(exposureBias: number): void {
    this.lighting.change({ exposureBias })
  }

  getExposureBias(): number {
    return this.lighting.exposureBias
  }

  /** 0 none, 1 keeps hues, 2 like film. */
  setTonemapMethod(toneMap: Lighting['toneMap']): void {
    this.lighting.change({ toneMap })
  }

  getToneMapMethod(): Lighting['toneMap'] {
    return this.lighting.toneMap
  }

  // --- Drawing ----------------------------------------------------------------------------------------------

  /** Starts a frame. `customLights` light all of the scene until the next frame. */
  beginScene(
    prototypeScene: Scene,
    camera: RenderCamera,
    customLights: readonly Light[],
    needClear: boolean,
  ): void {
    const { renderer, settings, targets } = this
    this.camera = camera
    this.sceneChanged()
    if (!renderer) return
    if (!targets.color) {
      this.tellLeak()
      return
    }
    camera.updateMatrixWorld()
    renderer.lighting.change({ lights: customLights })
    this.drawer.clear(renderer, targets, settings, camera, needClear)
    if (hasNormals(settings)) this.post.setCamera(camera, targets.color)
    this.renderScenePart(prototypeScene, true, true, false)
  }

  /** Draws more of the frame; the flags name the targets that need it. The lights are those of `beginScene`. */
  renderScenePart(
    scene: Scene | RenderBatch,
    color: boolean,
    normalDepth: boolean,
    ids: boolean,
    _updateLights?: boolean,
  ): void {
    const { renderer, targets, settings, camera } = this
    this.sceneChanged()
    if (!renderer || !camera || !targets.color) return
    this.drawer.draw(renderer, targets, settings, scene, camera, { color, normalDepth, ids })
  }

  renderOverlays(overlays: Iterable<OverlayScene>, lights?: readonly Light[]): void {
    const { renderer, camera, targets, post } = this
    if (!renderer || !camera) return
    const filled = [...overlays].filter(({ scene }) => scene.children.length > 0)
    const selected = filled.filter(({ isSelection }) => isSelection)
    const others = filled.filter(({ isSelection }) => !isSelection)
    const draw = (name: 'selection' | 'overlay', scenes: OverlayScene[]) => {
      const target = scenes.length > 0 ? targets.overModel(name) : undefined
      if (target) renderOverlays(renderer, target, scenes, camera, lights)
      return target
    }
    post.setOverlays(draw('selection', selected), draw('overlay', others))
  }

  clearAllOverlays(): void {
    this.post.setOverlays()
  }

  /** `skipAOPass` leaves out ambient occlusion, `skipPresent` everything else. */
  composeFinalFrame(skipAOPass?: boolean, _progressiveDone?: boolean, skipPresent?: boolean): void {
    if (this.settings.sao && !this.settings.toonShaded) this.computeSSAO(skipAOPass)
    if (!skipPresent) this.presentBuffer()
  }

  computeSSAO(skipAOPass?: boolean): void {
    const { renderer, targets, settings } = this
    const isOn = !skipAOPass && settings.sao && !settings.toonShaded
    if (renderer) this.post.occlude(renderer, targets, isOn)
  }

  /** `userFinalPass` draws on the screen in the end; `settings.customPresentPass` keeps targets for it. */
  presentBuffer(userFinalPass?: FullScreenPass): void {
    if (this.renderer) this.post.present(this.renderer, this.targets, this.settings, userFinalPass)
  }

  // --- Objects under a point, from -1 (left, bottom) to 1 -----------------------------------------------------

  /** -1 is the background, 0 an object without id. */
  idAtPixel(vpx: number, vpy: number): number {
    const { ids } = this.targets
    return this.renderer && ids ? this.idReader.idAt(this.renderer, ids, vpx, vpy) : 0
  }

  /** The object nearest to the point in a square of `res` device pixels. */
  idAtPixels(vpx: number, vpy: number, res: number): number {
    const { ids } = this.targets
    return this.renderer && ids ? this.idReader.idNear(this.renderer, ids, vpx, vpy, res) : 0
  }

  /** All ids as RGBA bytes, from the bottom row up. */
  readbackTargetId(): { buffer: Uint8Array; width: number; height: number } | null {
    const { ids } = this.targets
    if (!this.renderer || !ids) return null
    const { width, height } = ids
    const buffer = new Uint8Array(4 * width * height)
    this.renderer.readRenderTargetPixels(ids, 0, 0, width, height, buffer)
    return { buffer, width, height }
  }

  /** Highlights the object under a point, or the listed ones. Answers whether that is a change. */
  rolloverObjectViewport(vpx: number | null, vpy: number | null, dbIds?: number[] | null): boolean {
    return this.rolloverObjectId(dbIds?.length ? dbIds[0] : this.idAtPixel(vpx ?? 0, vpy ?? 0), dbIds)
  }

  rolloverObjectId(objId: number, dbIds?: number[] | null): boolean {
    return this.highlight.set(objId, dbIds)
  }

  /** At every tick; answers whether the picture must be composed again. */
  overlayUpdate(_highResTimer?: number): boolean {
    return this.highlight.update()
  }

  // ------------------------------------------------------------------------------------------------------------

  private get lighting(): LightingState {
    return this.renderer?.lighting ?? this.ownLighting
  }

  private sceneChanged(): void {
    this.post.sceneChanged()
    this.idReader.forget()
  }

  private tellLeak(): void {
    if (this.settings.logicalWidth || this.isLeakTold) return
    this.isLeakTold = true
    console.error(
      'Rendering to a canvas that was resized to zero. If you see this message you may be accidentally leaking a viewer instance.',
    )
  }
}

function canDrawDepths(renderer: GlimmetWebGLRenderer): boolean {
  const probe = new RenderTarget(1, 1, { texels: 'float' })
  const works = renderer.verifyTargetWorks(probe)
  probe.dispose()
  return works
}

/** Firefox under Mac OS says that it can draw into several targets, and doesn't. */
function isMRTBroken(): boolean {
  const userAgent = globalThis.navigator?.userAgent ?? ''
  return /Firefox/.test(userAgent) && /Mac OS/.test(userAgent)
}
