/*
 * Loads, finds and unloads extensions by id for a viewer. The class comes from the shared
 * `theExtensionManager`, and the instance is kept in `loadedExtensions` from a successful load
 * until its unload.
 */
import { ScreenModeMixin } from '../foundation/ScreenModeMixin'
import { stderr } from '../foundation/stderr'
import type { Extension } from './Extension'
import { theExtensionManager } from './ExtensionManager'
import type { Viewer3D } from './Viewer3D'

/** The extension operations of a viewer, to derive from or to take through `apply`. */
export abstract class ExtensionMixin extends ScreenModeMixin {
  /** By id, in the order in which they were loaded. */
  declare loadedExtensions?: Map<string, Extension> | null

  override apply(object: object): void {
    // `unloadExtension` calls `this.getExtension`, so the methods have to be copied together.
    const { loadExtension, getExtension, unloadExtension } = ExtensionMixin.prototype
    Object.assign(object, { loadExtension, getExtension, unloadExtension })
  }

  loadExtension(extensionId: string, options?: unknown): boolean {
    // Made on first use, because an object that got these methods through `apply` never ran a
    // constructor of this class.
    this.loadedExtensions ??= new Map()
    if (this.loadedExtensions.has(extensionId)) {
      stderr(`Extension already loaded: ${extensionId}`)
      return false
    }
    const ExtensionClass = theExtensionManager.getExtension(extensionId)
    if (!ExtensionClass) {
      stderr(`Extension not found: ${extensionId}`)
      return false
    }
    const extension = new ExtensionClass(this as unknown as Viewer3D, options)
    const isLoaded = extension.load()
    // An extension that answers false is not kept, so `unload` is never called on it and the id
    // can be tried again.
    if (isLoaded) {
      this.loadedExtensions.set(extensionId, extension)
      stderr(`Extension loaded: ${extensionId}`)
    }
    return isLoaded
  }

  getExtension(extensionId: string): Extension | null {
    return this.loadedExtensions?.get(extensionId) ?? null
  }

  unloadExtension(extensionId: string): boolean {
    const extension = this.getExtension(extensionId)
    if (!extension) {
      stderr(`Extension not found: ${extensionId}`)
      return false
    }
    const isUnloaded = extension.unload()
    stderr(`Extension unloaded: ${extensionId}`)
    // The entry goes even when `unload` answered false; if it throws, the entry stays.
    this.loadedExtensions?.delete(extensionId)
    return isUnloaded
  }
}
