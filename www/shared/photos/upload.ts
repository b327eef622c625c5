import { randomHex } from '../runtime/deviceId'
import { runtime } from '../runtime/runtime'
import { addUrl } from '../settings'
import { loadStamp } from './loadTime'
import { storedPhotos } from './storedPhotos'

/** An upload has failed when nothing has moved for so many milliseconds. On a slow line it may take minutes. */
const PATIENCE = 30_000

/** No server has refused the photos: they can be sent again. */
export class NoAnswer extends Error {}

/** Hears how far an upload is, from 0 to 1. */
export type Tell = (part: number) => void

/** Where the resource server keeps a photo. */
export type Folder = 'task/' | '/client/settings/icon/'

/** Sends one photo and answers its public address. Rejects with a text for the user. */
export async function uploadPhoto(photo: File, folder: Folder, tell: Tell): Promise<string> {
  const name = plainName(photo)
  const [base, extension] = splitName(name)
  const stamped = `${base}${uniqueStamp()}`
  const form = new FormData()
  if (/^(jpg|png)$/i.test(extension)) {
    form.append('file', await compress(photo, 40, `${stamped}${name}`))
    form.append('baseurl', folder)
  } else {
    form.append('file', photo, `${stamped}${name}`)
    form.append('baseurl', folder)
    form.append('name', stamped)
  }
  const [path] = await send('/res/uploadFile', form, tell)
  return `${addUrl}/static${folder.startsWith('/') ? '' : '/'}${path}`
}

/** Sends up to three compressed photos and answers their addresses. */
export function createUpload(photos: File[], tell: Tell): Promise<string[]> {
  const form = new FormData()
  photos.forEach((photo, index) => {
    form.append(`file${index || ''}`, photo)
  })
  form.append('baseurl', 'task/')
  form.append('key', '')
  return send('/file/uploadFileList', form, tell)
}

export function compressForBatch(photo: File): Promise<File> {
  const [base, extension] = splitName(plainName(photo))
  return compress(photo, 80, `${base}${uniqueStamp()}.${extension}`)
}

function compress(photo: File, quality: number, name: string): Promise<File> {
  return runtime.compress(photo, quality, name).catch(() => {
    throw new Error('图片压缩失败')
  })
}

/** Answers what the server has stored. */
async function send(path: string, form: FormData, tell: Tell): Promise<string[]> {
  const reply = await runtime.upload(addUrl + path, form, PATIENCE, tell).catch(() => undefined)
  if (!reply || reply.status >= 500) throw new NoAnswer('图片上传失败')
  const stored = storedPhotos(reply.text)
  if (reply.status !== 200 || stored.length === 0 || !stored.every(isStored)) throw new Error('图片上传失败')
  return stored
}

/** A path or an address. A server's page about a failure, or its record of one, can come with status 200 too. */
function isStored(path: string): boolean {
  return /^[^\s<>{}"][^<>{}"\r\n]*\/[^<>{}"\r\n]*$/.test(path)
}

/** Two phones can load a page at the same minute and second, and one page can send a photo twice. */
function uniqueStamp(): string {
  return `${loadStamp}${randomHex(4)}`
}

/** A server may keep the name: then it stands in an address, and that in a list with commas. */
function plainName({ name }: File): string {
  return name.replace(/[^\p{L}\p{N}._-]/gu, '_')
}

function splitName(name: string): [base: string, extension: string] {
  const dot = name.lastIndexOf('.')
  return dot < 0 ? [name, ''] : [name.slice(0, dot), name.slice(dot + 1)]
}
