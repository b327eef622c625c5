import { FileLoader, type LoadErrorCallback } from '../foundation/FileLoader'
import { stderr } from '../foundation/stderr'
import { basePath } from '../shared/basePath'
import { decodeText } from '../shared/decodeText'
import type { LoaderHost } from './LoaderHost'
import type { LoadOptions, LoadOrder, LoadSuccess } from './LoadOptions'
import type { ModelLoad } from './ModelLoad'

/** What the viewer's own loaders have in common: each loads files of one kind, one at a time. */
export abstract class BuiltInLoader extends FileLoader {
  /** Name of the model at the viewing service, or its path. */
  vktUrn = ''
  declare readonly viewer: LoaderHost
  private load: ModelLoad | undefined

  /** Milliseconds spent so far. */
  get loadTime(): number {
    return this.load?.timer.total ?? 0
  }

  /** Answers false while a load is under way. Otherwise one of the two callbacks follows, never at once. */
  override loadFile(
    path: string,
    givenOptions?: LoadOptions | null,
    onSuccess?: LoadSuccess,
    onError?: LoadErrorCallback,
  ): boolean {
    if (this.load?.isRunning) {
      console.log('Loading of VKT already in progress. Ignoring new request.')
      return false
    }
    this.dtor()
    const address = path.includes('urn:') ? decodeText(path) : path
    const options = withoutNulls(givenOptions)
    this.vktUrn = urnOf(address)
    this.load = this.prepare({
      path: address,
      basePath: basePath(address),
      trustedUrl: options.trustedUrl ?? address,
      urn: this.vktUrn,
      options,
      given: givenOptions ?? {},
      loader: this,
      onSuccess,
      onError,
    })
    this.load.start()
    return true
  }

  /** Ends everything that the load has started. Nothing is heard of it afterwards. May run twice. */
  override dtor(): void {
    this.load?.release()
    this.load = undefined
  }

  protected abstract prepare(order: LoadOrder): ModelLoad
}

/** Host pages write null for what they don't give. */
function withoutNulls(options?: LoadOptions | null): LoadOptions {
  return Object.fromEntries(Object.entries(options ?? {}).filter(([, value]) => value !== null))
}

/** The last part of the name in an address of the viewing service; other addresses stand for themselves. */
function urnOf(address: string): string {
  const start = address.indexOf('urn:')
  if (start < 0) return address
  const end = address.indexOf('/', start)
  const urn = end < 0 ? '' : address.slice(start, end)
  stderr(`Extracted URN: ${urn}`)
  return urn.slice(urn.lastIndexOf(':') + 1)
}
