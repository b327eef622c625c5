import { DoubleSide } from '../foundation/three'
import type { PackageData } from '../scene/PackageData'
import type { MaterialDefinition } from '../shared/modelPackage'
import { MaterialConverter } from './MaterialConverter'
import type { MaterialDecal } from './materialDefinition'
import { type PackageMaterial, PackageOmbrelMaterial, type PackagePhongMaterial } from './PackageMaterial'

export interface ConvertedMaterial {
  /** By which fragments name it. */
  id: string
  material: PackageMaterial
  isOmbrel: boolean
}

/** The materials of a package, each followed by its decals. Physical ones come first where they can. */
export function convertPackage(data: PackageData, usesOmbrel: boolean): ConvertedMaterial[] {
  const library = new Map(usesOmbrel ? Object.entries(data.nuvexMaterials?.materials ?? {}) : [])
  const convert = (id: string, definition: MaterialDefinition): ConvertedMaterial => {
    const isOmbrel = usesOmbrel && MaterialConverter.isOmbrelMaterial(definition)
    return { id, isOmbrel, material: MaterialConverter.convertMaterial(definition, isOmbrel) }
  }

  return Object.entries(data.materials?.materials ?? {}).flatMap(([id, simple]) => {
    const better = library.get(id)
    const definition = better && MaterialConverter.isOmbrelMaterial(better) ? better : simple
    const base = convert(id, definition)
    if (base.material instanceof PackageOmbrelMaterial) {
      // What only the simple description tells: thin sheets are seen from behind, too, and lines have a colour.
      const twin = MaterialConverter.convertMaterial(simple, false) as PackagePhongMaterial
      base.material.side = twin.side
      base.material.lineColor = twin.color
    }
    if (data.doubleSided) base.material.side = DoubleSide
    if (!definition.decals) return [base]

    const surfaces = (definition.decals as MaterialDecal[]).filter(Boolean)
    const decals = surfaces.map((decal, i) => convert(`${id}|decal|${i}`, decal.material))
    for (const { material } of decals) material.isDecal = true
    base.material.decals = decals.map(({ material }, i) => ({ uv: surfaces[i].uv ?? 0, material }))
    return [base, ...decals]
  })
}
