/*
 * Builds a Phong material from a simple description: colours and numbers first, then the pictures
 * that it waits for. The order matters, since a picture may still change the colour and the
 * transparency set before. Nothing is loaded here; textureMaps only notes each picture under the
 * field that will receive it.
 */
import { Color, DoubleSide } from '../foundation/three'
import type { MaterialDefinition } from '../shared/modelPackage'
import {
  findAsset,
  imageUri,
  type MaterialAsset,
  type MaterialPropertySet,
  parseMaterialBoolean,
  parseMaterialColor,
  parseMaterialScalar,
} from './materialDefinition'
import { PackagePhongMaterial } from './PackageMaterial'

/** Relief of a bump map that says how deep it is, but not in a way that can be used. */
export const DEFAULT_BUMP_SCALE = 0.03

export function convertSimplePhong(
  definition: MaterialDefinition,
  { nuvexType, properties, transparent, textures = {} }: MaterialAsset,
): PackagePhongMaterial {
  const material = new PackagePhongMaterial()
  material.nuvexMat = definition
  material.nuvexType = nuvexType

  material.ambient = parseMaterialColor(properties, 'generic_ambient')
  material.color = parseMaterialColor(properties, 'generic_diffuse')
  material.specular = parseMaterialColor(properties, 'generic_specular')
  material.emissive = parseMaterialColor(properties, 'generic_emissive')
  const { ambient, color, specular, emissive } = material
  // With four black colours nothing would be seen, so the surface becomes grey. As this comes
  // before the textures, a diffuse picture finds 0.4 here and no longer turns the colour white.
  if ([ambient, color, specular, emissive].every(isBlack)) color.setScalar(0.4)

  material.shininess = parseMaterialScalar(properties, 'generic_glossiness', 30)
  // Packages say how much light passes, the renderer wants the opposite: 0.3 becomes 0.7.
  material.opacity = 1 - parseMaterialScalar(properties, 'generic_transparency', 0)
  material.reflectivity = parseMaterialScalar(properties, 'generic_reflectivity_at_0deg', 0)
  material.metal = parseMaterialBoolean(properties, 'generic_is_metal', material.metal)
  if (!parseMaterialBoolean(properties, 'generic_backface_cull', true)) material.side = DoubleSide
  material.transparent = transparent ?? false

  const hasNormalMap = parseMaterialBoolean(properties, 'generic_bump_is_normal', false)
  // With a normal map the scale keeps the value that the material was made with; scaleRelief later
  // treats null there as 1.
  if (!hasNormalMap) material.bumpScale = bumpScale(properties)

  // From the slot in the package to the field of the material. Pictures in other slots are
  // skipped.
  const slots = new Map([
    ['generic_diffuse', 'map'],
    ['generic_bump', hasNormalMap ? 'normalMap' : 'bumpMap'],
    ['generic_specular', 'specularMap'],
    ['generic_alpha', 'alphaMap'],
  ])
  for (const [slot, { connections }] of Object.entries(textures)) {
    const mapName = slots.get(slot)
    const textureObj = findAsset(definition, connections?.[0])
    const uri = imageUri(textureObj)
    if (!mapName || !textureObj || !uri) continue
    material.textureMaps.set(mapName, { mapName, uri, textureObj, isOmbrel: false })
    // The colour tints the picture, so a black one would hide it.
    if (mapName === 'map' && isBlack(color)) color.setScalar(1)
    // Overrides the asset, because an alpha map has no effect on a surface drawn as opaque.
    if (mapName === 'alphaMap') material.transparent = true
  }
  return material
}

/** For a definition of an unknown kind, and for what has no definition at all. */
export function fallbackMaterial(definition?: MaterialDefinition): PackagePhongMaterial {
  const material = new PackagePhongMaterial({ color: 0x777777, specular: 0x333333, shininess: 30 })
  material.ambient = new Color(0x030303)
  material.nuvexMat = definition
  return material
}

function isBlack({ r, g, b }: Color): boolean {
  return r === 0 && g === 0 && b === 0
}

/**
 * A missing amount gives 0, hence no relief. One that is there but cannot be read counts as 1 and
 * so ends, like all from 1 upwards, at the default; 0.5 stays 0.5.
 */
function bumpScale(properties: MaterialPropertySet | undefined): number {
  const isGiven = properties?.scalars?.generic_bump_amount !== undefined
  const amount = parseMaterialScalar(properties, 'generic_bump_amount', isGiven ? 1 : 0)
  return amount >= 1 ? DEFAULT_BUMP_SCALE : amount
}
