import { randomBytes } from 'node:crypto'
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { join } from 'node:path'

/** Bytes that one photo may have. */
const LARGEST = 20 * 2 ** 20
const MOST_PHOTOS = 3
const LARGEST_REQUEST = MOST_PHOTOS * LARGEST + 2 ** 16

/** A folder that a phone may name: plain words, the last one closed by a slash. */
const FOLDER = /^\/?(?:[\w-]{1,40}\/){1,5}$/

/** What photos begin with. Anything else is refused: it would be served from the app's own address. */
const PHOTO_STARTS: [extension: string, start: RegExp][] = [
  ['.jpg', /^\xff\xd8\xff/],
  ['.png', /^\x89PNG/],
  ['.gif', /^GIF8[79]a/],
  ['.webp', /^RIFF.{4}WEBP/s],
  ['.bmp', /^BM/],
  ['.heic', /^.{4}ftyp(?:hei[cx]|mif1|msf1)/s],
]

export class UploadRefusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
  }
}

export interface Upload {
  fields: Map<string, string>
  photos: { part: string; name: string; bytes: Buffer }[]
}

/** Every path that takes photos, with the most that it takes at once. */
export const UPLOAD_PATHS = new Map([
  ['/res/uploadFile', 1],
  ['/file/uploadFileList', MOST_PHOTOS],
])

export async function readUpload(request: IncomingMessage): Promise<Upload> {
  if (request.method !== 'POST') throw new UploadRefusal(405, '请用 POST 上传')
  const body = await readBody(request)
  const form = await new Response(body, {
    headers: { 'content-type': request.headers['content-type'] ?? '' },
  })
    .formData()
    .catch(() => {
      throw new UploadRefusal(400, '上传的表单无法读取')
    })
  const upload: Upload = { fields: new Map(), photos: [] }
  for (const [part, value] of form) {
    if (typeof value === 'string') upload.fields.set(part, value)
    else upload.photos.push({ part, name: value.name, bytes: Buffer.from(await value.arrayBuffer()) })
  }
  return upload
}

/** Keeps the photos below the folder that `baseurl` names, and answers their paths, which begin with it. */
export function keepPhotos({ fields, photos }: Upload, files: string, most: number): string[] {
  const baseurl = fields.get('baseurl') ?? ''
  if (!FOLDER.test(baseurl)) throw new UploadRefusal(400, `不能上传到此目录：${baseurl}`)
  if (photos.length === 0) throw new UploadRefusal(400, '没有选择照片')
  if (photos.length > most) throw new UploadRefusal(400, `一次最多上传${most}张照片`)
  const named = photos.map(({ name, bytes }) => ({ path: baseurl + newName(name, bytes), bytes }))
  mkdirSync(join(files, baseurl), { recursive: true })
  try {
    for (const { path, bytes } of named) writeFileSync(join(files, path), bytes)
  } catch (failure) {
    for (const { path } of named) rmSync(join(files, path), { force: true })
    throw failure
  }
  return named.map(({ path }) => path)
}

function newName(name: string, bytes: Buffer): string {
  if (bytes.length > LARGEST) throw new UploadRefusal(413, `照片不能超过20MB：${name}`)
  const start = bytes.toString('latin1', 0, 12)
  const kind = PHOTO_STARTS.find(([, pattern]) => pattern.test(start))
  if (!kind) throw new UploadRefusal(415, `只能上传照片：${name}`)
  return `${Date.now().toString(36)}-${randomBytes(8).toString('hex')}${kind[0]}`
}

/** Reads on after too many bytes without keeping them, since a phone hears the answer only when it has sent all. */
async function readBody(request: IncomingMessage): Promise<Buffer<ArrayBuffer>> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of request) {
    size += chunk.length
    if (size <= LARGEST_REQUEST) chunks.push(chunk)
    else chunks.length = 0
  }
  if (size > LARGEST_REQUEST) throw new UploadRefusal(413, '上传的内容过大')
  return Buffer.concat(chunks)
}
