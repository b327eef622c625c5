import { PhongMaterial, reflectionLevel } from '../PhongMaterial'
import type { ViewerMaterial } from '../ViewerMaterial'

/** Numbers of a paint. The chunk `phongPaint` reads them. */
export const PAINT_SIZE = 16

/** Whether a few numbers tell all about a surface: it has no pictures and nothing unusual. */
export function isPlain(material: ViewerMaterial): material is PhongMaterial {
  if (!(material instanceof PhongMaterial) || material.wireframe || material.hatchParams) return false
  if (material.map || material.specularMap || material.alphaMap || material.wrapAround) return false
  if (material.bumpMap || material.normalMap || material.decals?.length) return false
  for (const _ in material.defines) return false
  return true
}

/** Whether plain surfaces differ in their paint alone, so that one program draws both at once. */
export function areAlike(one: PhongMaterial, other: PhongMaterial): boolean {
  return (
    one.clearcoat === other.clearcoat &&
    one.vertexColors === other.vertexColors &&
    one.alphaTest === other.alphaTest &&
    one.takesLighting === other.takesLighting &&
    one.mrtNormals === other.mrtNormals &&
    one.mrtIdBuffer === other.mrtIdBuffer &&
    areDrawnAlike(one, other)
  )
}

/** The part of it that may change without `needsUpdate`. */
export function areDrawnAlike(one: PhongMaterial, other: PhongMaterial): boolean {
  return (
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

export function writePaint(material: PhongMaterial, paints: Float32Array, at: number): void {
  const { color, specular, emissive, shininess } = material
  paints[at] = color.r
  paints[at + 1] = color.g
  paints[at + 2] = color.b
  paints[at + 3] = material.opacity
  paints[at + 4] = specular.r
  paints[at + 5] = specular.g
  paints[at + 6] = specular.b
  paints[at + 7] = shininess
  paints[at + 8] = emissive.r
  paints[at + 9] = emissive.g
  paints[at + 10] = emissive.b
  paints[at + 11] = reflectionLevel(shininess)
  paints[at + 12] = material.reflectivity ?? 0
  paints[at + 13] = Number(material.metal)
}
