import type { Color } from '../foundation/three'
import { OmbrelMaterial } from '../render/ombrel/OmbrelMaterial'
import { PhongMaterial } from '../render/PhongMaterial'
import type { ViewerMaterial } from '../render/ViewerMaterial'
import type { MaterialDefinition } from '../shared/modelPackage'
import type { MaterialAsset } from './materialDefinition'

/** A texture that a material waits for. */
export interface TextureMapRef {
  /** The use that it is loaded for. A field of the material may borrow the texture of another one. */
  mapName: string
  uri: string
  textureObj: MaterialAsset
  /** Belongs to a physical material, whose textures are described otherwise. */
  isOmbrel: boolean
}

/** What materials from a package carry beside the renderer's fields. */
export interface PackageMaterial extends ViewerMaterial {
  nuvexMat?: MaterialDefinition
  /** Kind of the library material that a simple one stands for. */
  nuvexType?: string
  /** By the field that receives them. */
  textureMaps: Map<string, TextureMapRef>
}

/** A simple material of a package. */
export class PackagePhongMaterial extends PhongMaterial implements PackageMaterial {
  nuvexMat?: MaterialDefinition
  nuvexType?: string
  ambient?: Color
  textureMaps = new Map<string, TextureMapRef>()
}

/** A physical material of a package. */
export class PackageOmbrelMaterial extends OmbrelMaterial implements PackageMaterial {
  nuvexMat?: MaterialDefinition
  textureMaps = new Map<string, TextureMapRef>()
  /** What lines of this material are drawn with. */
  lineColor?: Color
}
