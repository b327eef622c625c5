import { deadline } from '../shared/deadline'
import type { LogEntry } from './Logger'
import { stderr } from './stderr'

const MINUTE = 60_000
const RECONNECT_DELAY = 5000
/** Seconds that a post may take. Later ones wait for it. */
const LONGEST_POST = 30
/** Reconnects before the sender changes to posting, and failed posts after which it stays silent. */
const MAX_RETRIES = 3
const PROTOCOL = 'jov-log-v1'

export interface LogTransport {
  openSocket(url: string, protocol: string): WebSocket
  /** Answers whether the server took the text. The last post of a page outlives it. */
  post(url: string, text: string, isLast: boolean): Promise<boolean>
}

const browserTransport: LogTransport = {
  openSocket: (url, protocol) => new WebSocket(url, protocol),
  post: (url, text, isLast) =>
    fetch(url, { method: 'POST', body: text, keepalive: isLast, signal: deadline(LONGEST_POST) }).then(
      ({ status }) => status === 200,
      () => false,
    ),
}

/**
 * Brings log entries to the server: each at once over a web socket, or in batches by POST where no socket
 * stays open. A socket that the server closes for inactivity is opened again by the next entry.
 */
export class LogSender {
  private readonly queue: LogEntry[] = []
  private mode: 'idle' | 'connecting' | 'socket' | 'pause' | 'post' = 'idle'
  private socket: WebSocket | null = null
  /** Reconnects, or failed posts. */
  private retries = 0
  private lastFlushTime = Date.now()
  private isPosting = false
  private flushAfterPost = false
  private isLeaving = false
  private timer: ReturnType<typeof setTimeout> | undefined
  private readonly released = new AbortController()

  constructor(
    /** Host and path, without a scheme. */
    private readonly endpoint: string,
    private readonly sessionId: number,
    private readonly flushThreshold: number,
    /** Runs before the page goes, in POST mode: the last chance to log. */
    private readonly onLeave: () => void,
    private readonly transport: LogTransport = browserTransport,
  ) {}

  /** No more tries: what comes now is dropped. */
  isSilent(): boolean {
    return this.mode === 'post' && this.retries >= MAX_RETRIES
  }

  send(entry: LogEntry, forceFlush = false): void {
    this.queue.push(entry)
    const isDue =
      forceFlush || this.queue.length > this.flushThreshold || Date.now() - this.lastFlushTime > MINUTE
    if (this.mode === 'idle') this.connect()
    else if (this.mode === 'socket' || isDue) this.flush()
  }

  flush(): void {
    if (this.queue.length === 0 || this.isSilent()) return
    if (this.mode === 'socket') this.socket?.send(JSON.stringify(this.takeBatch()))
    else if (this.mode === 'post') void this.post()
  }

  dispose(): void {
    this.released.abort()
    clearTimeout(this.timer)
    this.socket?.close()
    this.socket = null
  }

  private connect(): void {
    stderr('Opening web socket.')
    this.mode = 'connecting'
    try {
      this.socket = this.transport.openSocket(`wss://${this.endpoint}`, PROTOCOL)
    } catch {
      this.startPosting()
      return
    }
    const { socket } = this
    let openedAt = Number.POSITIVE_INFINITY
    socket.onopen = () => {
      stderr('Web socket opened successfully.')
      openedAt = Date.now()
      this.mode = 'socket'
      // Lets the server tie this socket to the one before.
      if (this.retries > 0) {
        socket.send(JSON.stringify({ category: 'reconnect', sessionId: this.sessionId }))
      }
      this.flush()
    }
    socket.onmessage = ({ data }) => console.log(data)
    // An error is always followed by the close event.
    socket.onclose = () => {
      if (this.socket !== socket) return
      this.socket = null
      if (Date.now() - openedAt > MINUTE) {
        stderr('Web socket closed due to inactivity.')
        this.mode = 'idle'
        this.retries = 0
      } else this.reconnect()
    }
  }

  private reconnect(): void {
    if (this.retries >= MAX_RETRIES) {
      stderr('Giving up on web sockets. Trying POST.')
      this.startPosting()
      return
    }
    stderr('Attempting web socket reconnect.')
    this.retries++
    this.mode = 'pause'
    this.timer = setTimeout(() => this.connect(), RECONNECT_DELAY)
  }

  private startPosting(): void {
    this.mode = 'post'
    this.retries = 0
    this.flush()
    this.timer = setInterval(() => this.flush(), MINUTE)
    const leave = () => {
      this.isLeaving = true
      this.onLeave()
      this.isLeaving = false
    }
    globalThis.addEventListener?.('beforeunload', leave, { signal: this.released.signal })
  }

  /** One post at a time, but for the page's last. */
  private async post(): Promise<void> {
    if (this.isPosting && !this.isLeaving) {
      this.flushAfterPost = true
      return
    }
    this.isPosting = true
    const batch = this.takeBatch()
    const isTaken = await this.transport.post(
      `https://${this.endpoint}`,
      JSON.stringify(batch),
      this.isLeaving,
    )
    this.isPosting = false
    if (this.released.signal.aborted) return
    if (!isTaken) {
      this.retries++
      this.queue.unshift(...batch)
    }
    if (this.flushAfterPost) {
      this.flushAfterPost = false
      this.flush()
    }
  }

  private takeBatch(): LogEntry[] {
    this.lastFlushTime = Date.now()
    return this.queue.splice(0)
  }
}
