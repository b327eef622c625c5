import type { Animation } from './Animation'

/** The running tracks, in the order in which they were started. */
export class AnimationHandler {
  private readonly animations = new Set<Animation>()

  play(animation: Animation): void {
    this.animations.add(animation)
  }

  stop(animation: Animation): void {
    this.animations.delete(animation)
  }

  /** Seconds. */
  update(delta: number): void {
    for (const animation of this.animations) animation.update(delta)
  }
}
