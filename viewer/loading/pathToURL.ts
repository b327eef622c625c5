/**
 * The whole address of a file, since a worker's own address is not the page's. The empty path is the folder of
 * the page.
 */
export function pathToURL(path: string): string {
  if (path.includes('://') || path.startsWith('urn:') || !('window' in globalThis)) return path
  const { protocol, host, href } = window.location
  if (path.startsWith('/')) return `${protocol}//${host}${path}`
  return new URL(path, new URL('.', href)).href
}
