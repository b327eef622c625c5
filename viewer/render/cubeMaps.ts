import { parseDds } from '../foundation/parseDds'
import {
  CubeReflectionMapping,
  CubeTexture,
  LinearFilter,
  LinearMipmapLinearFilter,
  RGBAFormat,
  type Texture,
} from '../foundation/three'

/** One side of a cube from a file; its largest level comes first, with four bytes a texel. */
export interface CubeFace {
  width: number
  height: number
  mipmaps: { width: number; height: number; data: Uint8Array }[]
}

/** An empty cube, to be filled with six faces. */
export function cubeTexture(): CubeTexture {
  const map = new CubeTexture([], CubeReflectionMapping)
  map.minFilter = LinearFilter
  map.generateMipmaps = false
  return map
}

/** Puts the faces of a DDS file into a cube. Throws when the file has no six faces of uncompressed texels. */
export function fillFromFile(map: Texture, file: ArrayBuffer): void {
  const { mipmaps, mipmapCount, isCubemap, width, height, format } = parseDds(file)
  if (!isCubemap || format !== RGBAFormat || mipmaps.length !== 6 * mipmapCount) {
    throw new Error('it holds no cube map of 32-bit texels')
  }
  map.image = Array.from({ length: 6 }, (_, face) => ({
    width,
    height,
    mipmaps: mipmaps.slice(face * mipmapCount, (face + 1) * mipmapCount),
  }))
  map.minFilter = mipmapCount > 1 ? LinearMipmapLinearFilter : LinearFilter
  map.needsUpdate = true
}
