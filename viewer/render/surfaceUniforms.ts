/*
 * Carries a material's colour, numbers and maps into the uniforms of its shader, and works out
 * where the maps lie. The plain values go first; then one texture for each transform goes to
 * `placeTexture`, which fills that transform's own matrix if the shader has one, else the shared
 * `offsetRepeat`. Both are changed in place, so the order of these last calls decides whose
 * transform stays.
 */
import { type Color, Matrix3, type Texture, type Vector2, type Vector4 } from '../foundation/three'
import { setUniform, type UniformSet } from './ShaderRecord'

/** What Phong and basic materials have in common. */
export interface Surface {
  color: Color
  opacity: number
  map: Texture | null
  specularMap: Texture | null
  alphaMap: Texture | null
  bumpMap?: Texture | null
  bumpScale?: number | null
  normalMap?: Texture | null
  normalScale?: Vector2
  reflectivity?: number | null
  refractionRatio?: number
}

export function refreshUniformsCommon(uniforms: UniformSet, surface: Surface): void {
  const { map, specularMap, alphaMap, bumpMap, normalMap } = surface
  setUniform(uniforms, 'diffuse', surface.color)
  setUniform(uniforms, 'opacity', surface.opacity)
  setUniform(uniforms, 'map', map)
  setUniform(uniforms, 'specularMap', specularMap)
  setUniform(uniforms, 'alphaMap', alphaMap)
  // Null means no reflection; a bump scale of null means 1, while a given 0 stays 0.
  setUniform(uniforms, 'reflectivity', surface.reflectivity ?? 0)
  if (bumpMap) {
    setUniform(uniforms, 'bumpMap', bumpMap)
    setUniform(uniforms, 'bumpScale', surface.bumpScale ?? 1)
  }
  if (normalMap) {
    setUniform(uniforms, 'normalMap', normalMap)
    setUniform(uniforms, 'normalScale', surface.normalScale)
  }
  if (bumpMap || normalMap) setUniform(uniforms, 'refractionRatio', surface.refractionRatio)
  // Where all maps share one transform, the colour map's wins.
  placeTexture(uniforms, 'texMatrixAlpha', alphaMap)
  placeTexture(uniforms, 'texMatrixBump', normalMap ?? bumpMap)
  placeTexture(uniforms, 'texMatrix', map ?? specularMap)
}

function placeTexture(uniforms: UniformSet, name: string, texture: Texture | null | undefined): void {
  // An absent map resets nothing: the transform keeps what it held, or what an earlier map has
  // just put there.
  if (!texture) return
  const { offset, repeat } = texture
  if (uniforms[name]) textureMatrix(texture, uniforms[name].value as Matrix3)
  else (uniforms.offsetRepeat?.value as Vector4 | undefined)?.set(offset.x, offset.y, repeat.x, repeat.y)
}

/** From texture coordinates to the place in the picture. The texture's own translation is not repeated. */
export function textureMatrix({ matrix, offset, repeat }: Texture, target = new Matrix3()): Matrix3 {
  // Elements come column by column but `set` takes rows, hence `c` before `b` below.
  const [a, b, , c, d, , x, y] = matrix.elements
  return target.set(
    repeat.x * a,
    repeat.x * c,
    x + offset.x,
    repeat.y * b,
    repeat.y * d,
    y + offset.y,
    0,
    0,
    1,
  )
}
