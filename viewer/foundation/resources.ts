import { runtime } from './runtime'
import { trusted } from './trusted'

/** Address of one of the viewer's own files, from its path below the resource root. */
export function getResourceUrl(relativePath: string): string {
  const version = runtime.JOV_RESOURCE_VERSION
  return `${runtime.JOV_RESOURCE_ROOT}${relativePath}${version ? `?v=${version}` : ''}`
}

/** The page's first script element whose address contains the name, in whatever letter case. */
export function getScript(scriptName: string): HTMLScriptElement | null {
  const name = scriptName.toLowerCase()
  return Array.from(document.scripts).find(({ src }) => src.toLowerCase().includes(name)) ?? null
}

/**
 * Loads a script unless the page has the global that it makes. The callback gets an error when the script
 * can't be loaded.
 */
export function loadDependency(
  globalName: string,
  fileName: string,
  callback?: (error?: Error) => void,
): void {
  if (globalName in globalThis) {
    callback?.()
    return
  }
  const script = document.createElement('script')
  script.src = trusted().createScriptURL(fileName.indexOf('://') > 0 ? fileName : getResourceUrl(fileName))
  script.onload = () => callback?.()
  script.onerror = () => {
    console.warn(`The script ${script.src} could not be loaded.`)
    callback?.(new Error(`Failed to load ${fileName}`))
  }
  document.head.append(script)
}
