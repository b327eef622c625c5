import { ErrorCodes } from './errorCodes'
import { describeThrown, LoadFailure } from './LoadFailure'
import { Patience } from './Patience'

/** Seconds without a single byte after which a server counts as gone. */
const LONGEST_SILENCE = 30

/** Ends a request whose server has fallen silent, however long the download as a whole may take. */
export class SilenceWatch {
  private readonly request = new AbortController()
  readonly signal = this.request.signal
  private readonly patience = new Patience(LONGEST_SILENCE, () =>
    this.request.abort(new Error('The server has fallen silent')),
  )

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
      this.patience.renew()
    }
  }

  /** What is still on its way is not wanted any more. */
  end(): void {
    this.patience.end()
    this.request.abort()
  }
}
