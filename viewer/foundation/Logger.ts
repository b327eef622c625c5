import { isTouchDevice } from '../shared/device'
import { type AnalyticsClient, startAnalytics, trackCounters, trackEntry } from './analytics'
import { callPage } from './callPage'
import { EnvironmentConfigurations } from './environments'
import { LogSender, type LogTransport } from './LogSender'
import { withoutToken } from './pageAddress'
import { runtime } from './runtime'
import { stderr } from './stderr'

/** One usage record: an event of a category, or a counter with a name and an aggregate. */
export interface LogEntry {
  category?: string
  name?: string
  /** "count" adds one to the counter of that name, "last" gives it the entry's value. */
  aggregate?: 'count' | 'last'
  value?: unknown
  timestamp?: number
  sessionId?: number
  [field: string]: unknown
}

export interface LoggerOptions {
  /** Host of the logging server; without one nothing is sent. */
  endpoint?: string
  /** Gets every entry. */
  eventCallback?: (entry: LogEntry) => void
  sessionId?: number
  /** Entries that may wait in POST mode. */
  flushThreshold?: number
}

const REPORT_INTERVAL = 60_000

/** Collects usage events: gives each to the host page, counts, and sends them to the logging server. */
export class Logger {
  /** The analytics client, once it has loaded. */
  qan: AnalyticsClient | null = null
  readonly sessionId: number
  private readonly callback: LoggerOptions['eventCallback']
  private readonly sender: LogSender | null
  private runtimeStats = new Map<string, unknown>()
  private readonly reportTimer: ReturnType<typeof setInterval>

  constructor(options: LoggerOptions = {}, transport?: LogTransport) {
    const { endpoint, eventCallback, sessionId = makeSessionId(), flushThreshold = 10 } = options
    this.callback = eventCallback
    this.sessionId = sessionId
    const stop = () => this.log({ category: 'viewer_stop' }, true)
    this.sender = endpoint
      ? new LogSender(`${endpoint}/logs`, sessionId, flushThreshold, stop, transport)
      : null
    this.reportTimer = setInterval(() => this.reportRuntimeStats(), REPORT_INTERVAL)
    this.log({
      category: 'viewer_start',
      touch: isTouchDevice(),
      env: runtime.env,
      referer: withoutToken(globalThis.location?.href ?? ''),
      version: runtime.JOV_VIEWER_VERSION,
      patch: runtime.JOV_VIEWER_PATCH,
      build_type: runtime.JOV_BUILD_TYPE,
    })
  }

  log(entry: LogEntry, forceFlush = false): void {
    this.updateRuntimeStats(entry)
    if (runtime.offline) return
    callPage(() => this.callback?.(entry))
    if (this.sender?.isSilent()) return
    entry.timestamp = Date.now()
    entry.sessionId = this.sessionId
    this.sender?.send(entry, forceFlush)
    this.track((client) => trackEntry(client, entry))
  }

  /** Sends the counters and begins them anew. */
  reportRuntimeStats(flush = false): void {
    if (this.runtimeStats.size === 0) return
    const counters = Object.fromEntries(this.runtimeStats)
    this.runtimeStats = new Map()
    this.track((client) => trackCounters(client, counters, this.sessionId))
    this.log({ ...counters, category: 'misc_stats' }, flush)
  }

  /** Ends its timers and its connection. */
  dispose(): void {
    clearInterval(this.reportTimer)
    this.sender?.dispose()
  }

  /** The client is somebody else's script. */
  private track(tell: (client: AnalyticsClient) => void): void {
    const { qan } = this
    if (qan) callPage(() => tell(qan))
  }

  private updateRuntimeStats({ name = '', aggregate, value }: LogEntry): void {
    if (aggregate === 'count') this.runtimeStats.set(name, (Number(this.runtimeStats.get(name)) || 0) + 1)
    else if (aggregate === 'last') this.runtimeStats.set(name, value)
    else if (aggregate !== undefined) stderr('unknown log aggregate type')
  }
}

/** A random number whose digits go on with the time's. */
function makeSessionId(): number {
  return Number(`${Math.floor(Math.random() * 10000)}${String(Date.now()).slice(4)}`)
}

export interface UsageLogOptions {
  /** Gets every entry. */
  eventCallback?: LoggerOptions['eventCallback']
  /** False keeps the analytics client from being loaded. */
  useQAN?: boolean
}

/** Makes the logger of the current environment, in place of an earlier one. */
export function initializeLogger({ eventCallback, useQAN }: UsageLogOptions = {}): void {
  runtime.logger?.dispose()
  const endpoint = EnvironmentConfigurations.get(runtime.env ?? '')?.JOV.LOGGING
  const logger = new Logger({ endpoint, eventCallback })
  runtime.logger = logger
  if (useQAN === false) return
  void startAnalytics().then((client) => {
    logger.qan = client
  })
}
