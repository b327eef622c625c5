/** What is on screen: a canvas that has just been drawn, and its size in CSS pixels. */
export interface Picture {
  canvas: HTMLCanvasElement
  clientWidth: number
  clientHeight: number
}

/** What a canvas answers that is too large, or has no size. */
const NOTHING = 'data:,'
/** In pixels. */
const LARGEST_SIDE = 4096

interface Size {
  width: number
  height: number
}

/**
 * Answers an address of the picture in memory, which the caller releases. With a size the callback gets it, or a new
 * window opens.
 */
export function getScreenShot(
  picture: Picture,
  width?: number,
  height?: number,
  callback?: (url: string) => void,
): string | undefined {
  const size = wanted(width, height)
  const url = URL.createObjectURL(toBlob(take(picture, size)))
  if (!size) return url
  if (callback) callback(url)
  else window.open(url)
  return undefined
}

/** The same as a data URL. */
export function getScreenShotBuffer(
  picture: Picture,
  width?: number,
  height?: number,
  callback?: (dataUrl: string) => void,
): string | undefined {
  const size = wanted(width, height)
  const dataUrl = take(picture, size)
  if (!size) return dataUrl
  if (callback) callback(dataUrl)
  else window.open(URL.createObjectURL(toBlob(dataUrl)))
  return undefined
}

/** What is too large for the browser comes in the same shape, as large as every device can do it. */
function take(picture: Picture, size?: Size): string {
  const dataUrl = capture(picture, size).toDataURL('image/png')
  if (!size || dataUrl !== NOTHING) return dataUrl
  const scale = LARGEST_SIDE / Math.max(size.width, size.height)
  const width = Math.max(1, Math.round(size.width * scale))
  const height = Math.max(1, Math.round(size.height * scale))
  console.warn(
    `The browser can't make a picture of ${size.width} x ${size.height} pixels. It has ${width} x ${height}.`,
  )
  return capture(picture, { width, height }).toDataURL('image/png')
}

/**
 * The picture as it is on screen, or fitted into another size: it fills one side and is cut off or stays clear at
 * the other. Canvas and copy are read in one go, before the browser empties the canvas.
 */
function capture({ canvas, clientWidth, clientHeight }: Picture, size?: Size): HTMLCanvasElement {
  if (!size) return canvas
  const copy = document.createElement('canvas')
  copy.width = size.width
  copy.height = size.height
  const fillsWidth = size.width > size.height || clientWidth / clientHeight < size.width / size.height
  const scale = fillsWidth ? size.width / clientWidth : size.height / clientHeight
  const width = clientWidth * scale
  const height = clientHeight * scale
  // Of a view without width or height nothing is seen, and browsers refuse to draw it.
  if (canvas.width > 0 && canvas.height > 0) {
    copy
      .getContext('2d')
      ?.drawImage(canvas, (size.width - width) / 2, (size.height - height) / 2, width, height)
  }
  return copy
}

function wanted(width?: number, height?: number): Size | undefined {
  const size = { width: Number(width), height: Number(height) }
  return size.width > 0 && size.height > 0 ? size : undefined
}

function toBlob(dataUrl: string): Blob {
  const bytes = Uint8Array.from(atob(dataUrl.slice(dataUrl.indexOf(',') + 1)), (char) => char.charCodeAt(0))
  return new Blob([bytes], { type: 'image/png' })
}
