import { stderr } from '../../foundation/stderr'
import type { Light, Scene } from '../../foundation/three'
import type { UnifiedCamera } from '../../navigation/UnifiedCamera'
import type { GlimmetWebGLRenderer } from '../../render/GlimmetWebGLRenderer'
import { LookOperations } from '../../render/LookOperations'
import type { JovShaderPass } from '../../render/passes/JovShaderPass'
import { RenderContext, type ViewContext } from '../../render/RenderContext'
import type { RenderContextSettings } from '../../render/RenderContextSettings'
import type { OverlayScene } from '../../render/renderOverlays'
import type { BlendShader } from '../../render/shaders/postShaders'
import type { ViewerMaterial } from '../../render/ViewerMaterial'
import { RenderBatch } from '../../scene/RenderBatch'
import { EyeCamera } from './EyeCamera'
import { LensPass } from './LensPass'
import { DEFAULT_LENSES, distortionScale, eyeShift, fieldOfView, type Lenses, panelAspect } from './lenses'

interface StereoContextOptions {
  /** Bends the pictures for the lenses that they are seen through. */
  useWarp?: boolean
  /** What is worn on the head. */
  HMD?: Lenses
}

/**
 * Draws the model for two eyes, side by side on one canvas. It takes the place of the viewer's own context and holds
 * two, one for each eye. The left eye is the viewer's camera.
 */
export class StereoRenderContext extends LookOperations implements ViewContext {
  /** Sees what either eye sees. */
  readonly cullCamera = new EyeCamera()
  private readonly left = new RenderContext()
  private readonly right = new RenderContext()
  private readonly rightCamera = new EyeCamera()
  private readonly lensPasses: { left: LensPass; right: LensPass } | undefined
  private lenses: Lenses
  /** Of the canvas, in CSS pixels. */
  private width = 0
  private height = 0
  private camera: UnifiedCamera | undefined
  private savedAspect: number | undefined
  /** Drawn for the left eye only, with the material that they had then. */
  private readonly waiting: { batch: RenderBatch; material: unknown; isGhost: boolean }[] = []

  constructor({ useWarp = false, HMD = DEFAULT_LENSES }: StereoContextOptions = { useWarp: true }) {
    super()
    this.lenses = HMD
    if (useWarp) this.lensPasses = { left: new LensPass(), right: new LensPass() }
    for (const { settings } of this.eyes) {
      settings.isPlain = true
      settings.customPresentPass = useWarp
    }
  }

  private get eyes(): readonly [RenderContext, RenderContext] {
    return [this.left, this.right]
  }

  // --- Size and settings ------------------------------------------------------------------------------------

  /** The left eye's. */
  get settings(): RenderContextSettings {
    return this.left.settings
  }

  init(renderer: GlimmetWebGLRenderer | null | undefined, width: number, height: number): void {
    for (const eye of this.eyes) eye.init(renderer, 0, 0)
    if (!renderer) return
    this.renderer = renderer
    this.setSize(width, height)
    if (this.lensPasses) renderer.prepare([this.lensPasses.left.material])
  }

  /** Takes effect with the next `setSize`. */
  setLenses(lenses = DEFAULT_LENSES): void {
    this.lenses = lenses
  }

  setSize(width: number, height: number, force?: boolean): void {
    this.width = width
    this.height = height
    const { renderer, lenses, lensPasses } = this
    if (!renderer) return
    // Device pixels don't count: the lenses blur more than that.
    const scale = distortionScale(lenses) / renderer.getPixelRatio()
    for (const eye of this.eyes) eye.setSize((width / 2) * scale, height * scale, force)
    lensPasses?.left.setLens(lenses, 1)
    lensPasses?.right.setLens(lenses, -1)
    // The eyes have left the canvas in their own size.
    if (width !== 0 || height !== 0) renderer.setSize(width, height)
  }

  restore(): void {
    for (const eye of this.eyes) eye.restore()
    this.setSize(this.width, this.height)
  }

  cleanup(): void {
    for (const eye of this.eyes) eye.cleanup()
    this.lensPasses?.left.dispose()
    this.lensPasses?.right.dispose()
  }

  followLooks(): void {
    for (const eye of this.eyes) eye.followLooks()
  }

  /** It has none. */
  prepareEffects(): void {}

  /** Nobody sees a model with both eyes before the viewer has shown it. */
  rehearse(): void {}

  hasMRT(): boolean {
    return this.left.hasMRT()
  }

  /** Materials may write more than an eye takes. Other programs would have to be linked first, and again afterwards. */
  applyMRTFlags(): void {}

  getMaxAnisotropy(): number {
    return this.left.getMaxAnisotropy()
  }

  getBlendPass(): JovShaderPass<typeof BlendShader.uniforms> {
    return this.left.getBlendPass()
  }

  /** A head is never at rest. */
  refine(): boolean {
    return false
  }

  /** There is no single one. */
  getColorTarget(): undefined {}

  getDepthMaterial(): ViewerMaterial {
    return this.left.getDepthMaterial()
  }

  // --- Camera -----------------------------------------------------------------------------------------------

  saveCameraState(camera: UnifiedCamera): void {
    this.camera = camera
    this.savedAspect = camera.aspect
    camera.ownFov = camera.fov
  }

  /** Gives the viewer's camera its lens back, and answers it. */
  revertCameraChanges(): UnifiedCamera | undefined {
    stderr('REVERT Camera to normal')
    const { camera, savedAspect } = this
    if (!camera?.ownFov || !savedAspect) return camera
    camera.aspect = savedAspect
    // A drawing may have come meanwhile, whose angle is settled.
    if (camera.isPerspective) camera.setFov(camera.ownFov)
    camera.ownFov = undefined
    return camera
  }

  private placeEyes(camera: UnifiedCamera): void {
    const { lenses, lensPasses, rightCamera, cullCamera } = this
    const shift = eyeShift(lenses)
    const distance = lenses.interpupillaryDistance / this.getUnitScale()
    this.camera = camera
    if (!camera.isPerspective) camera.toPerspective()
    camera.aspect = lensPasses ? panelAspect(lenses) : this.width / 2 / this.height
    camera.setFov(fieldOfView(lenses))

    rightCamera.lookLike(camera)
    rightCamera.translateX(distance)
    rightCamera.shiftPicture(-2 * shift)

    const { aspect, fov } = camera
    const back = distance / (aspect * Math.tan((fov * Math.PI) / 360))
    cullCamera.lookLike(camera, aspect * (1 + 2 * Math.abs(shift)), back)
    cullCamera.translateZ(back)
    cullCamera.updateMatrixWorld()
  }

  // --- Drawing ----------------------------------------------------------------------------------------------

  beginScene(
    prototypeScene: Scene,
    camera: UnifiedCamera,
    customLights: readonly Light[],
    needClear: boolean,
  ): void {
    this.waiting.length = 0
    this.placeEyes(camera)
    this.left.beginScene(prototypeScene, camera, customLights, needClear)
    this.right.beginScene(prototypeScene, this.rightCamera, customLights, needClear)
  }

  /** On phones each change of the target copies a picture, so batches wait for `finishBatches`. */
  renderScenePart(scene: Scene | RenderBatch, color: boolean, normalDepth: boolean, ids: boolean): void {
    this.left.renderScenePart(scene, color, normalDepth, ids)
    if (scene instanceof RenderBatch) this.wait(scene, false)
    else this.right.renderScenePart(scene, color, normalDepth, ids)
  }

  renderGhosts(batch: RenderBatch): void {
    this.left.renderGhosts(batch)
    this.wait(batch, true)
  }

  private wait(batch: RenderBatch, isGhost: boolean): void {
    this.waiting.push({ batch, material: batch.overrideMaterial, isGhost })
  }

  finishBatches(): void {
    for (const { batch, material, isGhost } of this.waiting) {
      batch.overrideMaterial = material
      if (isGhost) this.right.renderGhosts(batch)
      else this.right.renderScenePart(batch, true, false, false)
      batch.overrideMaterial = null
    }
    this.waiting.length = 0
  }

  renderOverlays(overlays: Iterable<OverlayScene>, lights?: readonly Light[]): void {
    const scenes = [...overlays]
    for (const eye of this.eyes) eye.renderOverlays(scenes, lights)
  }

  clearAllOverlays(): void {
    for (const eye of this.eyes) eye.clearAllOverlays()
  }

  composeFinalFrame(_skipAOPass?: boolean, _progressiveDone?: boolean, skipPresent?: boolean): void {
    if (!skipPresent) this.presentBuffer()
  }

  computeSSAO(): void {}

  presentBuffer(): void {
    const { renderer, width, height, left, right, lensPasses } = this
    if (!renderer) return
    renderer.setViewport(0, 0, width / 2, height)
    left.presentBuffer(lensPasses?.left)
    renderer.setViewport(width / 2, 0, width / 2, height)
    right.presentBuffer(lensPasses?.right)
    renderer.setViewport(0, 0, width, height)
  }

  // --- Objects under a point: the eyes draw no ids ------------------------------------------------------------

  idAtPixel(): number {
    console.warn('idAtPixel not implemented in stereo context.')
    return 0
  }

  idAtPixels(): number {
    return 0
  }

  idInPicture(): number {
    return 0
  }

  readbackTargetId(): null {
    return null
  }

  rolloverObjectViewport(): boolean {
    return false
  }

  rolloverObjectId(): boolean {
    return false
  }

  overlayUpdate(): boolean {
    return false
  }
}
