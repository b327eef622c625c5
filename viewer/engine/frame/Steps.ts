import type { StepWatch } from '../../render/StepWatch'
import type { Changes, Thing } from './Changes'

export type StepName =
  | 'followers of the parts'
  | 'camera'
  | 'shadow'
  | 'background'
  | 'followers of the view'
  | 'shadow on the ground'
  | 'reflection'
  | 'model'
  | 'objects after the model'
  | 'overlays'
  | 'effects'
  | 'rehearsal'
  | 'refining'
  | 'screen'

/** What one call of `tick` knows and wants. */
export interface Frame {
  /** Milliseconds; 0 while the time is unknown. */
  timeStamp: number
  /** The camera has moved since the last frame, or has only just come to rest. */
  moved: boolean
  /** Nothing has moved, but soon something may: only what is asked for is drawn. */
  isHeld: boolean
  /** Only as much is drawn as the GPU can take in one picture. */
  isProgressive: boolean
}

export interface Turn extends Frame {
  /** What has changed since the step was last begun; nothing when it only goes on. */
  changed: ReadonlySet<Thing>
  /** The steps that this frame has drawn before. */
  drawn: ReadonlySet<StepName>
  /** Whether another step still has something to draw. */
  isOld(step: StepName): boolean
}

/** What has come of a draw, where that isn't all that the step writes, and new. */
export type Outcome =
  /** More comes with the next frames. */
  | 'growing'
  /** More comes with the next frames, and until then it is as it was. */
  | 'waiting'
  /** It is as it was. */
  | 'same'

/** A step of the picture. It is drawn when something that it reads has changed since, and goes on until all is there. */
export interface Step {
  readonly name: StepName
  readonly reads: readonly Thing[]
  readonly writes?: Thing
  /** Only in frames in which all steps before it are up to date: nobody has to wait for it. */
  readonly atLeisure?: true
  /** Whether it comes even so: an animation may go on for ever. */
  isOverdue?(): boolean
  /** Whether the picture has it at all. */
  isWanted?(): boolean
  /** Whether what was begun is to be ended first, however much has changed meanwhile. */
  endsFirst?(): boolean
  /** Whether it may be drawn now. */
  isDue?(turn: Turn): boolean
  // biome-ignore lint/suspicious/noConfusingVoidType: most have nothing to answer.
  draw(turn: Turn): Outcome | void
}

interface State {
  step: Step
  /** The counts of what it reads, as they were when it was begun. */
  seen: readonly number[]
  isWhole: boolean
}

/** Draws what is old of a list of steps, in its order. */
export class Steps {
  private readonly states: readonly State[]

  constructor(
    steps: readonly Step[],
    private readonly changes: Changes,
  ) {
    this.states = steps.map((step) => ({ step, seen: step.reads.map(() => 0), isWhole: true }))
  }

  /** Answers the names of those that were drawn. A step that fails stays old, and so do those after it. */
  drawOld(frame: Frame, watch: StepWatch): Set<StepName> {
    const drawn = new Set<StepName>()
    let isBusy = false
    for (const state of this.states) {
      const { atLeisure, isOverdue } = state.step
      if (!this.isOld(state) || (atLeisure && isBusy && !isOverdue?.())) continue
      if (this.drawIfDue(state, { ...frame, drawn }, watch)) drawn.add(state.step.name)
      isBusy = true
    }
    return drawn
  }

  private drawIfDue(state: State, frame: Omit<Turn, 'changed' | 'isOld'>, watch: StepWatch): boolean {
    const { step, isWhole } = state
    const goesOn = !isWhole && step.endsFirst?.()
    const changed = new Set(goesOn ? [] : step.reads.filter((_, i) => this.isNew(state, i)))
    const turn = { ...frame, changed, isOld: this.isOldStep }
    if (step.isDue?.(turn) === false) return false
    watch.run(step.name, () => this.draw(state, turn))
    return true
  }

  /** Whether a step has still something to draw. Without a name: any but those that only come at leisure. */
  readonly isOldStep = (name?: StepName): boolean =>
    this.states.some(
      (state) => (name ? state.step.name === name : !state.step.atLeisure) && this.isOld(state),
    )

  private draw(state: State, turn: Turn): void {
    const { step } = state
    const seen = step.reads.map((thing) => this.changes.of(thing))
    const outcome = step.draw(turn)
    if (turn.changed.size > 0) state.seen = seen
    state.isWhole = outcome !== 'growing' && outcome !== 'waiting'
    if (step.writes && (!outcome || outcome === 'growing')) this.changes.count(step.writes)
  }

  private isOld(state: State): boolean {
    const { step, isWhole } = state
    return step.isWanted?.() !== false && (!isWhole || step.reads.some((_, i) => this.isNew(state, i)))
  }

  private isNew({ step, seen }: State, i: number): boolean {
    return this.changes.of(step.reads[i]) !== seen[i]
  }
}
