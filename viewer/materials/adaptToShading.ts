import type { Color } from '../foundation/three'
import type { PhongMaterial } from '../render/PhongMaterial'
import { DEFAULT_BUMP_SCALE } from './convertSimplePhong'
import { mainAsset } from './materialDefinition'
import type { PackageMaterial } from './PackageMaterial'

/** A Phong material, from a package or from the viewer itself. */
export type AnyPhong = PhongMaterial &
  Partial<Pick<PackageMaterial, 'nuvexMat' | 'nuvexType' | 'textureMaps'>>

/** A metal shows little colour of its own beside what it mirrors. */
const METAL_DIFFUSE = 0.1
/** Above this a surface mirrors so much that it can only be a metal. */
const METAL_REFLECTIVITY = 0.3

/**
 * Simple materials were made for a shading without surroundings. Guesses what they stand for, and how much of
 * the environment they mirror.
 */
export function guessReflection(material: AnyPhong): void {
  if (material.metal) adaptMetal(material)
  else if (material.nuvexType?.includes('Ombrel')) adaptTranslation(material)
  else adaptSurface(material)

  const { transparent, textureMaps } = material
  if (transparent || /\.png/i.test(textureMaps?.get('map')?.uri ?? '')) material.alphaTest = 0.01
}

/** Puts bump maps and highlights on the renderer's scale. Must run once for each material. */
export function scaleRelief(material: AnyPhong): void {
  const { bumpScale, textureMaps } = material
  const hasRelief = textureMaps?.has('map') || textureMaps?.has('bumpMap')
  if (textureMaps?.has('normalMap')) {
    material.normalScale.setScalar(bumpScale === null || bumpScale >= 1 ? 1 : bumpScale)
  } else if (bumpScale === null ? hasRelief : bumpScale >= 1) {
    material.bumpScale = DEFAULT_BUMP_SCALE
  }
  // From a Blinn exponent to the Phong exponent with a highlight of the same size.
  material.shininess *= 0.25
}

function adaptMetal(material: AnyPhong): void {
  const { color, specular, reflectivity, nuvexMat } = material
  if (!reflectivity || (nuvexMat && reflectivity === 1)) material.reflectivity = luminance(specular)
  if (nuvexMat) color.multiplyScalar(METAL_DIFFUSE)
}

/** The simple version of a library material. */
function adaptTranslation(material: AnyPhong): void {
  let isMetallicPaint = false
  if (material.nuvexType === 'OmbrelLayered') {
    material.clearcoat = true
    material.reflectivity = 0.06
    isMetallicPaint = Boolean(mainAsset(material.nuvexMat)?.categories?.[0]?.includes('Metal'))
  }
  material.reflectivity = Math.sqrt(material.reflectivity ?? 0)
  if (isMetallicPaint) material.specular.copy(material.color)
  else material.specular.setScalar(material.reflectivity)
}

function adaptSurface(material: AnyPhong): void {
  const { color, specular, reflectivity, textureMaps } = material
  if (!reflectivity) {
    const isPlain = !textureMaps?.has('map') && !textureMaps?.has('specularMap')
    if (isWhite(color) && isWhite(specular) && isPlain) {
      material.metal = true
      material.reflectivity = 0.7
      color.multiplyScalar(METAL_DIFFUSE)
    } else {
      material.reflectivity = 0.01 + 0.06 * luminance(specular)
      specular.multiplyScalar(material.reflectivity)
    }
  } else if (reflectivity > METAL_REFLECTIVITY) {
    material.metal = true
    specular.copy(color)
    color.multiplyScalar(METAL_DIFFUSE)
  } else {
    specular.multiplyScalar(reflectivity)
  }
  // Glass grows opaque at grazing angles; the renderer scales that with this value.
  if (material.opacity < 1) material.reflectivity = 1
}

/** Of a colour as a screen shows it. */
function luminance({ r, g, b }: Color): number {
  return 0.299 * r + 0.587 * g + 0.114 * b
}

function isWhite({ r, g, b }: Color): boolean {
  return r === 1 && g === 1 && b === 1
}
