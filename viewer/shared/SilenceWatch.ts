import { ErrorCodes } from './errorCodes'
import { describeThrown, LoadFailure } from './LoadFailure'

/** Seconds without a single byte after which a server counts as gone. */
const LONGEST_SILENCE = 30

/**
 * Ends a request whose server has fallen silent, however long the download as a whole may take. It counts the
 * seconds that it was awake for, so that a phone that wakes from its pocket doesn't take its own sleep for silence.
 */
export class SilenceWatch {
  private readonly request = new AbortController()
  readonly signal = this.request.signal
  private silence = 0
  private readonly timer = setInterval(() => {
    if (++this.silence >= LONGEST_SILENCE) this.request.abort(new Error('The server has fallen silent'))
  }, 1000)

  /** Waits for the next sign of life. Whatever breaks on the way is a network failure. */
  async hear<T>(url: string, sign: Promise<T>): Promise<T> {
    try {
      return await sign
    } catch (thrown) {
      throw new LoadFailure(ErrorCodes.NETWORK_FAILURE, 'Network failure', {
        url,
        ...describeThrown(thrown),
        isSilent: this.signal.aborted || undefined,
      })
    } finally {
      this.silence = 0
    }
  }

  /** What is still on its way is not wanted any more. */
  end(): void {
    clearInterval(this.timer)
    this.request.abort()
  }
}
