/** Names of the full-screen interface: the standard's first, then those of older web views. */
const DIALECTS = [
  {
    request: 'requestFullscreen',
    exit: 'exitFullscreen',
    element: 'fullscreenElement',
    change: 'fullscreenchange',
    error: 'fullscreenerror',
  },
  {
    request: 'webkitRequestFullscreen',
    exit: 'webkitExitFullscreen',
    element: 'webkitFullscreenElement',
    change: 'webkitfullscreenchange',
    error: 'webkitfullscreenerror',
  },
  {
    request: 'mozRequestFullScreen',
    exit: 'mozCancelFullScreen',
    element: 'mozFullScreenElement',
    change: 'mozfullscreenchange',
    error: 'mozfullscreenerror',
  },
  {
    request: 'msRequestFullscreen',
    exit: 'msExitFullscreen',
    element: 'msFullscreenElement',
    change: 'MSFullscreenChange',
    error: 'MSFullscreenError',
  },
]

type Platform = Record<string, unknown>

/** iPhones show nothing but films so. */
export function hasFullscreen(): boolean {
  return DIALECTS.some(({ request }) => request in Element.prototype)
}

export function inFullscreen(): boolean {
  return DIALECTS.some(({ element }) => Boolean((document as unknown as Platform)[element]))
}

/** Shows an element in full screen. Answers false when the platform refuses, or has no full screen. */
export async function launchFullscreen(
  element: Element,
  /** `vrDisplay`: the head-mounted display to show it on. */
  options?: { vrDisplay?: unknown },
): Promise<boolean> {
  const dialect = DIALECTS.find(({ request }) => request in element)
  if (!dialect) return false
  // Asked too early, the platform would take the element for shown already.
  if (leaving) await leaving
  const settled = new AbortController()
  const { signal } = settled
  const outcome = new Promise<boolean>((resolve) => {
    document.addEventListener(dialect.change, () => resolve(true), { signal })
    document.addEventListener(dialect.error, () => resolve(false), { signal })
  })
  try {
    const request = (element as unknown as Platform)[dialect.request] as (options?: object) => unknown
    const promise = request.call(element, options)
    // Older web views answer nothing and tell the outcome by an event.
    if (promise === undefined) return await outcome
    await promise
    return true
  } catch {
    return false
  } finally {
    settled.abort()
  }
}

let leaving: Promise<void> | undefined

/** Ends when the page has its own size again. Whoever asks meanwhile waits for the same end. */
export function exitFullscreen(): Promise<void> {
  leaving ??= leave().finally(() => {
    leaving = undefined
  })
  return leaving
}

async function leave(): Promise<void> {
  if (!inFullscreen()) return
  const page = document as unknown as Platform
  const dialect = DIALECTS.find(({ exit }) => exit in document)
  // It may end by itself in the meantime, and the platform then refuses.
  if (dialect) await Promise.resolve((page[dialect.exit] as () => unknown).call(document)).catch(() => {})
}

/** Runs the listener whenever the document enters or leaves full screen. */
export function onFullscreenChange(listener: () => void, signal: AbortSignal): void {
  for (const { change } of DIALECTS) document.addEventListener(change, listener, { signal })
}
