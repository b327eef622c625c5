import { ErrorCodes } from './errorCodes'
import { describeThrown, LoadFailure } from './LoadFailure'
import { Patience } from './Patience'

/** Seconds without a single byte after which a server counts as gone. */
const LONGEST_SILENCE = 30

/** By this name a request tells all others of the browser, in every page and worker, that something has come. */
const SIGNS_OF_LIFE = 'kelvoran signs of life'

/**
 * Ends a request whose server has fallen silent, however long the download as a whole may take. Browsers have few
 * connections, and a request may wait long for one. So it isn't given up while another one gets an answer.
 */
export class SilenceWatch {
  private readonly request = new AbortController()
  readonly signal = this.request.signal
  private readonly patience = new Patience(LONGEST_SILENCE, () =>
    this.request.abort(new Error('The server has fallen silent')),
  )
  private readonly others = openChannel()

  constructor() {
    if (this.others) this.others.onmessage = () => this.patience.renew()
  }

  /** Waits for the next sign of life. Whatever breaks on the way is a network failure. */
  async hear<T>(url: string, sign: Promise<T>): Promise<T> {
    try {
      const heard = await sign
      // Once a second is enough, and on a quick line there is nothing to tell.
      if (this.patience.waited > 0) this.others?.postMessage(null)
      return heard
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
    this.others?.close()
    this.request.abort()
  }
}

/** Nothing where the browser has none, or refuses it together with its storage. */
function openChannel(): BroadcastChannel | undefined {
  try {
    return new BroadcastChannel(SIGNS_OF_LIFE)
  } catch {
    return undefined
  }
}
