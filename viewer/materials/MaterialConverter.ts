import type { MaterialDefinition } from '../shared/modelPackage'
import { convertSimplePhong, fallbackMaterial } from './convertSimplePhong'
import { convertSimpleTexture } from './convertSimpleTexture'
import { type MaterialAsset, mainAsset } from './materialDefinition'
import type { PackageMaterial } from './PackageMaterial'

type Conversion = (definition: MaterialDefinition, asset: MaterialAsset) => PackageMaterial

const SIMPLE = 'SimplePhong'

/**
 * By the kind of material. All but the simple one are library materials; for those that are missing here, the
 * simple version in the package is drawn.
 */
const conversions = new Map<string, Conversion>([[SIMPLE, convertSimplePhong]])

/** Makes materials and texture settings out of a package's descriptions. */
export const MaterialConverter = {
  /** A definition that can't be read gives a plain grey material. */
  convertMaterial(definition: MaterialDefinition, isOmbrel: boolean): PackageMaterial {
    const asset = mainAsset(definition)
    const kind = asset?.definition ?? ''
    const convert = isOmbrel || kind === SIMPLE ? conversions.get(kind) : undefined
    return asset && convert ? convert(definition, asset) : fallbackMaterial(definition)
  },

  convertTexture: convertSimpleTexture,

  /** Whether the definition describes a library material that can be drawn as such. */
  isOmbrelMaterial(definition: MaterialDefinition | undefined): boolean {
    const kind = mainAsset(definition)?.definition ?? SIMPLE
    return kind !== SIMPLE && conversions.has(kind)
  },
}
