import { callPage } from '../foundation/callPage'
import { Vector4 } from '../foundation/three'
import type { PictureKind } from '../render/targetPlan'
import type { ViewerMaterial } from '../render/ViewerMaterial'
import { VIEWER_RESIZE_EVENT } from '../shared/eventNames'
import { UPDATE_CAMERA } from './animation/Animation'
import { fitClipPlanes, pixelsPerUnit } from './clipPlanes'
import { FrameBudget } from './FrameBudget'
import { ModelPass } from './ModelPass'
import { NewObjects } from './NewObjects'
import { Refinement } from './Refinement'
import type { Viewer3DImpl } from './Viewer3DImpl'

/** More than any picture takes. */
const ALL_AT_ONCE = 1e10

/** For a picture to be whole after a movement, one of the moving view and one of the resting one. More come only while it moves. */
const MOST_FRAMES = 4

/** Milliseconds that somebody waits for a picture to be whole. */
const MOST_PATIENCE = 10_000

/** What one call of `tick` knows and wants. */
interface Frame {
  timeStamp: number
  moved: boolean
  /** Nothing has moved since the last picture, but soon something may: only what is asked for is drawn. */
  isHeld: boolean
  /** This frame starts the picture anew, from a cleared screen. */
  clears: boolean
  /** That the picture may still have. */
  triangles: number
  reportsProgress: boolean
  /** The picture is shown at the end of the frame, with or without ambient occlusion. */
  shows: false | 'with occlusion' | 'without occlusion'
}

/**
 * Draws the model in portions, picture after picture, and answers requests for a new one. When a picture is whole and
 * has been refined, nothing is drawn until somebody asks.
 */
export class FrameLoop {
  readonly budget = new FrameBudget()
  /** The last frame has drawn all that it was allowed to. */
  private wasCut = false
  /** When the present picture was begun, in the time of frames. */
  private begun = 0
  /** What the present picture has of the model. */
  private readonly pass: ModelPass
  private readonly refinement: Refinement
  /** What the present picture was begun for. */
  private kind: PictureKind = 'resting'
  /** The present picture is shown only when it is whole. */
  private isUnseen = false
  /** What lies over the model was drawn before all of the model was there. */
  private areOverlaysEarly = false
  /** What the picture still lacks of the scene after the model. */
  private readonly newAfter = new NewObjects()
  private readonly rehearsed: ViewerMaterial[] = []
  private request = 0
  private isOver = false
  private isTicking = false

  // What others have asked for since the last frame.
  private needsClear = false
  private needsUnseen = false
  private needsRender = false
  private overlayDirty = false
  private sceneDirty = false
  private cameraUpdated = false
  private newSize: { width: number; height: number } | undefined

  private hasShownModel = false
  private lastMoved = false
  private lastTimeStamp = 0
  private frameAverage = 1000 / 60

  constructor(private readonly engine: Viewer3DImpl) {
    this.pass = new ModelPass(engine)
    this.refinement = new Refinement(engine)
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

  /** The whole picture has become old. */
  redraw(): void {
    this.needsClear = true
    this.needsUnseen = false
  }

  /**
   * A detail of the picture has become old: nobody must see how the rest is drawn again. A picture that still grows is
   * completed first.
   */
  redrawUnseen(): void {
    this.needsUnseen = !this.needsClear
  }

  /** Parts have come that the picture lacks. */
  drawMissing(): void {
    this.needsRender = true
  }

  /** Only what lies over the model has become old. */
  redrawOverlays(): void {
    this.overlayDirty = true
  }

  private redrawAll(): void {
    this.redraw()
    this.redrawOverlays()
  }

  /** The ground must follow. */
  sceneUpdated(): void {
    this.sceneDirty = true
    this.redrawAll()
  }

  /** A program moved the camera. */
  cameraChanged(): void {
    this.cameraUpdated = true
  }

  /**
   * Draws a part of the model once with each of these when nothing else is to do: drivers finish a program only at its
   * first draw. The materials must not show anything.
   */
  rehearse(materials: readonly ViewerMaterial[]): void {
    this.rehearsed.push(...materials)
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
    }
  }

  private drawFrame(timeStamp: number, isProgressive = this.engine.progressiveRender): void {
    const { engine } = this
    this.applySize()
    engine.matman().updateMaterials()
    const animated = this.updateAnimations(timeStamp)
    // A page may close its viewer when the animation has ended.
    if (this.isOver) return
    const steered = engine.controls.update(timeStamp)
    const moved = animated || steered || this.cameraUpdated
    const isStill = !animated && !this.cameraUpdated && engine.controls.isHeld === true
    this.cameraUpdated = false
    if (moved && !isStill) this.redrawAll()
    else if (!moved && this.kind === 'moving') this.redrawUnseen()
    if (this.overlayDirty) engine.overlays.followFragments()
    if (engine.renderer().overlayUpdate(timeStamp)) this.overlayDirty = true
    if (this.sceneDirty) engine.ground.place()
    this.sceneDirty = false

    // Requests that come from here on are for the next frame.
    const isWhole = this.pass.isDone
    const startsUnseen = isWhole && this.needsUnseen
    if (startsUnseen) this.redraw()
    const { needsClear, needsRender } = this
    this.needsClear = this.needsRender = false
    if (needsClear || isWhole) this.isUnseen = startsUnseen
    if (needsRender || (needsClear && !startsUnseen)) this.refinement.pause(timeStamp)
    const frame: Frame = {
      timeStamp,
      moved,
      isHeld: moved && !needsClear && !needsRender,
      clears: needsClear,
      triangles: isProgressive ? this.budget.triangles : ALL_AT_ONCE,
      reportsProgress: Boolean(engine.model?.isLoadDone()),
      shows: false,
    }
    try {
      if (needsClear || needsRender) this.beginPass(frame)
      else if (frame.isHeld) this.hold(frame)
      else if (isWhole) this.budget.rest(timeStamp)
      else if (isProgressive) frame.triangles = this.budget.goOn(timeStamp)
      this.draw(frame)
      if (!frame.isHeld) this.wasCut = frame.triangles <= 0
    } catch (error) {
      this.needsClear ||= needsClear
      this.needsRender ||= needsRender
      this.cameraUpdated ||= moved
      throw error
    }
    if (this.isUnseen && !this.pass.isDone) frame.shows = false
    if (frame.shows) {
      engine.renderer().composeFinalFrame(frame.shows === 'without occlusion')
      this.measure(timeStamp)
    } else if (this.pass.isDone && !moved) {
      this.drawAtLeisure(frame)
    }
    this.lastMoved = moved
    this.lastTimeStamp = timeStamp
  }

  renderOverlays(): void {
    const { engine } = this
    engine.engineLights.withOverlayLights(engine.lightPresetRow(), () => {
      engine.renderer().renderOverlays(engine.overlayScenes.values(), engine.lights)
    })
    this.overlayDirty = false
  }

  /**
   * For a picture that somebody keeps: it has at once what would still have come with the next frames. A listener that
   * asks for one in the middle of a frame gets what is there.
   */
  completePicture(): void {
    if (!this.hasShownModel || this.isTicking) return
    const { budget, refinement } = this
    const { pictureTime } = refinement
    for (let i = 0; i < MOST_FRAMES && this.lacksSomething(); i++) this.drawFrame(this.lastTimeStamp, false)
    // Frames without a pause between them don't tell what the device can take.
    budget.rest(this.lastTimeStamp)
    refinement.pictureTime = pictureTime
    if (this.pass.isDone && this.kind === 'resting') refinement.finish()
  }

  /** The next frames complete the picture without holding up the page. A view that goes on moving is not waited for. */
  whenWhole(use: () => void): void {
    const end = performance.now() + MOST_PATIENCE
    const look = () => {
      if (this.isOver) return
      if (this.lacksSomething() && performance.now() < end) requestAnimationFrame(look)
      else use()
    }
    look()
  }

  private lacksSomething(): boolean {
    if (this.engine.camera.dirty) return true
    const { cameraUpdated, needsClear, needsRender, needsUnseen, newSize, overlayDirty, sceneDirty } = this
    const isAsked = cameraUpdated || needsClear || needsRender || needsUnseen || overlayDirty || sceneDirty
    return isAsked || newSize !== undefined || !this.pass.isDone || this.kind !== 'resting'
  }

  /**
   * Drawing would hold up the page until the GPU has the programs for it. Until the first building is there, nothing
   * is lost by leaving the page free for its files instead.
   */
  private waitsForPrograms(): boolean {
    if (this.hasShownModel) return false
    const { model } = this.engine
    const isLinking = this.engine.glrenderer().isLinking()
    if (!isLinking) {
      this.engine.renderer().rehearse()
      this.engine.ground.rehearse()
    }
    const waits = !model?.isLoadDone() && isLinking
    this.hasShownModel = model !== null && !waits
    return waits
  }

  // --- The steps of a frame ---------------------------------------------------------------------------------

  private beginPass(frame: Frame): void {
    const { engine } = this
    this.reportProgress(frame, 0)
    this.newAfter.forget()
    this.begun = frame.timeStamp
    this.budget.begin(frame.timeStamp, this.wasCut)
    this.fitCamera()
    if (frame.clears) this.kind = this.kindOf(frame)
    engine.renderer().beginScene(engine.scene, engine.camera, engine.lights, frame.clears, this.kind)
    if (frame.moved) engine.api.fireEvent(engine.cameraChangedEvent)
    this.pass.begin(frame.moved || frame.clears)
  }

  /** When the view rests, all is drawn once more. What takes several frames is to go on growing instead. */
  private kindOf({ moved }: Frame): PictureKind {
    const { engine, wasCut } = this
    const { sao, toonShaded } = engine.renderer().settings
    if (engine.isLoading) return 'resting'
    return moved && engine.skipAOWhenMoving && sao && !toonShaded && !wasCut ? 'moving' : 'resting'
  }

  /** Whoever follows the view still hears of it. */
  private hold({ timeStamp }: Frame): void {
    const { engine, budget } = this
    budget.rest(timeStamp)
    engine.api.fireEvent(engine.cameraChangedEvent)
  }

  private fitCamera(): void {
    const { engine } = this
    const { camera } = engine
    engine.setWorldUp(camera.worldup)
    if (!engine.model) return
    const visible = engine.getVisibleBounds(true, this.overlayDirty)
    if (visible.isEmpty()) return
    const free = camera.isPerspective ? engine.modelQueue().distanceTo(camera.position) : 0
    fitClipPlanes(camera, engine.getVisibleBounds(true), visible, engine.ground.hasReflection(), free)
    const { deviceWidth = 0, deviceHeight = 0 } = engine.renderer().settings
    // A drawing is a surface too, whose scale counts where one looks.
    const sheet = engine.model.is2d() ? new Vector4(0, 0, 1, -visible.max.z) : undefined
    const [cut = sheet] = engine.matman().getCutPlanesRaw()
    const scale = pixelsPerUnit(camera, visible, deviceHeight, cut)
    engine.matman().updatePixelScale({ pixelsPerUnit: scale, deviceWidth, deviceHeight })
    engine.matman().showDrawingsInSpace(camera.isPerspective || !engine.api.navigation.getIs2D())
  }

  private draw(frame: Frame): void {
    const { engine } = this
    if (engine.ground.updateShadow(frame.clears)) this.overlayDirty = true
    if (engine.ground.updateReflection(frame.clears)) frame.shows = 'with occlusion'
    const isGrowing = !this.pass.isDone && !frame.isHeld
    if (isGrowing) {
      this.drawModels(frame)
      this.overlayDirty ||= this.areOverlaysEarly
    }
    if (isGrowing || this.overlayDirty) this.drawNewAfter(frame)
    if (this.overlayDirty) this.drawOverlays(frame)
    if (this.lastMoved && !frame.moved && engine.skipAOWhenMoving) frame.shows = 'with occlusion'
  }

  private drawModels(frame: Frame): void {
    const { engine, pass } = this
    frame.triangles = pass.drawSome(frame.triangles)
    if (!frame.moved && !this.overlayDirty) frame.shows = 'with occlusion'
    if (!pass.isDone) {
      this.reportProgress(frame, 100 * engine.modelQueue().getRenderProgress())
      return
    }
    this.refinement.pictureTime = frame.timeStamp - this.begun
    // What came before the last parts of the model may be painted over.
    this.newAfter.forget()
    frame.shows = frame.moved && engine.skipAOWhenMoving ? 'without occlusion' : 'with occlusion'
    this.reportProgress(frame, 100)
  }

  /** While the model is drawn, each new part of it may hide a part of the overlays: they are drawn every time. */
  private drawOverlays(frame: Frame): void {
    const { engine } = this
    const isEmpty = engine.modelQueue().isEmpty()
    const isDrawing = !this.pass.isDone
    if (engine.showOverlaysWhileMoving || !(isEmpty || isDrawing)) {
      this.renderOverlays()
      this.areOverlaysEarly = isDrawing
    } else {
      engine.renderer().clearAllOverlays()
    }
    const isUnsettled = frame.moved || isEmpty || isDrawing
    frame.shows = engine.skipAOWhenMoving && isUnsettled ? 'without occlusion' : 'with occlusion'
  }

  /** Drawn over itself, what is translucent would grow; and any drawing throws the occlusion away. */
  private drawNewAfter({ timeStamp }: Frame): void {
    const { engine, newAfter } = this
    if (!newAfter.collect(engine.sceneAfter)) return
    engine.renderer().renderScenePart(newAfter.scene, true, true, true)
    this.refinement.pause(timeStamp)
  }

  private drawAtLeisure({ timeStamp, triangles }: Frame): void {
    const { engine, refinement } = this
    if (this.rehearsed.length > 0) this.drawRehearsed()
    else if (refinement.goOn(timeStamp, triangles)) engine.renderer().composeFinalFrame()
  }

  private drawRehearsed(): void {
    const { engine } = this
    const batch = engine.modelQueue().getGeomScenes().find(Boolean)
    if (!batch || engine.glrenderer().isLinking()) return
    batch.overrideMaterial = this.rehearsed.pop() ?? null
    engine.renderer().renderScenePart(batch, true, false, true)
    batch.overrideMaterial = null
  }

  // --- Size, animations and time ----------------------------------------------------------------------------

  private applySize(): void {
    const { engine, newSize } = this
    if (!newSize) return
    this.newSize = undefined
    const { width, height } = newSize
    const heightBefore = engine.camera.clientHeight
    engine.camera.aspect = width / height
    engine.camera.clientWidth = width
    engine.camera.clientHeight = height
    // Whoever follows the camera over the picture has to move.
    engine.syncCamera()
    engine.renderer().setSize(width, height)
    engine.controls.handleResize()
    engine.ground.setSize(width, height)
    this.redrawAll()
    engine.api.fireEvent({ type: VIEWER_RESIZE_EVENT, width, height })
    const { navigation } = engine.api
    // By now the panels have found their new places, too.
    const isRenewed = engine.fileView.renew() || navigation.renewFit()
    if (!isRenewed && navigation.getIs2D()) navigation.keepScale(height / heightBefore)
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

  private reportProgress({ reportsProgress }: Frame, percent: number): void {
    if (reportsProgress) this.engine.signalProgress(percent)
  }

  private measure(timeStamp: number): void {
    if (!(this.lastTimeStamp > 0)) return
    this.frameAverage = 0.8 * this.frameAverage + 0.2 * (timeStamp - this.lastTimeStamp)
    callPage(() => this.engine.fpsCallback?.(this.fps()))
  }
}
