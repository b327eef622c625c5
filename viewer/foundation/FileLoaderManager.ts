import type { FileLoaderClass } from './FileLoader'

interface Registration {
  loader: FileLoaderClass
  extensions: string[]
}

const registrations = new Map<string, Registration>()

/** Which loader reads which files. */
export const FileLoaderManager = {
  /** False when the id is taken: the first loader keeps it. */
  registerFileLoader(id: string, extensions: string[], loader: FileLoaderClass): boolean {
    if (registrations.has(id)) return false
    registrations.set(id, { loader, extensions })
    return true
  },

  unregisterFileLoader: (id: string): boolean => registrations.delete(id),

  getFileLoader: (id: string): FileLoaderClass | null => registrations.get(id)?.loader ?? null,

  /** The first registered loader that lists the extension, in whatever letter case. */
  getFileLoaderForExtension(extension = ''): FileLoaderClass | null {
    const wanted = extension.toLowerCase()
    for (const { loader, extensions } of registrations.values()) {
      if (extensions.some((listed) => listed.toLowerCase() === wanted)) return loader
    }
    return null
  },
}
