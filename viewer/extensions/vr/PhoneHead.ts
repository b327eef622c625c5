import { MathUtils, Vector3 } from '../../foundation/three'
import type { AutoMove, Patience } from './AutoMove'
import { hidePageToolbar } from './hidePageToolbar'
import { keepScreenOn } from './keepScreenOn'
import { VideoHelper } from './VideoHelper'
import { watchPhone } from './watchPhone'

/** Height of a look that is 30 degrees from straight down. */
const TILTED = -Math.cos(MathUtils.degToRad(30))
/** Mean brightness of a covered camera, from 0 to 255. */
const DARKNESS = 15
const COVERED: Patience = [250, 250]
const HELD_DOWN: Patience = [1500, 1000]

/**
 * The head that wears a phone. No finger reaches the screen, so a covered camera starts and stops the walk, or without a
 * camera a look at the floor.
 */
export class PhoneHead {
  /** With y up, as soon as the phone tells. */
  look: Vector3 | null = null
  private camera: VideoHelper | null = null

  constructor(private readonly autoMove: AutoMove) {}

  /** Must begin in a user's click. */
  start(signal: AbortSignal): void {
    this.autoMove.ignoreSign()
    const follow = ({ x, y, z }: Vector3) => {
      if (!this.look) void this.begin(signal)
      this.look = new Vector3(x, z, -y)
    }
    void watchPhone(follow, signal)
  }

  stop(): void {
    this.camera?.stop()
    this.camera = this.look = null
  }

  /** Who looks at the floor waits there: the walk would lead through it. */
  isTilted(): boolean {
    return this.look !== null && this.look.y < TILTED
  }

  /** Once a frame, with its time in milliseconds. */
  heedSigns(now: number): void {
    const { autoMove, camera } = this
    if (!camera) {
      autoMove.heed(this.isTilted(), now, HELD_DOWN)
      return
    }
    const isCovered = camera.checkVideoThreshold(DARKNESS)
    if (camera.isStarted()) autoMove.heed(isCovered, now, COVERED)
  }

  private async begin(signal: AbortSignal): Promise<void> {
    hidePageToolbar(signal)
    keepScreenOn(signal)
    const camera = new VideoHelper()
    this.camera = camera
    if ((await camera.start()) || signal.aborted) return
    console.log('VideoHelper : Failed to start.')
    this.camera = null
  }
}
