import type { PhongMaterial } from '../PhongMaterial'
import { mapOf, type ViewerMaterial } from '../ViewerMaterial'

/** For all paints of one call. A fragment shader has at least 224. */
export const PAINT_VECTORS = 128

export function vectorsOf({ paintSize }: ViewerMaterial): number {
  return Math.ceil(paintSize / 4)
}

/** Whether a few numbers tell all about a surface: it has no pictures and nothing unusual. */
export function isPlain(material: ViewerMaterial): boolean {
  if (material.paintSize === 0 || material.wireframe || material.hatchParams || material.decals?.length) {
    return false
  }
  return !material.mapNames.some((name) => mapOf(material, name))
}

/** Whether the alpha test would drop all of it. */
export function isInvisible({ opacity, alphaTest }: ViewerMaterial): boolean {
  return opacity < alphaTest
}

/** Whether plain surfaces differ in their paint alone, so that one program draws both at once. */
export function areAlike(one: ViewerMaterial, other: ViewerMaterial): boolean {
  return (
    one.shader === other.shader &&
    haveSameDefines(one, other) &&
    (one as PhongMaterial).clearcoat === (other as PhongMaterial).clearcoat &&
    one.vertexColors === other.vertexColors &&
    one.takesLighting === other.takesLighting &&
    one.mrtNormals === other.mrtNormals &&
    one.mrtIdBuffer === other.mrtIdBuffer &&
    areDrawnAlike(one, other)
  )
}

function haveSameDefines({ defines: some }: ViewerMaterial, { defines: others }: ViewerMaterial): boolean {
  for (const name in some) if (some[name] !== others[name]) return false
  for (const name in others) if (!(name in some)) return false
  return true
}

/** The part of it that may change without `needsUpdate`. */
export function areDrawnAlike(one: ViewerMaterial, other: ViewerMaterial): boolean {
  return (
    isInvisible(one) === isInvisible(other) &&
    one.transparent === other.transparent &&
    one.side === other.side &&
    one.cutplanes === other.cutplanes &&
    one.blending === other.blending &&
    one.depthTest === other.depthTest &&
    one.depthWrite === other.depthWrite &&
    one.polygonOffset === other.polygonOffset &&
    one.polygonOffsetFactor === other.polygonOffsetFactor &&
    one.polygonOffsetUnits === other.polygonOffsetUnits
  )
}
