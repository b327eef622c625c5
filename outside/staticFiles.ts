import { createReadStream, type Stats, statSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { extname, join, resolve, sep } from 'node:path'
import { PassThrough, pipeline } from 'node:stream'
import { packer } from './packed'

const TYPES = new Map([
  ['.html', 'text/html; charset=utf-8'],
  ['.js', 'text/javascript; charset=utf-8'],
  ['.css', 'text/css; charset=utf-8'],
  ['.json', 'application/json'],
  ['.webmanifest', 'application/manifest+json'],
  ['.svg', 'image/svg+xml'],
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.gif', 'image/gif'],
  ['.webp', 'image/webp'],
  ['.bmp', 'image/bmp'],
  ['.heic', 'image/heic'],
  ['.woff2', 'font/woff2'],
  ['.pdf', 'application/pdf'],
  ['.docx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'],
])

/** Files that their own format doesn't pack: text, and the viewer's geometry and light. */
const LOOSE = new Set(['.html', '.js', '.css', '.json', '.svg', '.pf', '.dds'])

export const APP = 'dist/app'
const VIEWER = 'dist/viewer'
const DEMO = 'dist/demo'
const MODELS = 'data/models'
/** Photos and documents of the sample projects. */
export const SITE_FILES = 'data/site'

export const appFile = (path: string) => fileBelow(APP, path)

/** What the demo page's viewer fetches at run time. The app has copies of its own. */
export const viewerFile = (path: string) => fileBelow(VIEWER, path)

/** The page that shows host developers the viewer with its interface. */
export const demoFile = (path: string) =>
  path.startsWith('demo/') ? fileBelow(DEMO, path.slice('demo/'.length) || 'index.html') : undefined

/** The page that steers a viewer from another device, and what belongs to it. */
export const controllerFile = (path: string) =>
  path.startsWith('rc.') ? fileBelow('outside/controller', path) : undefined

/** A model package by its path on the resource server, or a file that lies beside one. */
export const modelFile = (path: string) =>
  path.startsWith('models/') ? fileBelow(MODELS, path.slice('models/'.length)) : undefined

/** The file that a path below a folder names; nothing when there is none or the path leads out of the folder. */
export function fileBelow(folder: string, path: string): string | undefined {
  const root = resolve(folder)
  const file = join(root, path)
  return file.startsWith(root + sep) && statOf(file)?.isFile() ? file : undefined
}

/** A file that `neverChanges` is asked for once; of any other the browser asks whether its copy still holds. */
export function sendFile(response: ServerResponse, file: string, neverChanges: boolean): void {
  const { size, mtimeMs } = statSync(file)
  const version = `W/"${size}-${mtimeMs}"`
  response.setHeader('etag', version)
  response.setHeader('cache-control', neverChanges ? 'public, max-age=31536000, immutable' : 'no-cache')
  if (response.req.headers['if-none-match'] === version) return void response.writeHead(304).end()

  // The browser inflates such files on their way; whoever asked for them sees what is inside.
  const isGzip = file.endsWith('.gz')
  const ending = extname(isGzip ? file.slice(0, -'.gz'.length) : file).toLowerCase()
  response.setHeader('content-type', TYPES.get(ending) ?? 'application/octet-stream')
  if (isGzip) response.setHeader('content-encoding', 'gzip')
  const isLoose = LOOSE.has(ending) && !isGzip
  if (!isLoose) response.setHeader('content-length', size)
  const way = isLoose ? packer(response) : new PassThrough()
  if (response.req.method === 'HEAD') response.end()
  else pipeline(createReadStream(file), way, response, () => {})
}

/** A path that the system refuses, such as a file's name with a slash after it, names no file. */
function statOf(file: string): Stats | undefined {
  try {
    return statSync(file)
  } catch {
    return undefined
  }
}
