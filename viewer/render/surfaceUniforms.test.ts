/*
 * Checks where textures land once a material has refreshed its uniforms, which environment level a
 * surface reads, and what a cloned material shares with its original.
 */
import { Texture, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { BasicMaterial } from './BasicMaterial'
import { PhongMaterial, reflectionLevel } from './PhongMaterial'
import { cloneUniforms } from './ShaderRecord'
import { textureMatrix } from './surfaceUniforms'

const shifted = (x: number) => {
  const texture = new Texture()
  texture.offset.set(x, 0)
  return texture
}

test('a texture repeats, but its own shift does not', () => {
  const texture = new Texture()
  // The matrix shifts by 0.25 and the offset by 0.5, so x = 1 lands at 2 * 1 + 0.25 + 0.5 = 2.75;
  // with the matrix's shift repeated too it would be 3.
  texture.matrix.setUvTransform(0.25, 0, 1, 1, 0, 0, 0)
  texture.repeat.set(2, 3)
  texture.offset.set(0.5, 0)
  expect(new Vector3(1, 1, 1).applyMatrix3(textureMatrix(texture)).toArray()).toEqual([2.75, 3, 1])
})

test('where maps share one transform, that of the colour counts', () => {
  const basic = new BasicMaterial({ map: shifted(0.1), alphaMap: shifted(0.2) })
  const uniforms = cloneUniforms(basic.shader.uniforms)
  basic.refreshUniforms(uniforms)
  expect(uniforms.offsetRepeat.value.toArray()).toEqual([0.1, 0, 1, 1])

  const phong = new PhongMaterial({
    specularMap: shifted(0.3),
    bumpMap: shifted(0.4),
    normalMap: shifted(0.5),
  })
  const own = cloneUniforms(phong.shader.uniforms)
  phong.refreshUniforms(own)
  // Element 6 is the shift along x. The specular map stands in for the absent colour map, and the
  // normal map beats the bump map's 0.4.
  expect([own.texMatrix, own.texMatrixBump].map(({ value }) => value.elements[6])).toEqual([0.3, 0.5])
})

test('duller surfaces read smaller levels of the environment', () => {
  // A fourfold drop is one level: 2048 to 512 adds one, 512 to 8 three more. Zero must still give
  // a finite level.
  expect([2048, 512, 8, 0].map(reflectionLevel)).toEqual(
    [0, 1, 4, 5.5].map((level) => expect.closeTo(level, 6)),
  )
})

test('a copy has all that was added, and colours of its own', () => {
  const planes = [] as never[]
  const original = Object.assign(new PhongMaterial({ color: 0xff0000, cutplanes: planes }), {
    nuvexType: 'x',
  })
  const copy = original.clone()
  copy.color.set(0)
  copy.defines.NEW = ''
  expect(original.color.getHex()).toBe(0xff0000)
  expect(original.defines).toEqual({})
  expect(copy).toMatchObject({ nuvexType: 'x', reflectivity: null })
  expect(copy.cutplanes).toBe(planes)
})
