const CHUNK_SIZE = 2 ** 20
const AT_ONCE = 4
/** Milliseconds before a chunk goes again. */
const RETRY_AFTER = 5000
/** After these statuses another try is no use. */
const FINAL = [500, 501]

export type UploadState = 'uploading' | 'paused' | 'complete' | 'failed' | 'cancelled'

interface Chunk {
  start: number
  hasFailed: boolean
}

/** Sends a model file in pieces, read one by one. It begins at once. */
export class ModelUpload {
  state: UploadState = 'uploading'
  /** Bytes that have arrived. */
  sent = 0
  private readonly id = crypto.getRandomValues(new Uint32Array(4)).join('-')
  private readonly waiting: Chunk[]
  private missing: number
  private running = 0
  private readonly end = new AbortController()

  /** `onProgress` runs after each chunk, and when the state changes. */
  constructor(
    readonly file: File,
    private readonly onProgress: (upload: ModelUpload) => void = () => {},
  ) {
    // An empty file is one empty chunk.
    this.missing = Math.max(1, Math.ceil(file.size / CHUNK_SIZE))
    this.waiting = Array.from({ length: this.missing }, (_, place) => ({
      start: place * CHUNK_SIZE,
      hasFailed: false,
    }))
    this.sendMore()
  }

  /** What is on its way still arrives. */
  pause(): void {
    if (this.state === 'uploading') this.become('paused')
  }

  resume(): void {
    if (this.state !== 'paused') return
    this.become('uploading')
    this.sendMore()
  }

  cancel(): void {
    if (!this.isOver) this.become('cancelled')
  }

  private get isOver(): boolean {
    return this.state !== 'uploading' && this.state !== 'paused'
  }

  private become(state: UploadState): void {
    this.state = state
    if (this.isOver) this.end.abort()
    this.tell()
  }

  private tell(): void {
    console.log('catchAll', this.state, this.file.name, this.sent)
    this.onProgress(this)
  }

  private sendMore(): void {
    while (this.state === 'uploading' && this.running < AT_ONCE) {
      const chunk = this.waiting.shift()
      if (!chunk) return
      this.send(chunk)
    }
  }

  private async send(chunk: Chunk): Promise<void> {
    const { file, id, end } = this
    const { start } = chunk
    const body = file.slice(start, start + CHUNK_SIZE)
    const query = new URLSearchParams({ id, name: file.name, start: `${start}`, size: `${file.size}` })
    this.running++
    const status = await fetch(`/uploadModel?${query}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/octet-stream' },
      credentials: 'include',
      body,
      signal: end.signal,
    }).then(
      (response) => response.status,
      () => 0,
    )
    this.running--
    if (this.isOver) return
    if (status >= 200 && status < 300) {
      this.sent += body.size
      this.missing--
      if (this.missing === 0) this.become('complete')
      else this.tell()
    } else if (chunk.hasFailed || FINAL.includes(status)) this.become('failed')
    else {
      chunk.hasFailed = true
      setTimeout(() => {
        this.waiting.unshift(chunk)
        this.sendMore()
      }, RETRY_AFTER)
    }
    this.sendMore()
  }
}

/** What the buttons beside a file show. */
export class ButtonController {
  pause: boolean | undefined
  subido = false

  /** Whether the file can be paused; nothing once it has failed or was cancelled. */
  estadoPausa({ state }: ModelUpload): boolean | undefined {
    if (state === 'uploading') this.pause = true
    else this.pause = state === 'paused' || state === 'complete' ? false : undefined
    return this.pause
  }

  /** Whether it is too late to cancel. */
  estadoCancel({ state }: ModelUpload): boolean {
    this.subido = state === 'complete'
    return this.subido
  }
}
