import { createReadStream, type Stats, statSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join, resolve, sep } from 'node:path'
import { pipeline } from 'node:stream'

const TYPES = new Map([
  ['.html', 'text/html; charset=utf-8'],
  ['.js', 'text/javascript; charset=utf-8'],
  ['.css', 'text/css; charset=utf-8'],
  ['.json', 'application/json'],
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

const APP = 'dist/app'
const MODELS = 'data/models'
/** Photos and documents of the sample projects. */
export const SITE_FILES = 'data/site'

export const appFile = (path: string) => fileBelow(APP, path)

/** A model package by its path on the resource server, or a file that lies beside one. */
export const modelFile = (path: string) =>
  path.startsWith('models/') ? fileBelow(MODELS, path.slice('models/'.length)) : undefined

/** The file that a path below a folder names; nothing when there is none or the path leads out of the folder. */
export function fileBelow(folder: string, path: string): string | undefined {
  const root = resolve(folder)
  const file = join(root, path)
  return file.startsWith(root + sep) && statOf(file)?.isFile() ? file : undefined
}

export function sendFile(request: IncomingMessage, response: ServerResponse, file: string): void {
  const stats = statOf(file)
  // The browser inflates such files on their way; whoever asked for them sees what is inside.
  const compressed = file.endsWith('.gz')
  const name = compressed ? file.slice(0, -'.gz'.length) : file
  response.writeHead(200, {
    'content-type': TYPES.get(extname(name).toLowerCase()) ?? 'application/octet-stream',
    ...(compressed && { 'content-encoding': 'gzip' }),
    'content-length': stats?.size,
    // The build names what lies in this folder after its content.
    'cache-control': file.startsWith(resolve(APP, 'assets'))
      ? 'public, max-age=31536000, immutable'
      : 'no-cache',
  })
  if (request.method === 'HEAD') response.end()
  else pipeline(createReadStream(file), response, () => {})
}

function statOf(file: string): Stats | undefined {
  return file.includes('\0') ? undefined : statSync(file, { throwIfNoEntry: false })
}
