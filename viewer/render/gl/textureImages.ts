import type { Texture } from '../../foundation/three'

/** One level of a picture: pixels in memory, or something that the browser can draw. */
export type Level = PixelLevel | TexImageSource

interface PixelLevel {
  data: ArrayBufferView | null
  width: number
  height: number
}

interface Container {
  mipmaps?: PixelLevel[]
  isDataTexture?: boolean
  image?: PixelLevel
}

/**
 * The faces of a texture, six for a cube and one for others, each with its levels from large to small. None while
 * a picture is still missing.
 */
export function facesOf(texture: Texture): Level[][] | null {
  const image = texture.image as Container | Container[] | null
  const isCube = Array.isArray(image)
  const faces = isCube ? image.map(levelsOf) : [levelsOf(texture.mipmaps?.length ? texture : image)]
  if (isCube && faces.length !== 6) return null
  return faces.every((levels) => levels.length > 0 && levels.every(isReady)) ? faces : null
}

function levelsOf(face: unknown): Level[] {
  if (!face) return []
  const { mipmaps, isDataTexture, image } = face as Container
  if (mipmaps?.length) return mipmaps
  return [isDataTexture && image ? image : (face as Level)]
}

function isReady(level: Level): boolean {
  if (level instanceof HTMLImageElement) return level.complete && level.naturalWidth > 0
  return sizeOf(level).width > 0
}

export function sizeOf(level: Level): { width: number; height: number } {
  if (level instanceof HTMLImageElement) return { width: level.naturalWidth, height: level.naturalHeight }
  if (level instanceof HTMLVideoElement) return { width: level.videoWidth, height: level.videoHeight }
  return level as { width: number; height: number }
}

/** The picture itself, or a smaller copy when a side is longer than `limit`. */
export function clampToMaxSize(level: Level, limit: number): Level {
  const { width, height } = sizeOf(level)
  if ('data' in level || Math.max(width, height) <= limit) return level
  const scale = limit / Math.max(width, height)
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.floor(width * scale))
  canvas.height = Math.max(1, Math.floor(height * scale))
  canvas.getContext('2d')?.drawImage(level as CanvasImageSource, 0, 0, canvas.width, canvas.height)
  return canvas
}
