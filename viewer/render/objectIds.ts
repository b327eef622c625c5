/**
 * Object ids as the id target holds them: three bytes, red the lowest. White, where nothing was drawn, is -1. Lower ones
 * belong to other models than the main one.
 */
const BACKGROUND = -1

/** The id in an RGBA pixel that begins at an index. */
export function idFromPixel(pixels: Uint8Array, at: number): number {
  return ((pixels[at] | (pixels[at + 1] << 8) | (pixels[at + 2] << 16)) << 8) >> 8
}

/** What host pages know: the objects of the main model. All others are things without an id. */
export function idForPages(id: number): number {
  return id < BACKGROUND ? 0 : id
}

/** What lies nearest to the pixel in a column and row of a block, from its bottom row up: an id, 0 without one, or the background. */
export function nearestId(pixels: Uint8Array, width: number, column: number, row: number): number {
  let nearest = BACKGROUND
  let least = Infinity
  for (let i = 0; 4 * i < pixels.length; i++) {
    const distance = ((i % width) - column) ** 2 + (Math.floor(i / width) - row) ** 2
    if (distance >= least) continue
    const id = idFromPixel(pixels, 4 * i)
    if (id === BACKGROUND) continue
    nearest = id
    least = distance
  }
  return nearest
}

/** Channels from 0 to 1, as a shader compares them. */
export function idAsColor(id: number): [number, number, number] {
  const bits = id === BACKGROUND ? 0 : id
  return [(bits & 255) / 255, ((bits >> 8) & 255) / 255, ((bits >> 16) & 255) / 255]
}

interface PixelBlock {
  x: number
  y: number
  width: number
  height: number
}

/**
 * The part of a square of `size` pixels around a viewport point that lies on a target; none when it lies beside it.
 */
export function blockAround(
  vpx: number,
  vpy: number,
  size: number,
  target: { width: number; height: number },
): PixelBlock | null {
  const left = Math.floor((vpx + 1) * 0.5 * target.width - (size - 1) * 0.5)
  const bottom = Math.floor((vpy + 1) * 0.5 * target.height - (size - 1) * 0.5)
  const x = Math.max(left, 0)
  const y = Math.max(bottom, 0)
  const width = Math.min(left + size, target.width) - x
  const height = Math.min(bottom + size, target.height) - y
  return width > 0 && height > 0 ? { x, y, width, height } : null
}
