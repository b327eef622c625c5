/*
 * Reads how a simple material's texture repeats and lies, and writes it to the texture. The two
 * helpers that do the writing serve physical materials as well, which work out their numbers in
 * another way.
 */
import { ClampToEdgeWrapping, RepeatWrapping } from '../foundation/three'
import type { MaterialMap } from '../render/ViewerMaterial'
import { type MaterialAsset, parseMaterialBoolean, parseMaterialScalar } from './materialDefinition'

/** Says how a texture of a simple material lies on the surface. */
export function convertSimpleTexture({ properties }: MaterialAsset, texture: MaterialMap): void {
  texture.invert = parseMaterialBoolean(properties, 'unifiedbitmap_Invert', false)
  const repeats = (name: string) => parseMaterialBoolean(properties, name, true)
  repeatTexture(texture, repeats('texture_URepeat'), repeats('texture_VRepeat'))

  const scalar = (name: string, byDefault: number) => parseMaterialScalar(properties, name, byDefault)
  // Nothing is converted: offsets have no unit, and the angle goes on as radians.
  placeTexture(texture, {
    u: scalar('texture_UScale', 1),
    v: scalar('texture_VScale', 1),
    x: scalar('texture_UOffset', 0),
    y: scalar('texture_VOffset', 0),
    radians: scalar('texture_WAngle', 0),
  })
}

/**
 * The clamp flags and the wrap modes say the same thing twice and must be set together.
 */
export function repeatTexture(texture: MaterialMap, alongU: boolean, alongV: boolean): void {
  texture.clampS = !alongU
  texture.clampT = !alongV
  texture.wrapS = alongU ? RepeatWrapping : ClampToEdgeWrapping
  texture.wrapT = alongV ? RepeatWrapping : ClampToEdgeWrapping
}

interface TexturePlace {
  /** How often the picture fits into one unit of the texture coordinates. */
  u: number
  v: number
  /** Pictures that it is moved by. */
  x: number
  y: number
  radians: number
}

export function placeTexture(texture: MaterialMap, { u, v, x, y, radians }: TexturePlace): void {
  const [cos, sin] = [Math.cos(radians), Math.sin(radians)]
  // Turns first, then scales, then moves. At a quarter turn with u = 4.5, the point (0.25, 0.5)
  // gets x = -0.5 * 4.5 = -2.25 before the offset.
  texture.matrix.set(cos * u, -sin * u, x, sin * v, cos * v, y, 0, 0, 1)
  // Otherwise three would rebuild the matrix from offset, repeat and rotation and lose this one.
  texture.matrixAutoUpdate = false
}
