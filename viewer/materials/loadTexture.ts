import { fetchFromPage } from '../foundation/pageRequests'
import { parseDds } from '../foundation/parseDds'
import { runtime } from '../foundation/runtime'
import { CompressedTexture, LinearFilter, LinearMipmapLinearFilter, Texture } from '../foundation/three'
import { LoadFailure } from '../shared/LoadFailure'
import { textureRequest, trustedServers } from './textureAddress'

/**
 * Starts to load a picture and answers its texture at once; `onLoad` runs when the picture is there. A failure
 * leaves the texture without one. The server of `trustedUrl` may get token and cookies.
 */
export function loadTextureWithSecurity(
  path: string,
  trustedUrl: string,
  onLoad: (texture: Texture) => void,
): Texture {
  const { url, isTrusted } = textureRequest(path, trustedUrl)
  const isDds = url.slice(-4).toLowerCase() === '.dds'
  const texture = isDds ? new CompressedTexture([], 0, 0) : new Texture()
  const load = async () => {
    if (isDds) readDds(texture as CompressedTexture, await fetchPicture(url, trustedUrl))
    else if (isTrusted && runtime.JOV_THIRD_PARTY_COOKIE !== true) {
      texture.image = await decodePicture(await fetchPicture(url, trustedUrl))
    } else texture.image = await loadPicture(url, isTrusted ? 'use-credentials' : 'anonymous')
    texture.needsUpdate = true
    onLoad(texture)
  }
  load().catch((error) => console.warn(`The texture ${path} is missing: ${describe(error)}`))
  return texture
}

/**
 * Sides that are no powers of two become the next smaller ones, which every device can repeat and make smaller
 * copies of.
 */
export function resizeImage(image: HTMLImageElement): HTMLImageElement | HTMLCanvasElement {
  const { width, height } = image
  if (isPowerOfTwo(width) && isPowerOfTwo(height)) return image
  const canvas = document.createElement('canvas')
  canvas.width = nextSmallerPower(width)
  canvas.height = nextSmallerPower(height)
  canvas.getContext('2d')?.drawImage(image, 0, 0, canvas.width, canvas.height)
  return canvas
}

/** The largest power of two below a size: 256 becomes 128 as well. */
function nextSmallerPower(size: number): number {
  return 2 ** Math.max(0, Math.ceil(Math.log2(size)) - 1)
}

function isPowerOfTwo(size: number): boolean {
  return (size & (size - 1)) === 0
}

function fetchPicture(url: string, trustedUrl: string): Promise<Uint8Array<ArrayBuffer>> {
  return fetchFromPage('items', url, { trusted: trustedServers(trustedUrl) })
}

async function decodePicture(bytes: Uint8Array<ArrayBuffer>): Promise<HTMLImageElement> {
  const url = URL.createObjectURL(new Blob([bytes]))
  try {
    return await loadPicture(url, 'anonymous')
  } finally {
    URL.revokeObjectURL(url)
  }
}

/** An element, since other kinds of pictures can't be turned upside down on their way to the GPU. */
function loadPicture(url: string, crossOrigin: 'anonymous' | 'use-credentials'): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image()
    image.crossOrigin = crossOrigin
    image.onload = () => resolve(image)
    image.onerror = () => reject(new Error('it could not be fetched or decoded'))
    image.src = url
  })
}

function readDds(texture: CompressedTexture, { buffer }: Uint8Array<ArrayBuffer>): void {
  const { mipmaps, width, height, format } = parseDds(buffer)
  if (mipmaps.length === 0) throw new Error('it holds no picture')
  Object.assign(texture, { mipmaps, format })
  texture.image = { width, height }
  texture.minFilter = mipmaps.length > 1 ? LinearMipmapLinearFilter : LinearFilter
}

function describe(error: unknown): string {
  if (!(error instanceof LoadFailure)) return error instanceof Error ? error.message : String(error)
  const { httpStatus, httpStatusText } = error.args
  return `Error: ${httpStatus} (${httpStatusText})`
}
