import type { GlimmetWebGLRenderer } from './GlimmetWebGLRenderer'
import { blockAround, nearestId } from './objectIds'
import type { RenderTarget } from './RenderTarget'

/** Tells which object lies under a point of the picture. Points run from -1 (left, bottom) to 1. */
export class ObjectIdReader {
  private last: { version: number; x: number; y: number; size: number; id: number } | undefined

  /** What lies nearest to the point, within a square of `size` pixels. `version` is that of the scene in the target. */
  idNear(
    renderer: GlimmetWebGLRenderer,
    target: RenderTarget,
    version: number,
    vpx: number,
    vpy: number,
    size: number,
  ): number {
    const block = blockAround(vpx, vpy, size, target)
    const middle = blockAround(vpx, vpy, 1, target)
    if (!block || !middle) return -1
    const { x, y } = middle
    const { last } = this
    if (last?.version === version && last.x === x && last.y === y && last.size === size) return last.id
    const { width, height } = block
    const pixels = new Uint8Array(4 * width * height)
    renderer.readRenderTargetPixels(target, block.x, block.y, width, height, pixels)
    const id = nearestId(pixels, width, x - block.x, y - block.y)
    this.last = { version, x, y, size, id }
    return id
  }
}
