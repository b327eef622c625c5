import { idAsColor } from './objectIds'

/** Full strength after 250 ms. */
const SPEED = 0.004

/** What the compose pass lights up; the names are those of its uniforms. */
export interface HighlightUniforms {
  objID: number
  objIDv3: [number, number, number]
  highlightIntensity: number
  highlightRange: 0 | 1
  objIDStart: number
  objIDEnd: number
}

/** The object under the pointer, which grows brighter when the pointer comes to it. */
export class RolloverHighlight {
  readonly uniforms: HighlightUniforms = {
    objID: 0,
    objIDv3: [0, 0, 0],
    highlightIntensity: 1,
    highlightRange: 0,
    objIDStart: 0,
    objIDEnd: 0,
  }
  private objId = 0
  private since = 0

  /**
   * Answers whether that is another object than before. `dbIds` are an object and, in rising order, the objects
   * below it: the list loses its first element, unless it is the only one, and the rest is lit up as one range.
   */
  set(objId: number, dbIds?: number[] | null): boolean {
    if (objId === this.objId) return false
    this.objId = objId
    this.since = performance.now()
    const { uniforms } = this
    uniforms.highlightIntensity = 0
    uniforms.objID = objId
    if (dbIds?.length) {
      if (dbIds.length > 1) dbIds.shift()
      uniforms.highlightRange = 1
      uniforms.objIDStart = dbIds[0]
      uniforms.objIDEnd = dbIds[dbIds.length - 1]
    } else {
      uniforms.highlightRange = 0
      uniforms.objIDv3 = idAsColor(objId)
    }
    return true
  }

  /** Answers whether the brightness changed. */
  update(): boolean {
    if (this.objId === 0 || this.objId === -1) return false
    const t = Math.min(1, (performance.now() - this.since) * SPEED)
    const intensity = t * t * (3 - 2 * t)
    if (intensity === this.uniforms.highlightIntensity) return false
    this.uniforms.highlightIntensity = intensity
    return true
  }
}
