/** Flags that a host page may declare before or after the library loads; each use reads them afresh. */
const page = globalThis as {
  ENABLE_DEBUG?: unknown
  ENABLE_TRACE?: unknown
  ENABLE_INLINE_WORKER?: unknown
  JOV_WORKER_URL?: string
}

export const buildFlags = {
  get ENABLE_DEBUG(): boolean {
    return page.ENABLE_DEBUG === undefined || Boolean(page.ENABLE_DEBUG)
  },

  /** Whether `stderr` writes. */
  get ENABLE_TRACE(): boolean {
    return page.ENABLE_TRACE === undefined || Boolean(page.ENABLE_TRACE)
  },

  /** Start workers from the copy of their script that the library carries. */
  get ENABLE_INLINE_WORKER(): boolean {
    return Boolean(page.ENABLE_INLINE_WORKER)
  },

  /** The worker script, from the resource root. */
  get JOV_WORKER_URL(): string {
    return page.JOV_WORKER_URL || 'src/workers/MainWorker-web.js'
  },
}
