import { ClampToEdgeWrapping, RepeatWrapping } from '../foundation/three'
import type { MaterialMap } from '../render/ViewerMaterial'
import { type MaterialAsset, parseMaterialBoolean, parseMaterialScalar } from './materialDefinition'

/** Says how a texture of a simple material lies on the surface. */
export function convertSimpleTexture({ properties }: MaterialAsset, texture: MaterialMap): void {
  texture.invert = parseMaterialBoolean(properties, 'unifiedbitmap_Invert', false)
  texture.clampS = !parseMaterialBoolean(properties, 'texture_URepeat', true)
  texture.clampT = !parseMaterialBoolean(properties, 'texture_VRepeat', true)
  texture.wrapS = texture.clampS ? ClampToEdgeWrapping : RepeatWrapping
  texture.wrapT = texture.clampT ? ClampToEdgeWrapping : RepeatWrapping

  const scalar = (name: string, byDefault: number) => parseMaterialScalar(properties, name, byDefault)
  const radians = scalar('texture_WAngle', 0)
  const [cos, sin] = [Math.cos(radians), Math.sin(radians)]
  const [u, v] = [scalar('texture_UScale', 1), scalar('texture_VScale', 1)]
  const [x, y] = [scalar('texture_UOffset', 0), scalar('texture_VOffset', 0)]
  texture.matrix.set(cos * u, -sin * u, x, sin * v, cos * v, y, 0, 0, 1)
  texture.matrixAutoUpdate = false
}
