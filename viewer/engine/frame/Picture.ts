import type { PictureKind } from '../../render/targetPlan'
import type { Thing } from './Changes'
import type { FrameBudget } from './FrameBudget'
import type { FrameHost } from './FrameHost'
import { ModelPass } from './ModelPass'
import { NewObjects } from './NewObjects'
import type { Rehearsal } from './Rehearsal'
import type { Outcome, Turn } from './Steps'

/** More than any picture takes. */
const ALL_AT_ONCE = 1e10

/** The models as they are on their way to the screen, over as many frames as they take. */
export class Picture {
  /** What it was begun for. */
  kind: PictureKind = 'resting'
  private reasons: ReadonlySet<Thing> = new Set()
  private readonly pass: ModelPass
  /** What it still lacks of the scene after the model. */
  private readonly newAfter = new NewObjects()

  constructor(
    private readonly engine: FrameHost,
    private readonly budget: FrameBudget,
    private readonly rehearsal: Rehearsal,
  ) {
    this.pass = new ModelPass(engine)
  }

  get isWhole(): boolean {
    return this.pass.isDone
  }

  /** Only a detail is better than in the last one, which stays until this one is whole. */
  get isUnseen(): boolean {
    return !this.isWhole && isForDetails(this.reasons)
  }

  /** Details wait until all else is there. */
  mayBegin({ changed }: Turn): boolean {
    return this.isWhole || !isForDetails(changed)
  }

  /** `clears`: from an empty background; otherwise only what has arrived is added. */
  begin({ changed, moved, timeStamp }: Turn, clears: boolean): void {
    const { engine, budget, isWhole } = this
    this.reportProgress(0)
    this.newAfter.forget()
    budget.begin(timeStamp, !isWhole)
    if (clears) this.kind = this.kindFor(moved)
    if (clears || isWhole) this.reasons = changed
    engine.renderer().beginScene(engine.scene, engine.camera, engine.lights, clears, this.kind)
    this.pass.begin(clears)
  }

  /** When the view rests, all is drawn once more. What takes several frames is to go on growing instead. */
  private kindFor(moved: boolean): PictureKind {
    const { engine, isWhole, rehearsal } = this
    const { sao } = engine.renderer().settings
    const isQuick = moved && engine.skipAOWhenMoving && !engine.isLoading && isWhole
    return sao && (isQuick || !rehearsal.hasEffects) ? 'moving' : 'resting'
  }

  drawModels(turn: Turn): Outcome | undefined {
    const { engine, budget, pass } = this
    const { changed, isProgressive, timeStamp } = turn
    if (changed.has('arrivals') && !changed.has('background')) this.begin(turn, false)
    const triangles = changed.size > 0 ? budget.triangles : budget.goOn(timeStamp)
    pass.drawSome(isProgressive ? triangles : ALL_AT_ONCE)
    this.reportProgress(pass.isDone ? 100 : 100 * engine.modelQueue().getRenderProgress())
    if (!pass.isDone) return 'growing'
    // What came before the last parts of the model may be painted over.
    this.newAfter.forget()
    return undefined
  }

  /** Only what is new: drawn over itself, what is translucent would grow. */
  drawObjectsAfter(): Outcome | undefined {
    const { engine, newAfter, isWhole } = this
    const isNew = newAfter.collect(engine.sceneAfter)
    if (isNew) engine.renderer().renderScenePart(newAfter.scene, true, true, true)
    if (isNew) return isWhole ? undefined : 'growing'
    return isWhole ? 'same' : 'waiting'
  }

  /** While the model is drawn, each new part of it may hide a part of the overlays: they are drawn every time. */
  drawOverlays(): Outcome | undefined {
    const { engine, isWhole } = this
    engine.overlays.followFragments()
    const isModelThere = isWhole && !engine.modelQueue().isEmpty()
    if (engine.showOverlaysWhileMoving || isModelThere) engine.renderOverlays()
    else engine.renderer().clearAllOverlays()
    return isWhole ? undefined : 'growing'
  }

  private reportProgress(percent: number): void {
    if (this.engine.model?.isLoadDone()) this.engine.signalProgress(percent)
  }
}

function isForDetails(things: ReadonlySet<Thing>): boolean {
  return things.size === 1 && things.has('details')
}
