import { callPage } from '../../foundation/callPage'
import type { RenderModel } from '../../scene/RenderModel'
import { type Animation, type TrackOwner, UPDATE_CAMERA, UPDATE_SCENE } from './Animation'
import { AnimationHandler } from './AnimationHandler'
import type { AnimationHost } from './AnimationHost'
import { AnnotationAnimation } from './AnnotationAnimation'
import { type AnimationSet, type AnimationTrack, prepareKeys } from './animationDocument'
import { CameraAnimation } from './CameraAnimation'
import { MeshAnimation } from './MeshAnimation'
import { PolylineAnimation } from './PolylineAnimation'
import { VisibilityAnimation } from './VisibilityAnimation'

/** Plays all animation tracks of one model on one timeline. Times are in seconds. */
export class KeyFrameAnimator implements TrackOwner {
  readonly UPDATE_SCENE = UPDATE_SCENE
  readonly UPDATE_CAMERA = UPDATE_CAMERA
  animations: Animation[] = []
  /** Times at which the user can stop, rising. */
  keys: number[] = []
  isPlaying = false
  isPaused = true
  areCameraAnimationsPaused = false
  /** What has changed since the last `update`. */
  updateFlag = 0
  currentTime = 0
  duration: number
  readonly animationHandler = new AnimationHandler()
  private onPlayCallback: ((percent: number) => void) | undefined

  constructor(
    readonly viewer: AnimationHost,
    private readonly model: RenderModel,
    { duration, animations = [] }: AnimationSet,
  ) {
    this.addAll(animations)
    const isTime = typeof duration === 'number' && duration >= 0
    this.duration = isTime ? duration : (this.keys.at(-1) ?? 0)
    this.goto(0)
  }

  /** Ends everything. Parts, materials and camera stay as they are. */
  destroy(): void {
    this.stop()
    this.animations = []
    this.keys = []
  }

  add(record: AnimationTrack): void {
    this.addAll([record])
  }

  /** A building may have thousands: their times are sorted once. */
  private addAll(records: readonly AnimationTrack[]): void {
    const times = new Set(this.keys)
    for (const record of records) {
      const entries = record.hierarchy ?? []
      if ((entries[0]?.keys?.length ?? 0) < 2) continue
      this.updateFlag |= UPDATE_SCENE
      const animation = this.makeTrack(record)
      if (!animation) continue
      this.animations.push(animation)
      for (const key of entries.flatMap(({ keys }) => prepareKeys(keys)))
        if (!('xk' in key)) times.add(key.time)
    }
    this.keys = Array.from(times).sort((a, b) => a - b)
  }

  /** One step; answers which of scene and camera changed, as bits. */
  update(delta: number): number {
    this.animationHandler.update(delta)
    let changes = this.updateFlag
    if (this.isPlaying && !this.isPaused) {
      this.currentTime = Math.min(this.currentTime + delta, this.duration)
      callPage(() => this.onPlayCallback?.(this.duration > 0 ? (this.currentTime / this.duration) * 100 : 0))
      // Who is told of the end may have paused already.
      if (this.currentTime >= this.duration && !this.isPaused) this.pause()
      changes |= UPDATE_SCENE
    }
    this.updateFlag = 0
    return changes
  }

  /** Plays, pauses what plays, and begins again at the end. The callback gets the progress in percent. */
  play(startTime = 0, onPlayCallback?: (percent: number) => void): void {
    this.onPlayCallback = onPlayCallback
    if (this.currentTime >= this.duration) this.goto(0)
    if (this.isPlaying) {
      this.pause()
      return
    }
    for (const animation of this.animations) animation.play(startTime)
    this.isPlaying = true
    this.isPaused = false
  }

  /** Pauses or resumes. */
  pause(): void {
    for (const animation of this.animations) if (animation.isPaused === this.isPaused) animation.pause()
    this.isPaused = !this.isPaused
    this.areCameraAnimationsPaused = this.isPaused
  }

  pauseCameraAnimations(): void {
    for (const animation of this.animations) if (animation instanceof CameraAnimation) animation.pause()
    this.areCameraAnimationsPaused = !this.areCameraAnimationsPaused
  }

  stop(): void {
    for (const animation of this.animations) animation.stop()
    this.isPlaying = false
    this.isPaused = false
  }

  goto(time?: number): void {
    if (time === undefined) return
    for (const animation of this.animations) animation.goto(time)
    this.isPlaying = true
    this.isPaused = true
    this.currentTime = time
    this.updateFlag |= UPDATE_SCENE
  }

  next(): void {
    this.goto(this.keys.find((time) => time > this.currentTime) ?? this.keys.at(-1))
  }

  prev(): void {
    this.goto(this.keys.filter((time) => time < this.currentTime).at(-1) ?? this.keys[0])
  }

  /** Nothing for unknown kinds and for objects that can't be seen. */
  private makeTrack(record: AnimationTrack): Animation | undefined {
    if (record.type === 'camera') return new CameraAnimation(record, this)
    if (record.type === 'annotation') return new AnnotationAnimation(record, this)
    if (record.type === 'polyline') return new PolylineAnimation(record, this)
    if (record.type !== 'mesh' && record.type !== 'visibility') return undefined

    const fragIds: number[] = []
    this.model.enumObjectFragments(record.id as number, true, (fragId) => fragIds.push(fragId))
    if (fragIds.length === 0) return undefined
    return record.type === 'mesh'
      ? new MeshAnimation(this.model.getFragmentList(), fragIds, record, this)
      : new VisibilityAnimation(this.model, fragIds, record, this)
  }
}
