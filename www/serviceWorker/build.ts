/** The build that this worker belongs to. Files go by their address below the app's, each with its digest. */
declare const BUILD: {
  /** Differs from that of every other build. */
  name: string
  /** The page that the app begins with. */
  start: string
  /** Pages, with all that they are made of. */
  pages: Record<string, string>
  /** What a building needs besides its own files: far more than all pages together. */
  viewer: Record<string, string>
}

export const pathOf = (file: string) => new URL(file, location.href).pathname

export const PAGES = Object.keys(BUILD.pages).map(pathOf)
export const VIEWER = Object.keys(BUILD.viewer).map(pathOf)
export const START = pathOf(BUILD.start)
export const NAME = BUILD.name

const digests = new Map(
  Object.entries({ ...BUILD.pages, ...BUILD.viewer }).map(([file, digest]) => [pathOf(file), digest]),
)

export const isOfBuild = (path: string) => digests.has(path)

/** Such a file is the same in all builds that have it. */
export const isNamedByContent = (path: string) => path.startsWith(pathOf('assets/'))

/** Whether a file is what was built for this path. */
export async function isBuilt(path: string, file: Blob | Response): Promise<boolean> {
  const digest = await crypto.subtle.digest('SHA-256', await file.arrayBuffer())
  return digests.get(path) === `sha256-${btoa(String.fromCharCode(...new Uint8Array(digest)))}`
}

/** The parts that a page starts with. */
export async function partsOf(page: Response): Promise<string[]> {
  const addresses = (await textOf(page)).matchAll(/(?:src|href)="([^"]*\bassets\/[^"]+)/g)
  return Array.from(addresses, ([, part]) => pathOf(part))
}

export const textOf = (page: Response) => page.clone().text()
