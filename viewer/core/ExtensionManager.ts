import type { Extension } from './Extension'

export type ExtensionClass = new (...given: ConstructorParameters<typeof Extension>) => Extension

/** Which class stands behind an extension's id. */
export class ExtensionManager {
  private readonly classes = new Map<string, ExtensionClass>()

  /** False when the id is taken: the first class keeps it. */
  registerExtension(extensionId: string, extensionClass: ExtensionClass): boolean {
    if (this.classes.has(extensionId)) return false
    this.classes.set(extensionId, extensionClass)
    return true
  }

  getExtension(extensionId: string): ExtensionClass | null {
    return this.classes.get(extensionId) ?? null
  }

  unregisterExtension(extensionId: string): boolean {
    return this.classes.delete(extensionId)
  }
}

/** The page's one registry, shared by all viewers. */
export const theExtensionManager = new ExtensionManager()
