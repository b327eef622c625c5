import type { LoaderHost } from './LoaderHost'
import type { LoadOptions } from './LoadOptions'

/** A load that the viewer has no model of yet. */
interface OpeningLoad {
  readonly isRunning: boolean
  /** Ends when the viewer has the model, or when there will be none. */
  readonly settled: Promise<void>
}

const openingLoads = new WeakMap<LoaderHost, Set<OpeningLoad>>()

/**
 * Packages share one offset, or they would stand inside each other. Who has none takes that of the model in the viewer,
 * and begins only when the loads before it have one.
 */
export function beginWithOffset(
  host: LoaderHost,
  options: LoadOptions,
  load: OpeningLoad,
  begin: () => void,
): void {
  if (!load.isRunning) return
  const opening = openingLoads.get(host) ?? new Set()
  openingLoads.set(host, opening)
  const [first] = opening
  const shown = host.model?.is2d() ? undefined : host.model
  if (first && !shown && !options.globalOffset) {
    void first.settled.then(() => beginWithOffset(host, options, load, begin))
    return
  }
  options.globalOffset ??= shown?.getData().globalOffset
  opening.add(load)
  void load.settled.then(() => opening.delete(load))
  begin()
}
