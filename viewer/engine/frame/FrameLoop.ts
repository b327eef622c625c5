import { callPage } from '../../foundation/callPage'
import { VIEWER_RESIZE_EVENT } from '../../shared/eventNames'
import { UPDATE_CAMERA } from '../animation/Animation'
import { FrameBudget } from './FrameBudget'
import type { FrameHost } from './FrameHost'
import { Picture } from './Picture'
import { pictureSteps } from './pictureSteps'
import { Refinement } from './Refinement'
import { Rehearsal } from './Rehearsal'
import { Steps } from './Steps'

/**
 * For a picture to be whole after a movement: one of the moving view, one of the resting one, its shadow, and one more
 * with that. More come only while it moves.
 */
const MOST_FRAMES = 6

/** Milliseconds for a package to come. */
const HEAD_START = 500

/** Milliseconds that somebody waits for a picture to be whole. */
const MOST_PATIENCE = 10_000

/**
 * Lets the view move in every display frame, and draws what has become old since the last one. When the picture is whole
 * and has been refined, nothing is drawn until something changes.
 */
export class FrameLoop {
  readonly budget = new FrameBudget()
  private readonly picture: Picture
  private readonly refinement: Refinement
  readonly rehearsal: Rehearsal
  private readonly steps: Steps
  private readonly created = performance.now()
  private request = 0
  private isOver = false
  private isTicking = false
  private newSize: { width: number; height: number } | undefined
  /** Of the view when what it shows was last fitted into it, if it has another shape now. */
  private heightBefore: number | undefined
  private hasShownModel = false
  private lastMoved = false
  private lastTimeStamp = 0
  private frameAverage = 1000 / 60

  constructor(private readonly engine: FrameHost) {
    this.rehearsal = new Rehearsal(engine)
    this.picture = new Picture(engine, this.budget, this.rehearsal)
    this.refinement = new Refinement(engine, this.budget)
    const steps = pictureSteps(engine, this.picture, this.refinement, this.rehearsal)
    this.steps = new Steps(steps, engine.changes)
  }

  /** The next frame is asked for first, so that a failure in one does not end the loop. */
  run(timeStamp = 0): void {
    this.request = requestAnimationFrame((next) => this.run(next))
    if (!this.waitsForPrograms()) this.tick(timeStamp)
  }

  stop(): void {
    this.isOver = true
    cancelAnimationFrame(this.request)
  }

  resize(width: number, height: number): void {
    this.newSize = { width, height }
  }

  fps(): number {
    return 1000 / this.frameAverage
  }

  /** One frame. Milliseconds; 0 while the time is unknown. */
  tick(timeStamp: number): void {
    this.isTicking = true
    try {
      this.drawFrame(timeStamp)
    } finally {
      this.isTicking = false
      this.lastTimeStamp = timeStamp
    }
  }

  /** `isKept`: somebody wants the picture now, as it will be when the view rests. */
  private drawFrame(timeStamp: number, isKept = false): void {
    const { engine, budget, steps } = this
    const { changes, controls } = engine
    this.applySize()
    this.renewView()
    engine.matman().updateMaterials()
    const animated = this.updateAnimations(timeStamp)
    // A page may close its viewer when the animation has ended.
    if (this.isOver) return
    const steered = controls.update(timeStamp)
    const isStill = steered && controls.isHeld === true
    if (animated || (steered && !isStill)) changes.count('view')
    const isHeld = isStill && !isKept && !this.hasMoved()
    if (isHeld) changes.count('held')
    const moved = this.hasMoved()
    if (this.lastMoved && !moved) this.tellRest()
    this.lastMoved = moved
    if (engine.renderer().overlayUpdate(timeStamp)) changes.count('highlight')
    const isProgressive = engine.progressiveRender && !isKept
    const drawn = steps.drawOld({ timeStamp, moved, isHeld, isProgressive }, engine.glrenderer().stepWatch)
    if (!drawn.has('model')) budget.rest(timeStamp)
    if (drawn.has('screen')) engine.canvas.style.opacity = ''
    if (drawn.has('screen') && !drawn.has('refining')) this.measure(timeStamp)
  }

  /** What was left out while the view moved comes now: with a picture of its own, or with the next composing. */
  private tellRest(): void {
    const { changes, skipAOWhenMoving } = this.engine
    if (this.picture.kind === 'moving' && this.rehearsal.hasEffects) changes.count('details')
    else if (skipAOWhenMoving) changes.count('rest')
  }

  /** Since those who follow the camera last heard of it. */
  private hasMoved(): boolean {
    return this.steps.isOldStep('followers of the view')
  }

  /**
   * For a picture that somebody keeps: it has at once what would still have come with the next frames. A listener that
   * asks for one in the middle of a frame gets what is there.
   */
  completePicture(): void {
    if (!this.hasShownModel || this.isTicking) return
    this.rehearsal.tryEffects(true)
    for (let i = 0; i < MOST_FRAMES && this.lacksSomething(); i++) this.drawFrame(this.lastTimeStamp, true)
    // Frames without a pause between them don't tell what the device can take.
    this.budget.rest(this.lastTimeStamp)
    if (!this.lacksSomething()) this.refinement.finish()
  }

  /** The next frames complete the picture without holding up the page. While something moves, nobody waits for them. */
  whenWhole(use: () => void): void {
    const { changes } = this.engine
    const countMoves = () => changes.of('view') + changes.of('parts')
    const end = performance.now() + MOST_PATIENCE
    const moves = countMoves()
    const look = () => {
      if (this.isOver) return
      const mayWait = countMoves() === moves && performance.now() < end
      if (mayWait && this.lacksSomething()) requestAnimationFrame(look)
      else use()
    }
    look()
  }

  /** Whether the next frames will bring something that is missing in the picture. */
  lacksSomething(): boolean {
    const isUnseen = this.newSize !== undefined || this.engine.camera.dirty
    return isUnseen || this.picture.kind === 'moving' || this.steps.isOldStep()
  }

  /**
   * Drawing would hold up the page until the GPU has the programs for it. Until the first building is there, nothing
   * is lost by leaving both free for its files instead. On a slower line they have time for the background and effects.
   */
  private waitsForPrograms(): boolean {
    if (this.hasShownModel) return false
    const { model } = this.engine
    const isEarly = !model && performance.now() < this.created + HEAD_START
    const waits = !model?.isLoadDone() && (this.engine.glrenderer().isLinking(false) || isEarly)
    this.hasShownModel = model !== null && !waits
    return waits
  }

  private applySize(): void {
    const { engine, newSize } = this
    if (!newSize) return
    this.newSize = undefined
    const { width, height } = newSize
    this.heightBefore ??= engine.camera.clientHeight
    engine.camera.aspect = width / height
    engine.camera.clientWidth = width
    engine.camera.clientHeight = height
    // Whoever follows the camera over the picture has to move.
    engine.syncCamera()
    engine.renderer().setSize(width, height)
    engine.controls.handleResize()
    engine.ground.setSize(width, height)
    engine.changes.count('canvas')
    engine.api.fireEvent({ type: VIEWER_RESIZE_EVENT, width, height })
  }

  /** By now the panels have found their new places, too. A view that is on its way somewhere is renewed there. */
  private renewView(): void {
    const { heightBefore, engine } = this
    if (heightBefore === undefined) return
    const { fileView, camera } = engine
    const { navigation } = engine.api
    if (fileView.isLeaving()) {
      navigation.renewFit()
      return
    }
    this.heightBefore = undefined
    const isRenewed = fileView.renew() || navigation.renewFit()
    if (!isRenewed && navigation.getIs2D()) navigation.keepScale(camera.clientHeight / heightBefore)
    // No hand has moved it: an animation plays on.
    navigation.updateCamera()
  }

  private updateAnimations(timeStamp: number): boolean {
    const { keyFrameAnimator } = this.engine
    if (!keyFrameAnimator) return false
    const step = this.lastTimeStamp > 0 ? (timeStamp - this.lastTimeStamp) / 1000 : 0
    const changes = keyFrameAnimator.update(step)
    if (changes) this.engine.sceneUpdated(true)
    return (changes & UPDATE_CAMERA) !== 0
  }

  private measure(timeStamp: number): void {
    if (!(this.lastTimeStamp > 0)) return
    this.frameAverage = 0.8 * this.frameAverage + 0.2 * (timeStamp - this.lastTimeStamp)
    callPage(() => this.engine.fpsCallback?.(this.fps()))
  }
}
