interface RunningTrack {
  update(delta: number): void
}

/** The running tracks, in the order in which they were started. */
export class AnimationHandler {
  private readonly animations = new Set<RunningTrack>()

  play(animation: RunningTrack): void {
    this.animations.add(animation)
  }

  stop(animation: RunningTrack): void {
    this.animations.delete(animation)
  }

  /** Seconds. */
  update(delta: number): void {
    for (const animation of this.animations) animation.update(delta)
  }
}
