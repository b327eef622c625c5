/** Enough to tell light from dark. */
const WIDTH = 16
const HEIGHT = 12

/** Looks through the camera on the phone's back, to tell whether it is covered. */
export class VideoHelper {
  private readonly video = document.createElement('video')
  private readonly canvas = document.createElement('canvas')
  private readonly context: CanvasRenderingContext2D | null
  private stream: MediaStream | null = null
  private hasSeenLight = false
  private hasStopped = false

  constructor() {
    Object.assign(this.canvas, { width: WIDTH, height: HEIGHT })
    this.context = this.canvas.getContext('2d', { willReadFrequently: true })
    // Else a phone would show it in full screen.
    Object.assign(this.video, { muted: true, playsInline: true })
  }

  /** False when there is no camera, or the user refuses it. */
  async start(): Promise<boolean> {
    const wish = { facingMode: 'environment', width: 160, height: 120 }
    try {
      this.stream = await navigator.mediaDevices.getUserMedia({ video: wish })
      if (this.hasStopped) {
        this.stop()
        return false
      }
      this.video.srcObject = this.stream
      await this.video.play()
      return true
    } catch {
      this.stop()
      return false
    }
  }

  stop(): void {
    this.hasStopped = true
    this.video.srcObject = null
    for (const track of this.stream?.getTracks() ?? []) track.stop()
    this.stream = null
  }

  /** Whether a picture has come that was not dark: many cameras begin with black ones. */
  isStarted(): boolean {
    return this.hasSeenLight
  }

  /** Whether the present picture is darker than this, from 0 to 255. */
  checkVideoThreshold(threshold: number): boolean {
    const { context, video } = this
    if (!context || video.readyState < HTMLMediaElement.HAVE_CURRENT_DATA) return false
    context.drawImage(video, 0, 0, WIDTH, HEIGHT)
    const { data } = context.getImageData(0, 0, WIDTH, HEIGHT)
    let sum = 0
    for (let i = 0; i < data.length; i += 4) sum += data[i] + data[i + 1] + data[i + 2]
    const isDark = sum / (3 * WIDTH * HEIGHT) < threshold
    this.hasSeenLight ||= !isDark
    return isDark
  }
}
