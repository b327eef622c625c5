import { OMBREL_TYPES } from '../render/ombrel/ombrelProperties'
import type { MaterialMap } from '../render/ViewerMaterial'
import type { MaterialDefinition } from '../shared/modelPackage'
import { convertOmbrel } from './convertOmbrel'
import { convertOmbrelTexture } from './convertOmbrelTexture'
import { convertSimplePhong, fallbackMaterial } from './convertSimplePhong'
import { convertSimpleTexture } from './convertSimpleTexture'
import { type MaterialAsset, mainAsset } from './materialDefinition'
import type { PackageMaterial } from './PackageMaterial'

type Conversion = (definition: MaterialDefinition, asset: MaterialAsset) => PackageMaterial

const SIMPLE = 'SimplePhong'

/** By the kind of material. All but the simple one are physical. */
const conversions = new Map<string, Conversion>([
  [SIMPLE, convertSimplePhong],
  ...OMBREL_TYPES.map((type) => [type, convertOmbrel] as const),
])

/** Makes materials and texture settings out of a package's descriptions. */
export const MaterialConverter = {
  /** A definition that can't be read gives a plain grey material. */
  convertMaterial(definition: MaterialDefinition, isOmbrel: boolean): PackageMaterial {
    const asset = mainAsset(definition)
    const kind = asset?.definition ?? ''
    const convert = isOmbrel || kind === SIMPLE ? conversions.get(kind) : undefined
    return asset && convert ? convert(definition, asset) : fallbackMaterial(definition)
  },

  /** `sceneUnit` is that of the model's lengths. */
  convertTexture(asset: MaterialAsset, texture: MaterialMap, sceneUnit?: string, isOmbrel = false): void {
    if (isOmbrel) convertOmbrelTexture(asset, texture, sceneUnit)
    else convertSimpleTexture(asset, texture)
  },

  /** Whether the definition describes a physical material. */
  isOmbrelMaterial(definition: MaterialDefinition | undefined): boolean {
    const kind = mainAsset(definition)?.definition ?? SIMPLE
    return kind !== SIMPLE && conversions.has(kind)
  },
}
