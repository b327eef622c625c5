import { MathUtils, Vector3 } from '../../foundation/three'
import type { AnimationHandler } from './AnimationHandler'
import type { AnimationHost } from './AnimationHost'
import {
  type AnimationTrack,
  findKeyPair,
  type KeyField,
  type PreparedKey,
  prepareKeys,
} from './animationDocument'

/** Seconds beyond its first and last key in which a running track still does something. */
const OUT_OF_RANGE = 0.5
/** Seconds before a key from which values that can't be blended are taken from it. */
const STEP_WINDOW = 0.1

/** Bits that tell what an update has changed. */
export const UPDATE_SCENE = 1
export const UPDATE_CAMERA = 2

/** What a track belongs to. */
export interface TrackOwner {
  viewer: AnimationHost
  animationHandler: AnimationHandler
  /** Bits for the next update. */
  updateFlag: number
}

/** A moment between two keys. */
export interface KeySpan {
  from: PreparedKey
  to: PreparedKey
  /** From 0 at the first key to 1 at the second. */
  share: number
  /** For values that can't be blended: the key that counts. */
  step: PreparedKey
}

/** Base of the tracks: a clock of its own, and the search for the keys that count at a moment. */
export abstract class Animation {
  /** Fields that the kind of track animates, in the order in which they are applied. */
  protected abstract readonly keyTypes: readonly KeyField[]
  currentTime = 0
  isPlaying = false
  isPaused = true
  protected readonly keys: PreparedKey[]

  constructor(
    protected readonly data: AnimationTrack,
    protected readonly animator: TrackOwner,
  ) {
    this.keys = prepareKeys(data.hierarchy?.[0]?.keys)
  }

  protected get viewer(): AnimationHost {
    return this.animator.viewer
  }

  protected get startKeyTime(): number {
    return this.keys[0].time
  }

  protected get endKeyTime(): number {
    return this.keys[this.keys.length - 1].time
  }

  play(startTime = 0): void {
    this.currentTime = startTime
    this.isPlaying = true
    this.isPaused = false
    this.animator.animationHandler.play(this)
  }

  /** Pauses a running track and resumes a paused one. */
  pause(): void {
    if (this.isPaused) this.animator.animationHandler.play(this)
    else this.animator.animationHandler.stop(this)
    this.isPaused = !this.isPaused
  }

  stop(): void {
    this.isPlaying = false
    this.isPaused = false
    this.animator.animationHandler.stop(this)
  }

  /** Shows the track at a time, however far from its keys, and leaves it paused. */
  goto(time: number): void {
    if (!this.isPlaying) this.play(0)
    if (!this.isPaused) this.pause()
    this.update(time - this.currentTime)
  }

  update(delta: number): void {
    if (!this.isPlaying) return
    const before = this.currentTime
    this.currentTime += delta
    // A step across the end must not leave things halfway.
    const crossesEnd = before < this.endKeyTime && this.currentTime > this.endKeyTime
    if (this.isPlayingOutOfRange() && !crossesEnd) return
    if (this.isPaused && this.currentTime < this.startKeyTime && this.waitsForStart()) return
    this.applyAt(crossesEnd && !this.isPaused ? this.endKeyTime : this.currentTime)
  }

  isPlayingOutOfRange(): boolean {
    const { currentTime, startKeyTime, endKeyTime } = this
    return (
      !this.isPaused && (currentTime < startKeyTime - OUT_OF_RANGE || currentTime > endKeyTime + OUT_OF_RANGE)
    )
  }

  protected abstract applyField(field: KeyField, span: KeySpan): void

  /** After the fields of one moment. */
  protected finish(): void {}

  /** A track that shows nothing before its first key hides here, and answers true. */
  protected waitsForStart(): boolean {
    return false
  }

  private applyAt(time: number): void {
    for (const field of this.keyTypes) {
      const [from, to] = findKeyPair(this.keys, field, time)
      if (from.time === to.time || !(field in from) || !(field in to)) continue
      const share = MathUtils.clamp((time - from.time) / (to.time - from.time), 0, 1)
      const step = Math.abs(time - to.time) < STEP_WINDOW ? to : from
      this.applyField(field, { from, to, share, step })
    }
    this.finish()
  }
}

const end = new Vector3()

/** Puts a vector a share of the way between the values of two keys. */
export function blend(target: Vector3, from: number[] = [], to: number[] = [], share: number): Vector3 {
  return target.fromArray(from).lerp(end.fromArray(to), share)
}
