import { Extension } from '../../core/Extension'
import type { KeyFrameAnimator } from '../../engine/animation/KeyFrameAnimator'
import { MathUtils } from '../../foundation/three'
import {
  ANIMATION_READY_EVENT,
  CAMERA_CHANGE_EVENT,
  ESCAPE_EVENT,
  EXPLODE_CHANGE_EVENT,
  MODEL_UNLOADED_EVENT,
} from '../../shared/eventNames'
import type { GuiViewer3D } from '../../ui/gui/GuiViewer3D'
import { addToolButton } from '../../ui/gui/toolButton'
import { whenToolbarReady } from '../../ui/gui/toolbarReady'
import type { Button } from '../../ui/toolbar/Button'
import { AnimationToolbar } from './AnimationToolbar'
import { convertSecsToHMS } from './timeLabel'

const PLAY = { tip: 'Play', icon: 'toolbar-animationPlayIcon' }
const PAUSE = { tip: 'Pause', icon: 'toolbar-animationPauseIcon' }

/** Plays the animation that a model brings along, for users and by script. Times are in seconds. */
export class AnimationExtension extends Extension {
  private toolbar: AnimationToolbar | null = null
  private playButton: Button | null = null
  /** Where the animation stood when exploding the model has rewound it. */
  private prevAnimationTime = 0

  override load(): boolean {
    const { own } = this
    own.listen(ANIMATION_READY_EVENT, () => this.onAnimationReady())
    own.listen(MODEL_UNLOADED_EVENT, () => {
      if (this.animator) return
      this.hideAnimateToolbar()
      this.updateUI()
    })
    own.listen(EXPLODE_CHANGE_EVENT, () => this.onExplode())
    own.listen(CAMERA_CHANGE_EVENT, () => {
      // The animation may have a flight of its own.
      if (this.viewer.toolController.cameraUpdated) this.pause()
    })
    own.listen(ESCAPE_EVENT, () => {
      if (this.isPlaying()) this.pause()
      else this.hideAnimateToolbar()
    })
    if (this.animator) this.onAnimationReady()
    return true
  }

  override unload(): boolean {
    this.rewind()
    return super.unload()
  }

  isPlaying(): boolean {
    const { animator } = this
    return Boolean(animator?.isPlaying && !animator.isPaused)
  }

  isPaused(): boolean {
    return this.animator?.isPaused ?? false
  }

  /** Puts an exploded model together first. */
  play(): void {
    if (this.isPlaying()) return
    if (this.viewer.getExplodeScale() !== 0) this.viewer.explode(0)
    const { animator } = this
    if (!animator) return
    // Also where it stands: parts that wait for their first key may be where the file has them.
    this.move(() => animator.goto(animator.currentTime || this.prevAnimationTime))
    animator.play(0, () => this.updateUI())
    this.updateUI()
    this.toolbar?.open()
  }

  pause(): void {
    if (!this.isPlaying()) return
    this.animator?.pause()
    this.updateUI()
  }

  rewind(): void {
    this.setTimelineValue(0)
  }

  /** From 0 at the start to 1 at the end. */
  setTimelineValue(scale: number): void {
    this.move((animator) => animator.goto(MathUtils.clamp(scale, 0, 1) * animator.duration))
  }

  prevKeyframe(): void {
    this.move((animator) => animator.prev())
  }

  nextKeyframe(): void {
    this.move((animator) => animator.next())
  }

  getDuration(): number {
    return this.animator?.duration ?? 0
  }

  getDurationLabel(): string {
    return convertSecsToHMS(this.getDuration())
  }

  getCurrentTime(): number {
    return this.animator?.currentTime ?? 0
  }

  getCurrentTimeLabel(): string {
    return convertSecsToHMS(this.getCurrentTime())
  }

  hideAnimateToolbar(): void {
    this.toolbar?.close()
  }

  /** Each model brings its own. */
  private get animator(): KeyFrameAnimator | null {
    return this.viewer.engine.keyFrameAnimator
  }

  /** The only way to another time. It pauses. */
  private move(go: (animator: KeyFrameAnimator) => void): void {
    if (!this.animator) return
    go(this.animator)
    this.prevAnimationTime = 0
    this.keepExploded()
    this.updateUI()
  }

  /** The animator has put the parts that it moves back into their places. */
  private keepExploded(): void {
    const scale = this.viewer.getExplodeScale()
    if (scale !== 0) this.viewer.engine.modelQueue().explode(scale)
  }

  /** Also at the start: without a scale the parts stand where the file has them, not where their first keys do. */
  private onExplode(): void {
    const time = this.getCurrentTime() || this.prevAnimationTime
    this.rewind()
    this.prevAnimationTime = time
    this.hideAnimateToolbar()
  }

  private onAnimationReady(): void {
    this.prevAnimationTime = 0
    this.keepExploded()
    this.own.add(
      whenToolbarReady(this.viewer, (gui) => {
        if (!this.toolbar) this.addControls(gui)
        this.updateUI()
      }),
    )
  }

  private addControls(gui: GuiViewer3D): void {
    const { own } = this
    own.add(() => {
      this.toolbar = this.playButton = null
    })
    this.toolbar = new AnimationToolbar(gui, this, own)
    const onClick = () => (this.isPlaying() ? this.pause() : this.play())
    const onMade = (button: Button) => {
      this.playButton = button
    }
    own.add(addToolButton(gui, { id: 'toolbar-animationPlay', ...PLAY, onClick, onMade }))
  }

  /** In every frame while the animation runs. */
  private updateUI(): void {
    const { toolbar, playButton } = this
    if (!toolbar) return
    const [time, duration] = [this.getCurrentTime(), this.getDuration()]
    toolbar.timeline.showTime(time, duration)
    // The animator tells of the end before it pauses.
    const { tip, icon } = this.isPlaying() && time < duration ? PAUSE : PLAY
    if (playButton?.getToolTip() === tip) return
    playButton?.setToolTip(tip)
    playButton?.setIcon(icon)
  }
}
