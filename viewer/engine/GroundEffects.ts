import { Box3, type Color, Vector3 } from '../foundation/three'
import type { GroundReflection } from '../render/passes/GroundReflection'
import type { GroundShadow } from '../render/passes/GroundShadow'
import type { RenderTarget } from '../render/RenderTarget'
import type { RenderBatch } from '../scene/RenderBatch'
import { VISIBILITY_CHANGE_EVENT } from '../shared/eventNames'
import type { EngineParts } from './engineParts'
import type { Outcome, Turn } from './frame/Steps'
import type { Stage } from './Stage'

type Batches = (RenderBatch | undefined)[]

/** Draws a model's batches over several pictures, into a picture of its own. */
class SpreadDrawing {
  private batches: Batches | undefined
  private next = 0
  private perFrame = 0

  /** Takes so many pictures, with at least so many batches in each. */
  constructor(
    private readonly frames: number,
    private readonly atLeast: number,
  ) {}

  /** Whether it is drawing these. */
  isOf(batches: Batches): boolean {
    return this.batches === batches
  }

  restart(batches: Batches): void {
    this.batches = batches
    this.next = 0
    this.perFrame = Math.max(Math.ceil(batches.length / this.frames), this.atLeast)
  }

  /** Lets go of what it was drawing. */
  stop(): void {
    this.batches = undefined
  }

  /** Answers whether all have been drawn. What the main view has culled is drawn as well. */
  continue(draw: (batch: RenderBatch) => void, allAtOnce: boolean): boolean {
    const { batches = [] } = this
    for (let drawn = 0; this.next < batches.length && (allAtOnce || drawn < this.perFrame); this.next++) {
      const batch = batches[this.next]
      if (!batch) continue
      batch.forceVisible = true
      draw(batch)
      batch.forceVisible = false
      drawn++
    }
    return this.next >= batches.length
  }
}

interface Style {
  color?: Color
  alpha?: number
}

/** Answers whether something in it is new. */
function changeStyle(current: Style, { color, alpha }: Style): boolean {
  const isNewColor = color !== undefined && !current.color?.equals(color)
  const isNewAlpha = alpha !== undefined && alpha !== current.alpha
  if (isNewColor) current.color = color.clone()
  if (isNewAlpha) current.alpha = alpha
  return isNewColor || isNewAlpha
}

/** The shadows and the mirror images of the buildings on the ground. Both are drawn little by little. */
export class GroundEffects {
  readonly shadow: GroundShadow
  private reflection: GroundReflection | undefined
  private hasPrograms = false
  private isShadowOn = true
  /** What casts the latest shadow that was begun. */
  private readonly casters = new Box3()
  private readonly shadowStyle: Style = {}
  private reflectionStyle: Style = {}
  private readonly shadowDrawing = new SpreadDrawing(10, 10)
  private readonly reflectionDrawing = new SpreadDrawing(20, 1)

  constructor(
    private readonly engine: Stage,
    private readonly parts: EngineParts,
  ) {
    this.shadow = parts.createShadow(engine.glrenderer())
    engine.api.addEventListener(VISIBILITY_CHANGE_EVENT, this.dropHiddenFloor)
  }

  hasShadow(): boolean {
    return this.isShadowOn
  }

  hasReflection(): boolean {
    return this.reflection !== undefined
  }

  // --- The steps of a picture -------------------------------------------------------------------------------

  /** A drawing stands on none, and a building only when it is complete. A view of several pictures has none for it. */
  private hasGround(): boolean {
    const { isLoading, model } = this.engine
    return this.hasPrograms && !isLoading && model?.is2d() === false && this.pictureTarget !== undefined
  }

  castsShadow(): boolean {
    return this.isShadowOn && this.hasGround()
  }

  /** Where there is a reflection, the shadow lies on that. */
  showsShadow(): boolean {
    return this.castsShadow() && !this.reflection && this.shadow.isValid()
  }

  showsReflection(): boolean {
    return this.reflection !== undefined && this.hasGround()
  }

  /** Whether a shadow is begun, and the batches are still those that cast it. */
  isCasting(): boolean {
    return this.shadowDrawing.isOf(this.engine.modelQueue().batchesOfBuildings())
  }

  /**
   * The last one stays until this one is done, also while things go on moving. The frame in which it is begun is to show
   * a new building, or one that has just been cut, without delay.
   */
  castShadow({ changed, isProgressive }: Turn): Outcome | undefined {
    const { engine, shadow, shadowDrawing } = this
    if (changed.size > 0 || !this.isCasting()) {
      const place = placeOfGround(engine)
      if (!place) return 'same'
      this.casters.copy(engine.getVisibleBounds())
      shadow.setTransform(place.centre, place.size, engine.camera.worldup.clone(), place.right)
      shadow.clear()
      shadowDrawing.restart(engine.modelQueue().batchesOfBuildings())
      if (isProgressive) return 'waiting'
    }
    if (!shadowDrawing.continue((batch) => shadow.renderIntoShadow(batch), !isProgressive)) return 'waiting'
    shadow.postprocess()
    return undefined
  }

  /** An old one is black where a floor has just been cut away. */
  showShadow(isOld: boolean, target = this.pictureTarget): void {
    const { engine, shadow } = this
    shadow.setCutPlanes(isOld ? engine.matman().getCutPlanes() : null)
    shadow.renderShadow(engine.camera, target)
  }

  /** While the model grows it is shown as far as it is there, and then only when it is done. */
  reflect({ changed, isProgressive, isOld }: Turn): Outcome | undefined {
    const { engine, reflection, reflectionDrawing, shadow } = this
    const queue = engine.modelQueue()
    if (!reflection) return 'same'
    if (changed.size > 0) {
      const place = placeOfGround(engine)
      if (!place) return 'same'
      const { worldup } = engine.camera
      const foot = place.centre.addScaledVector(worldup, -place.size.y / 2)
      reflection.setTransform(foot, worldup, place.size)
      reflection.clear()
      reflection.updateCamera(engine.camera)
      reflectionDrawing.restart(queue.batchesOfBuildings())
    }
    // From below the ground nothing is mirrored.
    if (reflection.isGroundCulled()) return 'same'
    const isMirrored = reflectionDrawing.continue(
      (batch) => reflection.renderIntoReflection(batch),
      !isProgressive,
    )
    // The shadow lies on the layer, and may take longer.
    const hasShadow = this.isShadowOn && shadow.isValid()
    const isShadowOld = isOld('shadow')
    const isWhole = isMirrored && (!this.isShadowOn || (hasShadow && !isShadowOld))
    if (!isWhole && queue.isDone()) return 'waiting'
    reflection.postprocess(engine.camera)
    if (hasShadow) this.showShadow(isShadowOld, reflection.outTarget)
    reflection.renderReflection(engine.camera, this.pictureTarget)
    return isWhole ? undefined : 'growing'
  }

  /** What stands in the picture, once more in another one of the same view. */
  drawAgain(): void {
    const { engine, reflection, pictureTarget } = this
    if (reflection && this.showsReflection()) reflection.renderReflection(engine.camera, pictureTarget)
    else if (this.showsShadow()) this.shadow.renderShadow(engine.camera, pictureTarget)
  }

  private get pictureTarget(): RenderTarget | undefined {
    return this.engine.renderer().getColorTarget()
  }

  /** Lets the driver finish the shadow's programs while there is nothing to show. Until then the ground is empty. */
  rehearse(): void {
    const { pictureTarget } = this
    this.hasPrograms = true
    if (this.isShadowOn && pictureTarget) this.shadow.rehearse(pictureTarget)
  }

  /** Below a floor the shadow is black: it must not show when that is hidden. */
  private readonly dropHiddenFloor = () => {
    if (!this.engine.getVisibleBounds().containsBox(this.casters)) this.forgetShadow()
  }

  private forgetShadow(): void {
    this.shadow.forget()
    this.shadowDrawing.stop()
  }

  // --- Settings ---------------------------------------------------------------------------------------------

  toggleShadow(on: boolean): boolean {
    if (on === this.isShadowOn) return false
    this.isShadowOn = on
    this.forgetShadow()
    this.engine.changes.count('ground')
    return true
  }

  toggleReflection(on: boolean): boolean {
    if (on === this.hasReflection()) return false
    if (on) this.makeReflection()
    else this.dropReflection()
    return true
  }

  /** Values for an effect that is off are dropped. Answers whether the picture changes. */
  setShadowStyle(style: Style): boolean {
    if (!this.isShadowOn || !changeStyle(this.shadowStyle, style)) return false
    if (style.color) this.shadow.setColor(style.color)
    if (style.alpha !== undefined) this.shadow.setAlpha(style.alpha)
    return true
  }

  setReflectionStyle(style: Style): boolean {
    if (!this.reflection || !changeStyle(this.reflectionStyle, style)) return false
    if (style.color) this.reflection.setColor(style.color)
    if (style.alpha !== undefined) this.reflection.setAlpha(style.alpha)
    return true
  }

  /** Of the canvas, in CSS pixels. */
  setSize(width: number, height: number): void {
    this.reflection?.setSize(width, height)
  }

  /** A model was unloaded, of which nothing may stay in memory, or the GPU has forgotten everything. */
  forget(): void {
    this.forgetShadow()
    this.reflectionDrawing.stop()
  }

  dtor(): void {
    this.engine.api.removeEventListener(VISIBILITY_CHANGE_EVENT, this.dropHiddenFloor)
    this.dropReflection()
    this.shadow.dispose()
  }

  private makeReflection(): void {
    const { engine, parts } = this
    const { clientWidth, clientHeight } = engine.camera
    this.reflection = parts.createReflection(engine.glrenderer(), clientWidth, clientHeight)
    this.reflectionStyle = {}
  }

  private dropReflection(): void {
    this.reflection?.cleanup()
    this.reflection = undefined
  }
}

/** Around the models, and to the right, as the camera stands; nothing when there is none. The box has the ground as its foot. */
function placeOfGround(engine: Stage): { centre: Vector3; size: Vector3; right: Vector3 } | undefined {
  const { model } = engine
  const { worldUpTransform } = engine.camera
  const box = (model && !model.isLoadDone() && model.getBoundingBox()) || engine.getVisibleBounds(true, false)
  if (box.isEmpty()) return undefined
  const centre = box.getCenter(new Vector3())
  const right = new Vector3(1, 0, 0)
  const upright = box.clone()
  if (worldUpTransform) {
    right.applyMatrix4(worldUpTransform)
    upright.applyMatrix4(worldUpTransform)
  }
  const size = upright.getSize(new Vector3())
  const side = 1.25 * Math.max(size.x, size.z)
  return { centre, size: size.set(side, 1.01 * size.y, side), right }
}
