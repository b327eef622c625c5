/** Flags that a host page may declare before or after the library loads; each use reads them afresh. */
export const buildFlags = {
  get ENABLE_DEBUG(): boolean {
    return Boolean(declared('ENABLE_DEBUG', true))
  },

  /** Whether `stderr` writes. */
  get ENABLE_TRACE(): boolean {
    return Boolean(declared('ENABLE_TRACE', true))
  },

  /** Start workers from the copy of their script that the library carries. */
  get ENABLE_INLINE_WORKER(): boolean {
    return Boolean(declared('ENABLE_INLINE_WORKER', false))
  },

  /** The worker script, from the resource root. */
  get JOV_WORKER_URL(): string {
    return String(declared('JOV_WORKER_URL', '') || 'src/workers/MainWorker-web.js')
  },
}

/** A setting is a value. An object under its name is an element of the page: their ids are global names too. */
function declared(name: string, otherwise: unknown): unknown {
  const value = (globalThis as Record<string, unknown>)[name]
  return value === undefined || value instanceof Object ? otherwise : value
}
