import { Texture } from '../foundation/three'
import type { MaterialMap, ViewerMaterial } from '../render/ViewerMaterial'
import type { PackageData } from '../scene/PackageData'
import { loadTextureWithSecurity, resizeImage } from './loadTexture'
import { MaterialConverter } from './MaterialConverter'
import { OwnedTable, type Owner } from './OwnedTable'
import type { PackageMaterial, TextureMapRef } from './PackageMaterial'
import { texturePath } from './textureAddress'

/** One picture in one use: the same picture as colour and as relief, or in two sizes, is loaded twice. */
interface CachedTexture {
  users: { material: ViewerMaterial; field: string }[]
  /** Absent until the picture is there. */
  texture?: Texture
}

/** The textures of all packages. Materials get them as they arrive, and are drawn with them from the next frame. */
export class TextureCache {
  private readonly entries = new OwnedTable<CachedTexture>()
  private arrived: CachedTexture[] = []

  constructor(private readonly maxAnisotropy: () => number) {}

  /** Fetches what a material waits for, unless another one has asked already. */
  load(material: PackageMaterial, data: PackageData): void {
    if (!('Image' in globalThis)) return
    for (const [field, ref] of material.textureMaps) {
      const { mapName, uri, textureObj } = ref
      const key = `${mapName} ${uri} ${JSON.stringify(textureObj.properties)}`
      const known = this.entries.get(data, key)
      const user = { material, field }
      if (known?.texture) {
        giveTexture(user, known.texture)
        material.needsUpdate = true
      }
      if (known) known.users.push(user)
      else this.start(ref, material.nuvexType, data, key, { users: [user] })
    }
  }

  /** At the start of a frame: the materials whose textures have arrived since the last one are made anew. */
  update(): boolean {
    const { arrived } = this
    if (arrived.length === 0) return false
    this.arrived = []
    for (const { users } of arrived) {
      for (const { material } of users) material.needsUpdate = true
    }
    return true
  }

  /** Gives back the textures of a package, or all of them. */
  remove(owner?: Owner): void {
    for (const { texture } of this.entries.remove(owner)) texture?.dispose()
  }

  private start(
    { mapName, uri, textureObj, isOmbrel }: TextureMapRef,
    nuvexType: string | undefined,
    data: PackageData,
    key: string,
    entry: CachedTexture,
  ): void {
    this.entries.set(data, key, entry)
    const path = texturePath(uri, nuvexType, data)
    const texture: MaterialMap = loadTextureWithSecurity(path, data.trustedUrl, () => {
      if (this.entries.get(data, key) !== entry) return
      if (texture.image instanceof HTMLImageElement) texture.image = resizeImage(texture.image)
      entry.texture = texture
      for (const user of entry.users) giveTexture(user, texture)
      this.arrived.push(entry)
    })
    const isRelief = mapName === 'bumpMap' || mapName === 'normalMap'
    texture.anisotropy = isRelief ? 1 : this.maxAnisotropy()
    MaterialConverter.convertTexture(textureObj, texture, sceneUnitOf(data), isOmbrel)
  }
}

/** A copy as the material will be when its textures are there. */
export function withEmptyTextures(material: PackageMaterial, data: PackageData): PackageMaterial {
  const copy = material.clone()
  for (const [field, { textureObj, isOmbrel }] of material.textureMaps) {
    const texture = new Texture()
    MaterialConverter.convertTexture(textureObj, texture, sceneUnitOf(data), isOmbrel)
    giveTexture({ material: copy, field }, texture)
  }
  return copy
}

function sceneUnitOf({ materials }: PackageData): string | undefined {
  return (materials?.scene as { SceneUnit?: string } | undefined)?.SceneUnit
}

function giveTexture({ material, field }: CachedTexture['users'][0], texture: Texture): void {
  Object.assign(material, { [field]: texture })
}
