import { Box3, type Color, Vector3 } from '../foundation/three'
import type { GroundReflection } from '../render/passes/GroundReflection'
import type { GroundShadow } from '../render/passes/GroundShadow'
import type { RenderTarget } from '../render/RenderTarget'
import type { RenderBatch } from '../scene/RenderBatch'
import { HIDE_EVENT, ISOLATE_EVENT } from '../shared/eventNames'
import type { Viewer3DImpl } from './Viewer3DImpl'

type Batches = (RenderBatch | undefined)[]

/** Draws a model's batches over several pictures, into a picture of its own. */
class SpreadDrawing {
  batches: Batches = []
  private next = 0
  private perFrame = 0

  /** Takes so many pictures, with at least so many batches in each. */
  constructor(
    private readonly frames: number,
    private readonly atLeast: number,
  ) {}

  restart(batches: Batches): void {
    this.batches = batches
    this.next = 0
    this.perFrame = Math.max(Math.ceil(batches.length / this.frames), this.atLeast)
  }

  /** Answers whether all have been drawn. What the main view has culled is drawn as well. */
  continue(draw: (batch: RenderBatch) => void, allAtOnce = false): boolean {
    const { batches } = this
    for (let drawn = 0; this.next < batches.length && (allAtOnce || drawn < this.perFrame); this.next++) {
      const batch = batches[this.next]
      if (!batch) continue
      batch.forceVisible = true
      draw(batch)
      batch.forceVisible = false
      drawn++
    }
    return this.next === batches.length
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
  private isShadowOn = true
  /** What casts the shadow has changed since it was begun. */
  private isShadowOld = true
  private isDrawingShadow = false
  /** What casts the latest shadow that was begun. */
  private readonly casters = new Box3()
  /** As `setTransform` of the shadow takes it. */
  private shadowPlace: Parameters<GroundShadow['setTransform']> | undefined
  /** Drawn into the current picture already. */
  private shadowRendered = false
  private reflectionFinished = false
  private readonly shadowStyle: Style = {}
  private reflectionStyle: Style = {}
  private readonly shadowDrawing = new SpreadDrawing(10, 10)
  private readonly reflectionDrawing = new SpreadDrawing(20, 1)

  constructor(private readonly engine: Viewer3DImpl) {
    this.shadow = engine.parts.createShadow(engine.glrenderer())
    for (const type of [HIDE_EVENT, ISOLATE_EVENT]) engine.api.addEventListener(type, this.dropHiddenFloor)
  }

  hasShadow(): boolean {
    return this.isShadowOn
  }

  hasReflection(): boolean {
    return this.reflection !== undefined
  }

  /** Nothing will change before the scene does. */
  isSettled(): boolean {
    if (!this.hasGround()) return true
    return (
      !(this.isShadowOn && (this.isShadowOld || this.isDrawingShadow)) &&
      (!this.reflection || this.reflectionFinished)
    )
  }

  /** What stands in the picture, once more in another one of the same view. */
  drawAgain(): void {
    const { engine, reflection, shadow } = this
    const target = engine.renderer().getColorTarget()
    if (!this.hasGround()) return
    if (reflection) reflection.renderReflection(engine.camera, target)
    else if (this.shadowRendered) shadow.renderShadow(engine.camera, target)
  }

  /** Lets the driver finish the shadow's programs while there is nothing to show. */
  rehearse(): void {
    const target = this.engine.renderer().getColorTarget()
    if (this.isShadowOn && target) this.shadow.rehearse(target)
  }

  /** Finds out anew where the ground lies. */
  place(): void {
    const { engine, reflection } = this
    const { camera, model } = engine
    if ((!this.isShadowOn && !reflection) || model?.is2d()) return
    const box =
      (model && !model.isLoadDone() && model.getBoundingBox()) || engine.getVisibleBounds(true, false)
    if (box.isEmpty()) return
    this.isShadowOld = true
    const centre = box.getCenter(new Vector3())
    const right = new Vector3(1, 0, 0)
    const upright = box.clone()
    if (camera.worldUpTransform) {
      right.applyMatrix4(camera.worldUpTransform)
      upright.applyMatrix4(camera.worldUpTransform)
    }
    const size = upright.getSize(new Vector3())
    const side = 1.25 * Math.max(size.x, size.z)
    size.set(side, 1.01 * size.y, side)
    this.shadowPlace = [centre, size, camera.worldup.clone(), right]
    reflection?.setTransform(
      centre.clone().addScaledVector(camera.worldup, -size.y / 2),
      camera.worldup,
      size,
    )
  }

  /**
   * Answers true in the frame in which the first shadow was completed. The last one stays until the next is done, and
   * that is not begun anew while things move, or it would never be done.
   */
  updateShadow(colorCleared: boolean): boolean {
    const { engine, shadow } = this
    const queue = engine.modelQueue()
    if (!this.isShadowOn || !this.hasGround()) return false
    if (colorCleared) this.shadowRendered = false
    const isOther = this.shadowDrawing.batches !== queue.batchesOfBuildings()
    const isDue = isOther || (this.isShadowOld && !this.isDrawingShadow)
    if (isDue) this.beginShadow()
    if (shadow.isValid()) this.drawShadow()
    // It goes on with the next frame. This one is to show a new building, or one that has just been cut, without delay.
    if (isDue || !this.isDrawingShadow) return false
    if (!this.shadowDrawing.continue((batch) => shadow.renderIntoShadow(batch))) return false
    this.isDrawingShadow = false
    shadow.postprocess()
    if (this.shadowRendered && !this.reflection) {
      engine.loop.redrawUnseen()
      return false
    }
    this.drawShadow()
    return true
  }

  /** Below a floor the shadow is black: it must not show when that is hidden. */
  private readonly dropHiddenFloor = () => {
    if (this.engine.getVisibleBounds().containsBox(this.casters)) return
    this.shadow.forget()
    this.isDrawingShadow = false
  }

  private beginShadow(): void {
    this.isShadowOld = false
    this.isDrawingShadow = true
    this.casters.copy(this.engine.getVisibleBounds())
    if (this.shadowPlace) this.shadow.setTransform(...this.shadowPlace)
    this.shadow.clear()
    this.shadowDrawing.restart(this.engine.modelQueue().batchesOfBuildings())
  }

  /** Answers whether the picture has changed after the model was complete. */
  updateReflection(colorCleared: boolean): boolean {
    const { engine, reflection } = this
    const queue = engine.modelQueue()
    if (!reflection || !this.hasGround()) return false
    if (this.reflectionFinished && !colorCleared) return false
    if (colorCleared) {
      reflection.clear()
      reflection.updateCamera(engine.camera)
      // From below the ground nothing is mirrored, and nobody has to wait.
      this.reflectionFinished = reflection.isGroundCulled()
      this.reflectionDrawing.restart(queue.batchesOfBuildings())
    }
    if (reflection.isGroundCulled()) return false

    const draw = (batch: RenderBatch) => reflection.renderIntoReflection(batch)
    // The shadow lies on the layer, and may take longer.
    this.reflectionFinished =
      this.reflectionDrawing.continue(draw, !engine.progressiveRender) &&
      (!this.isShadowOn || (this.shadow.isValid() && !this.isDrawingShadow))
    if (!this.reflectionFinished && queue.isDone()) return false
    this.composeReflection(reflection)
    return queue.isDone()
  }

  /** A drawing stands on none, and a building only when it is complete. */
  private hasGround(): boolean {
    const { isLoading, model } = this.engine
    return !isLoading && model !== null && !model.is2d() && this.hasPicture()
  }

  /** A view of several pictures has none that could take the ground. */
  private hasPicture(): boolean {
    return this.engine.renderer().getColorTarget() !== undefined
  }

  toggleShadow(on: boolean): boolean {
    if (on === this.isShadowOn) return false
    this.isShadowOn = on
    this.shadow.forget()
    this.place()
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

  /** A model was unloaded: nothing of it may stay in memory. What is left begins anew with the next picture. */
  forgetBatches(): void {
    this.shadow.forget()
    this.shadowDrawing.restart([])
    this.reflectionDrawing.restart([])
  }

  /** After the GPU has forgotten everything. */
  rebuild(): void {
    this.shadow.forget()
    this.isDrawingShadow = false
    this.isShadowOld = true
    this.place()
  }

  dtor(): void {
    for (const type of [HIDE_EVENT, ISOLATE_EVENT]) {
      this.engine.api.removeEventListener(type, this.dropHiddenFloor)
    }
    this.dropReflection()
    this.shadow.dispose()
  }

  /** With a reflection the shadow lies on it, not on the picture. */
  private drawShadow(): void {
    if (this.shadowRendered || this.reflection) return
    const { engine } = this
    this.drawShadowInto(engine.renderer().getColorTarget())
  }

  /** An old shadow is black where a floor has just been cut away. */
  private drawShadowInto(target?: RenderTarget): void {
    const { engine, shadow } = this
    const isOld = this.isShadowOld || this.isDrawingShadow
    shadow.setCutPlanes(isOld ? engine.matman().getCutPlanes() : null)
    shadow.renderShadow(engine.camera, target)
    this.shadowRendered = true
  }

  private composeReflection(reflection: GroundReflection): void {
    const { engine, shadow } = this
    reflection.postprocess(engine.camera)
    if (this.isShadowOn && shadow.isValid()) this.drawShadowInto(reflection.outTarget)
    reflection.renderReflection(engine.camera, engine.renderer().getColorTarget())
  }

  private makeReflection(): void {
    const { engine } = this
    const { clientWidth, clientHeight } = engine.canvas
    this.reflection = engine.parts.createReflection(engine.glrenderer(), clientWidth, clientHeight)
    this.reflectionFinished = false
    this.reflectionStyle = {}
    this.place()
  }

  private dropReflection(): void {
    this.reflection?.cleanup()
    this.reflection = undefined
  }
}
