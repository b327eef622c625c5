import type { GlimmetWebGLRenderer } from './GlimmetWebGLRenderer'
import { blockAround, idFromPixel, nearestId } from './objectIds'
import type { RenderTarget } from './RenderTarget'

/** Tells which object lies under a point of the picture. Points run from -1 (left, bottom) to 1. */
export class ObjectIdReader {
  private readonly pixel = new Uint8Array(4)
  private last: { version: number; x: number; y: number; id: number } | undefined

  /** `version` is that of the scene in the target. */
  idAt(
    renderer: GlimmetWebGLRenderer,
    target: RenderTarget,
    version: number,
    vpx: number,
    vpy: number,
  ): number {
    const block = blockAround(vpx, vpy, 1, target)
    if (!block) return -1
    const { x, y } = block
    const { last } = this
    if (last?.version === version && last.x === x && last.y === y) return last.id
    renderer.readRenderTargetPixels(target, x, y, 1, 1, this.pixel)
    const id = idFromPixel(this.pixel, 0)
    this.last = { version, x, y, id }
    return id
  }

  /** What lies nearest to the point, within a square of `size` pixels. */
  idNear(
    renderer: GlimmetWebGLRenderer,
    target: RenderTarget,
    vpx: number,
    vpy: number,
    size: number,
  ): number {
    const block = blockAround(vpx, vpy, size, target)
    const middle = blockAround(vpx, vpy, 1, target)
    if (!block || !middle) return -1
    const { x, y, width, height } = block
    const pixels = new Uint8Array(4 * width * height)
    renderer.readRenderTargetPixels(target, x, y, width, height, pixels)
    return nearestId(pixels, width, middle.x - x, middle.y - y)
  }
}
