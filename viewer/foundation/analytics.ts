import { deployment } from './deployment'
import type { LogEntry } from './Logger'
import { loadDependency } from './resources'
import { runtime } from './runtime'
import { stderr } from './stderr'

/** What the analytics script offers. */
export interface AnalyticsClient {
  trackEvent(type: string, record: { operation: object }): void
}

type AnalyticsClass = new (facets: object, config: object) => AnalyticsClient

/** The page's globals: the client's class, and a module loader where the page has one. */
const page = globalThis as unknown as {
  Qan?: AnalyticsClass
  define?: { amd?: unknown }
  require?(names: string[], loaded: (module: AnalyticsClass) => void, failed: () => void): void
}

const CLIENT_IDS = { dev: 'jov-dev', stg: 'jov-stag', prod: 'jov-prod' }
const STAGES = new Map<string, 'stg' | 'prod'>([
  ['Staging', 'stg'],
  ['Production', 'prod'],
])

/** Which entries are tracked: the event's type and the operation's. */
const TRACKED = new Map<string | undefined, (entry: LogEntry) => [event: string, operation: string]>([
  ['tool_changed', ({ name }) => ['CLICK_OPERATION', `tool_changed/${name}`]],
  ['pref_changed', ({ name }) => ['CLICK_OPERATION', `pref_changed/${name}`]],
  ['screen_mode', () => ['CLICK_OPERATION', 'pref_changed/screen_mode']],
  ['metadata_load_stats', () => ['DOCUMENT_START', 'stats']],
  ['model_load_stats', () => ['DOCUMENT_FULL', 'stats']],
  ['error', () => ['BACKGROUND_CALL', 'error']],
])

export function trackEntry(client: AnalyticsClient, entry: LogEntry): void {
  const tracked = TRACKED.get(entry.category)?.(entry)
  if (tracked) track(client, tracked[0], tracked[1], entry, entry.sessionId)
}

export function trackCounters(client: AnalyticsClient, counters: object, sessionId: number): void {
  track(client, 'BACKGROUND_CALL', 'stats', counters, sessionId)
}

function track(
  client: AnalyticsClient,
  event: string,
  type: string,
  meta: object,
  id: number | undefined,
): void {
  client.trackEvent(event, { operation: { id, type, stage: '', status: 'C', meta } })
}

/** Starts the analytics client; null when there is none. */
export async function startAnalytics(): Promise<AnalyticsClient | null> {
  const { script, digest, key, server } = deployment.analytics
  // A browser ignores a digest of another form, and would run whatever comes.
  if (!script || !/^sha(256|384|512)-/.test(digest)) return null
  if (!page.Qan) await runScript(script, digest).catch((error) => stderr(error))
  if (!page.Qan) {
    stderr('The analytics client was not found.')
    return null
  }
  const stage = STAGES.get(runtime.JOV_BUILD_TYPE) ?? 'dev'
  const { JOV_VIEWER_VERSION: version, JOV_VIEWER_PATCH: patch } = runtime
  const facets = {
    product: {
      name: 'JOV',
      line_name: 'JOV',
      key: CLIENT_IDS[stage],
      id: key[stage],
      build_id: `${version}.${patch}`,
      build_tag: runtime.env,
    },
  }
  return new page.Qan(facets, {
    server: server[stage],
    enable_geo_data: false,
    enable_browser_data: true,
    enable_session_messages: true,
  })
}

/** Runs a script of which every byte has been checked, also where the page's module loader must fetch it. */
async function runScript(address: string, digest: string): Promise<void> {
  const response = await fetch(address, { integrity: digest })
  const copy = URL.createObjectURL(new Blob([await response.text()], { type: 'text/javascript' }))
  await new Promise<void>((resolve) => {
    if (!page.define?.amd || !page.require) loadDependency('Qan', copy, () => resolve())
    else {
      const keep = (module: AnalyticsClass) => {
        page.Qan = module
        resolve()
      }
      page.require([copy], keep, resolve)
    }
  })
  URL.revokeObjectURL(copy)
}
