import { stderr } from '../foundation/stderr'
import type { Light, Scene } from '../foundation/three'
import type { RenderBatch } from '../scene/RenderBatch'
import { canDrawDepths, isMRTBroken } from './deviceFaults'
import { EFFECTS, effectNames, effectsWhere } from './effects'
import type { GlimmetWebGLRenderer } from './GlimmetWebGLRenderer'
import { LookOperations } from './LookOperations'
import { ObjectIdReader } from './ObjectIdReader'
import { idForPages, idFromPixel } from './objectIds'
import { type FullScreenPass, PostProcessing } from './PostProcessing'
import { meanColor } from './passes/BackgroundPass'
import type { JovShaderPass } from './passes/JovShaderPass'
import type { RenderCamera } from './RenderCamera'
import { defaultSettings } from './RenderContextSettings'
import type { RenderTarget } from './RenderTarget'
import { beside, RenderTargets, type ScenePicture } from './RenderTargets'
import { RolloverHighlight } from './RolloverHighlight'
import { type OverlayScene, renderOverlays } from './renderOverlays'
import { SceneDrawer } from './SceneDrawer'
import { drawSample, SAMPLES } from './samples'
import type { SceneTarget } from './sceneDraws'
import type { BlendShader } from './shaders/postShaders'
import { canRefine, hasNormals, type PictureKind, planTargets, sceneTargets } from './targetPlan'
import type { ViewerMaterial } from './ViewerMaterial'

/** Whatever takes the place of a render context has all of its operations. */
export interface ViewContext extends Pick<RenderContext, keyof RenderContext> {
  /** Sees all that its picture shows, where the viewer's camera sees less. */
  readonly cullCamera?: RenderCamera
  /**
   * Called when some batches have been handed over, and before the next pass changes what they draw. Several pictures
   * may be drawn one after the other until then.
   */
  finishBatches?(): void
}

/**
 * Draws a frame: the scene, part by part and over as many ticks as it takes, into several targets, and from those
 * the picture on the screen. One for each view; the views of a viewer share its renderer.
 */
export class RenderContext extends LookOperations {
  readonly settings = defaultSettings()
  private readonly targets = new RenderTargets()
  private readonly drawer = new SceneDrawer()
  private readonly post = new PostProcessing()
  private readonly highlight = new RolloverHighlight(this.post.compose.uniforms)
  private readonly idReader = new ObjectIdReader()
  private camera: RenderCamera | undefined
  /** Something stands before the background. Nothing else can be dark in its corners. */
  private hasSurfaces = false
  /** What the present picture is drawn for. */
  private kind: PictureKind = 'resting'
  /** Ghosts of this pass are there, and none of an earlier one. */
  private hasGhosts = false
  /** Of the scene of which a part of the next picture for the mean is there. */
  private sampled = -1
  private isLeakTold = false
  /** Known as soon as a GPU that isn't lost was asked. */
  private canDrawDepths: boolean | undefined

  // --- Size and settings ------------------------------------------------------------------------------------

  /** The size is that of the canvas in CSS pixels. */
  init(renderer: GlimmetWebGLRenderer | null | undefined, width: number, height: number): void {
    if (!renderer) {
      console.error('You need a gl context to make a renderer. Things will go downhill from here.')
      return
    }
    const { settings } = this
    this.renderer = renderer
    // Only the first context of a renderer has a say of its own.
    if (renderer.looks.version === 0) renderer.looks.change(effectsWhere((name) => settings[name]))
    settings.logicalWidth = width
    settings.logicalHeight = height
    this.restore()
  }

  /** In CSS pixels; 0 x 0 releases all targets, while another context is in use. */
  setSize(width: number, height: number, force = false): void {
    const { renderer, settings, targets } = this
    if (!renderer) return
    const plan = planTargets(settings, width, height, renderer.getPixelRatio())
    settings.logicalWidth = width
    settings.logicalHeight = height
    settings.deviceWidth = plan.device.width
    settings.deviceHeight = plan.device.height
    const isGone = width === 0 && height === 0
    if (force || isGone) targets.release()
    if (this.hasMRT() && !renderer.isContextLost()) targets.tryTogether(renderer, settings.useHdrTarget)
    if (isGone) return
    renderer.setSize(width, height)
    if (renderer.isContextLost()) return
    stderr(`width: ${plan.device.width} height: ${plan.device.height}`)
    targets.apply(plan, settings.useHdrTarget)
    this.post.setTargets(targets, settings, plan.device)
    targets.version++
  }

  /** The GPU is back after a loss. */
  restore(): void {
    this.takeLooks()
    this.makePasses()
  }

  /** Frees all that it has on the GPU. `init` makes it usable again. */
  cleanup(): void {
    this.targets.release()
    this.drawer.dispose()
    this.post.dispose()
  }

  followLooks(): void {
    if (this.takeLooks()) this.makePasses()
  }

  /** Answers whether other targets and passes are needed than before. */
  private takeLooks(): boolean {
    const { looks, settings } = this
    const before = Object.values(settings).join()
    const is2D = looks.idMaterial !== null
    this.drawer.toggleTwoSided(looks.haveTwoSided)
    this.post.setIs2D(is2D)
    this.targets.version++
    settings.idbuffer = !settings.isPlain && (looks.idbuffer || is2D)
    for (const name of effectNames) {
      const { for2D, readsDepths } = EFFECTS[name]
      const isWanted = !settings.isPlain && looks[name] && (for2D || !is2D)
      settings[name] = isWanted && (!readsDepths || this.hasDepths())
    }
    return Object.values(settings).join() !== before
  }

  private makePasses(): void {
    const { settings } = this
    this.setSize(settings.logicalWidth ?? 0, settings.logicalHeight ?? 0)
    this.renderer?.prepare(this.post.materials({ ...this.looks, ...settings }).always)
  }

  /** Has the programs linked that a picture can do without at first. */
  prepareEffects(): void {
    const { looks, post, renderer, settings } = this
    renderer?.prepare(post.materials({ ...looks, ...settings }).extra, false, true)
  }

  /**
   * Lets the driver finish programs at leisure: those of the full-screen steps while there is nothing to show, or those
   * of a batch that shows nothing.
   */
  rehearse(batch?: RenderBatch): void {
    const { renderer, post, targets, settings } = this
    if (batch) {
      this.drawPart(batch, { color: true, normalDepth: false, ids: true })
      return
    }
    if (!renderer || !settings.sao) return
    renderer.onOnePixel(() => post.rehearse(renderer, targets, settings))
    // Whatever is drawn on the screen leaves the rest of it black.
    renderer.setClearColor(meanColor(renderer.looks), 1)
    renderer.clearTarget(null)
  }

  /** A GPU that is lost says no to everything. */
  private hasDepths(): boolean {
    const { renderer } = this
    if (renderer && !renderer.isContextLost()) this.canDrawDepths ??= canDrawDepths(renderer)
    return this.canDrawDepths ?? true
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

  getMaxAnisotropy(): number {
    return this.renderer?.getMaxAnisotropy() ?? 1
  }

  getBlendPass(): JovShaderPass<typeof BlendShader.uniforms> {
    return this.post.compose
  }

  getColorTarget(): RenderTarget | undefined {
    return this.picture.color
  }

  /** For its owner to give it the model's cut planes. */
  getDepthMaterial(): ViewerMaterial {
    return this.drawer.depthMaterial
  }

  // --- Drawing ----------------------------------------------------------------------------------------------

  /** Starts a frame. `customLights` light all of the scene until the next frame. `kind` is that of a new picture. */
  beginScene(
    prototypeScene: Scene,
    camera: RenderCamera,
    customLights: readonly Light[],
    needClear: boolean,
    kind: PictureKind = 'resting',
  ): void {
    const { renderer, settings } = this
    this.camera = camera
    if (needClear) this.kind = kind
    this.sceneChanged()
    const { picture } = this
    if (!renderer) return
    if (!picture.color) {
      this.tellLeak()
      return
    }
    camera.updateMatrixWorld()
    renderer.lighting.change({ lights: customLights })
    const needs = sceneTargets(this.kind, settings)
    this.drawer.clear(renderer, picture, needs, settings, camera, needClear)
    if (needClear) {
      this.hasSurfaces = false
      picture.ghostAlpha = 0
    }
    this.hasGhosts = false
    if (needs.normalDepth) this.post.setCamera(camera, picture.color)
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
    this.sceneChanged()
    if (isEmpty(scene)) return
    this.hasSurfaces = true
    this.drawPart(scene, { color, normalDepth, ids })
  }

  private drawPart(scene: Scene | RenderBatch, asked: Record<SceneTarget, boolean>): void {
    const { renderer, targets, picture, camera } = this
    if (!renderer || !camera || !picture.color) return
    const needs = sceneTargets(this.kind, this.settings)
    this.drawer.draw(renderer, picture, needs, targets.together, scene, camera, asked)
  }

  /** Hidden parts, as a hint. In a target of their own any number of them can be kept as light as a few. */
  renderGhosts(batch: RenderBatch): void {
    const { renderer, camera, picture } = this
    if (!renderer || !camera || !picture.color) return
    this.sceneChanged()
    picture.ghosts ??= beside(picture.color)
    if (!this.hasGhosts) {
      renderer.setClearColor(0, 0)
      renderer.clearTarget(picture.ghosts, true, false, false)
    }
    renderer.render(batch, camera, picture.ghosts)
    this.hasGhosts = true
    picture.ghostAlpha = (batch.overrideMaterial as ViewerMaterial).opacity
  }

  /**
   * Makes a picture clearer that is whole. `draw` draws the same once more, from `beginScene` on, or the next part of
   * that, and answers whether all is there. It comes to lie a part of a pixel aside, and the mean of all is shown. Answers
   * false when there is nothing to gain.
   */
  refine(draw: (isNew: boolean) => boolean): boolean {
    const { renderer, settings, targets, post, camera } = this
    const { color } = targets
    if (!renderer || !camera || !color || !this.hasSurfaces) return false
    const samples = post.samplesOf(targets)
    if (!canRefine(settings) || this.kind === 'moving' || samples === SAMPLES) return false
    targets.prepareRefining()
    if (samples === 0) post.addToMean(renderer, targets, targets, settings.sao)
    this.kind = 'refining'
    try {
      const isNew = this.sampled !== targets.version
      this.sampled = targets.version
      const isWhole = drawSample(post.samplesOf(targets), camera, color, () => draw(isNew))
      if (!isWhole) return true
    } finally {
      this.kind = 'resting'
    }
    this.sampled = -1
    post.addToMean(renderer, targets, targets.aside, settings.sao)
    return true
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
    const canOcclude = settings.sao && !settings.toonShaded && this.kind !== 'moving'
    const isOn = !skipAOPass && this.hasSurfaces && canOcclude
    if (renderer) this.post.occlude(renderer, targets, isOn)
  }

  /** `userFinalPass` draws on the screen in the end. */
  presentBuffer(userFinalPass?: FullScreenPass): void {
    if (this.renderer) this.post.present(this.renderer, this.targets, this.settings, userFinalPass)
  }

  // --- Objects under a point, from -1 (left, bottom) to 1 -----------------------------------------------------

  /** -1 is the background, 0 an object without id. */
  idAtPixel(vpx: number, vpy: number): number {
    return idForPages(this.idInPicture(vpx, vpy))
  }

  /** The object nearest to the point in a square of `res` device pixels. */
  idAtPixels(vpx: number, vpy: number, res: number): number {
    return idForPages(this.idInPicture(vpx, vpy, res))
  }

  /** Also that of another model's object: `PictureIds` knows whose it is. */
  idInPicture(vpx: number, vpy: number, res = 1): number {
    const { ids, version } = this.targets
    return this.renderer && ids ? this.idReader.idNear(this.renderer, ids, version, vpx, vpy, res) : 0
  }

  /** All ids as RGBA bytes, from the bottom row up. */
  readbackTargetId(): { buffer: Uint8Array; width: number; height: number } | null {
    const { ids } = this.targets
    if (!this.renderer || !ids) return null
    const { width, height } = ids
    const buffer = new Uint8Array(4 * width * height)
    this.renderer.readRenderTargetPixels(ids, 0, 0, width, height, buffer)
    for (let at = 0; at < buffer.length; at += 4) {
      if (idForPages(idFromPixel(buffer, at)) === 0) buffer.fill(0, at, at + 3)
    }
    return { buffer, width, height }
  }

  /** Highlights the object under a point, or the listed ones. Answers whether that is a change. */
  rolloverObjectViewport(vpx: number | null, vpy: number | null, dbIds?: number[] | null): boolean {
    return this.rolloverObjectId(dbIds?.length ? dbIds[0] : this.idInPicture(vpx ?? 0, vpy ?? 0), dbIds)
  }

  rolloverObjectId(objId: number, dbIds?: number[] | null): boolean {
    return this.highlight.set(objId, dbIds)
  }

  /** At every tick; answers whether the picture must be composed again. */
  overlayUpdate(_highResTimer?: number): boolean {
    return this.highlight.update()
  }

  // ------------------------------------------------------------------------------------------------------------

  private get picture(): ScenePicture {
    return this.kind === 'refining' ? this.targets.aside : this.targets
  }

  /** The pictures for the mean are of the same scene. */
  private sceneChanged(): void {
    if (this.kind !== 'refining') this.targets.version++
  }

  private tellLeak(): void {
    if (this.settings.logicalWidth || this.isLeakTold) return
    this.isLeakTold = true
    console.error(
      'Rendering to a canvas that was resized to zero. If you see this message you may be accidentally leaking a viewer instance.',
    )
  }
}

function isEmpty(scene: Scene | RenderBatch): boolean {
  return 'children' in scene && scene.children.length === 0
}
