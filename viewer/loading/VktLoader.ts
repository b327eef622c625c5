import { FileLoader, type LoadErrorCallback } from '../foundation/FileLoader'
import { stderr } from '../foundation/stderr'
import { basePath } from '../shared/basePath'
import { decodeText } from '../shared/decodeText'
import type { Manifest } from '../shared/modelPackage'
import type { LoaderHost } from './LoaderHost'
import type { LoadOptions, LoadSuccess } from './LoadOptions'
import { PackageLoad } from './PackageLoad'

/** Loads a 3D package into the viewer, one at a time. */
export class VktLoader extends FileLoader {
  /** Name of the model at the viewing service, or its path. */
  vktUrn = ''
  /** An integrator's hook: sees the manifest first and may change it. */
  declare interceptManifest?: (manifest: Manifest) => void
  declare readonly viewer: LoaderHost
  private load: PackageLoad | undefined

  /** Milliseconds spent on the package and on its geometry. */
  get loadTime(): number {
    return this.load?.loadTime ?? 0
  }

  /** Answers false while a load is under way. Otherwise one of the two callbacks follows, never at once. */
  override loadFile(
    path: string,
    options: LoadOptions = {},
    onSuccess?: LoadSuccess,
    onError?: LoadErrorCallback,
  ): boolean {
    if (this.load?.isRunning) {
      console.log('Loading of VKT already in progress. Ignoring new request.')
      return false
    }
    this.dtor()
    const shown = this.viewer.model
    if (shown && !options.globalOffset) options.globalOffset = shown.getData().globalOffset
    const address = path.includes('urn:') ? decodeText(path) : path
    this.vktUrn = urnOf(address)
    this.load = new PackageLoad(this.viewer, {
      path: address,
      basePath: basePath(address),
      urn: this.vktUrn,
      options,
      interceptManifest: this.interceptManifest?.bind(this),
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
