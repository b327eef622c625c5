import { idAsColor } from './objectIds'
import type { BlendShader } from './shaders/postShaders'

/** Full strength after 250 ms. */
const SPEED = 0.004

/** The object under the pointer, which grows brighter when the pointer comes to it. */
export class RolloverHighlight {
  private objId = 0
  private since = 0

  /** Takes the uniforms of the pass that draws the highlight. */
  constructor(private readonly uniforms: typeof BlendShader.uniforms) {}

  /**
   * Answers whether that is another object than before. `dbIds` are an object and, in rising order, the objects
   * below it: the list loses its first element, unless it is the only one, and the rest is lit up as one range.
   */
  set(objId: number, dbIds?: number[] | null): boolean {
    if (objId === this.objId) return false
    this.objId = objId
    this.since = performance.now()
    const { highlightIntensity, highlightRange, objID, objIDv3, objIDStart, objIDEnd } = this.uniforms
    highlightIntensity.value = 0
    objID.value = objId
    highlightRange.value = dbIds?.length ? 1 : 0
    if (dbIds?.length) {
      if (dbIds.length > 1) dbIds.shift()
      objIDStart.value = dbIds[0]
      objIDEnd.value = dbIds[dbIds.length - 1]
    } else {
      objIDv3.value.set(...idAsColor(objId))
    }
    return true
  }

  /** Answers whether the brightness changed. */
  update(): boolean {
    if (this.objId === 0 || this.objId === -1) return false
    const t = Math.min(1, (performance.now() - this.since) * SPEED)
    const intensity = t * t * (3 - 2 * t)
    const { highlightIntensity } = this.uniforms
    if (intensity === highlightIntensity.value) return false
    highlightIntensity.value = intensity
    return true
  }
}
