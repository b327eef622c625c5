import { HeadPose } from './HeadPose'

/** A program on the user's own machine that reads the headset where the browser can't. */
const ADDRESS = 'ws://127.0.0.1:8888/ws'

/** Number of the sample, position in metres, orientation as x, y, z, w. */
type Sample = [id: number, ...values: number[]]

/** Asks for the head's pose once a frame. */
export class HeadBridge {
  private socket: WebSocket | null = null
  private latest: Sample | null = null
  private lastId = 0
  private readonly pose = new HeadPose()

  constructor() {
    try {
      this.socket = new WebSocket(ADDRESS)
    } catch {
      // Some browsers forbid it to pages that came over https.
      return
    }
    this.socket.onopen = () => console.log('### Oculus Connected ####')
    this.socket.onclose = () => console.log('### Oculus Connection Closed ####')
    this.socket.onmessage = ({ data }) => this.take(data)
  }

  /** Null while there is no newer sample. A counter that begins anew is followed after one frame. */
  read(): HeadPose | null {
    const { latest, lastId, pose, socket } = this
    if (socket?.readyState === WebSocket.OPEN) socket.send('get\n')
    if (!latest) return null
    const [id, x, y, z, ...turn] = latest
    this.lastId = id
    if (id <= lastId) return null
    pose.position.set(x, y, z)
    pose.orientation.fromArray(turn).normalize()
    return pose
  }

  close(): void {
    this.socket?.close()
  }

  private take(reply: string): void {
    try {
      const sample: unknown = JSON.parse(reply)
      if (isSample(sample)) this.latest = sample
    } catch {
      console.log(reply)
    }
  }
}

function isSample(value: unknown): value is Sample {
  return Array.isArray(value) && value.length === 8 && value.every(Number.isFinite)
}
