import type { Manifest } from '../shared/modelPackage'
import { BuiltInLoader } from './BuiltInLoader'
import type { LoadOrder } from './LoadOptions'
import { PackageLoad } from './PackageLoad'

/** Loads 3D packages. */
export class VktLoader extends BuiltInLoader {
  /** An integrator's hook: sees the manifest first and may change it. */
  declare interceptManifest?: (manifest: Manifest) => void

  protected override prepare(order: LoadOrder): PackageLoad {
    return new PackageLoad(this.viewer, { ...order, interceptManifest: this.interceptManifest?.bind(this) })
  }
}
