/*
 * Uploads textures of the 3D library to WebGL on demand and binds them for shaders. `bind`
 * compares a texture's version with the one recorded at its last upload and, where they differ,
 * sends either the whole picture or just the rows noted as changed. Handles are recorded per
 * texture, and the texture's dispose event removes them again through `release`. Uploads go
 * through the shared `GlState`, on the unit that is bound afterwards, and a whole upload ends by
 * setting the sampling parameters.
 */
import {
  AlphaFormat,
  ClampToEdgeWrapping,
  FloatType,
  HalfFloatType,
  LinearFilter,
  LinearMipmapLinearFilter,
  LinearMipmapNearestFilter,
  MirroredRepeatWrapping,
  NearestFilter,
  NearestMipmapLinearFilter,
  NearestMipmapNearestFilter,
  RedFormat,
  RGB_S3TC_DXT1_Format,
  RGBA_S3TC_DXT5_Format,
  RGBFormat,
  type Texture,
} from '../../foundation/three'
import type { Device } from './Device'
import type { GlState } from './GlState'
import { clampToMaxSize, facesOf, type Level, sizeOf } from './textureImages'

/** A picture in memory whose changed rows can be sent alone. */
interface Pixels {
  data: Uint8Array | Float32Array
  width: number
  height: number
}

interface Uploaded {
  handle: WebGLTexture
  version: number
}

/** The GPU side of pictures that the renderer doesn't draw itself. */
export class Textures {
  /** Uploaded ones. */
  count = 0
  private readonly records = new WeakMap<Texture, Uploaded>()
  private readonly onDispose = releaserOf(this)
  private readonly white: WebGLTexture
  private readonly whiteCube: WebGLTexture

  constructor(
    private readonly device: Device,
    private readonly state: GlState,
  ) {
    const { gl } = device
    // Neither of these two is in `records` or `count`, so no dispose event frees them.
    this.white = this.makeWhite(gl.TEXTURE_2D, [gl.TEXTURE_2D])
    const faces = [0, 1, 2, 3, 4, 5].map((face) => gl.TEXTURE_CUBE_MAP_POSITIVE_X + face)
    this.whiteCube = this.makeWhite(gl.TEXTURE_CUBE_MAP, faces)
  }

  /**
   * Lets shaders read a texture at a unit, after uploading what is new. Without a picture they read white: what was
   * left at the unit may be the very target that is drawn into.
   */
  bind(unit: number, isCube: boolean, texture: Texture | null): void {
    const { gl } = this.device
    const handle = texture && this.upToDate(unit, isCube, texture)
    if (isCube) this.state.bindTexture(unit, gl.TEXTURE_CUBE_MAP, handle ?? this.whiteCube)
    else this.state.bindTexture(unit, gl.TEXTURE_2D, handle ?? this.white)
  }

  private upToDate(unit: number, isCube: boolean, texture: Texture): WebGLTexture | null {
    const known = this.records.get(texture)
    // Version 0: nobody has said yet that the picture is there.
    if (texture.version === 0 || known?.version === texture.version) return known?.handle ?? null
    // Without faces, or with the wrong number of them, the old picture stays in use. No version is
    // recorded then, so the next `bind` tries again.
    const faces = facesOf(texture)
    if (!faces || faces.length !== (isCube ? 6 : 1)) return known?.handle ?? null
    const handle = known?.handle ?? this.create(texture)
    // Recorded before anything is sent: a level that is refused with a warning isn't tried again
    // until the version changes.
    this.records.set(texture, { handle, version: texture.version })
    const [[image]] = faces
    // Rows can only be written into storage that an earlier whole upload has made, hence `known`.
    if (known && hasChangedRows(texture, image)) this.uploadRows(unit, handle, texture, image)
    else this.upload(unit, handle, texture, faces)
    texture.clearUpdateRanges()
    texture.onUpdate?.(texture)
    return handle
  }

  private create(texture: Texture): WebGLTexture {
    this.count++
    // The same function is passed each time, and the library adds a listener only once, so a
    // texture that is uploaded again after `release` has no second listener.
    texture.addEventListener('dispose', this.onDispose)
    return this.device.gl.createTexture()
  }

  release(texture: Texture): void {
    const handle = this.records.get(texture)?.handle
    // Nothing happens for a texture that has no record. After a lost context the record and the
    // count stay as they are.
    if (!handle || this.device.isLost) return
    this.device.gl.deleteTexture(handle)
    this.records.delete(texture)
    this.count--
  }

  private upload(unit: number, handle: WebGLTexture, texture: Texture, faces: Level[][]): void {
    const { gl, maxCubemapSize, maxTextureSize } = this.device
    const isCube = faces.length === 6
    const kind = isCube ? gl.TEXTURE_CUBE_MAP : gl.TEXTURE_2D
    // The image calls below write to whatever texture is bound, so this must come first.
    this.state.editTexture(unit, kind, handle)
    gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, texture.flipY)
    gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, texture.premultiplyAlpha)
    gl.pixelStorei(gl.UNPACK_ALIGNMENT, texture.unpackAlignment)
    const fitting = faces.map((levels) =>
      levels.map((level) => clampToMaxSize(level, isCube ? maxCubemapSize : maxTextureSize)),
    )
    fitting.forEach((levels, face) => {
      const target = isCube ? gl.TEXTURE_CUBE_MAP_POSITIVE_X + face : kind
      levels.forEach((level, i) => {
        this.uploadLevel(target, i, level, texture)
      })
    })
    // Comes after all faces: mipmaps are generated from the images just sent, and a cube needs all
    // six of them. The first face stands for the others.
    this.setParameters(kind, texture, fitting[0])
  }

  /** Rows that follow each other go in one call. */
  private uploadRows(
    unit: number,
    handle: WebGLTexture,
    texture: Texture,
    { data, width, height }: Pixels,
  ): void {
    const { gl } = this.device
    const { format, type } = this.formatOf(texture)
    // Counted in array elements, as `start` is: 256 RGBA texels make 1024, so a range that starts
    // at 2048 is in row 2.
    const perRow = data.length / height
    const rows = new Set(texture.updateRanges.map(({ start }) => Math.floor(start / perRow)))
    this.state.editTexture(unit, gl.TEXTURE_2D, handle)
    gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, false)
    gl.pixelStorei(gl.UNPACK_ALIGNMENT, texture.unpackAlignment)
    for (const first of rows) {
      // Only the first row of a group starts a call: of rows 2, 3 and 7, row 2 sends two rows, 3
      // is skipped and 7 goes alone.
      if (rows.has(first - 1)) continue
      let end = first + 1
      while (rows.has(end)) end++
      const changed = data.subarray(first * perRow, end * perRow)
      gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, first, width, end - first, format, type, changed)
    }
  }

  private uploadLevel(target: number, level: number, image: Level, texture: Texture): void {
    const { gl } = this.device
    // The S3TC formats have consecutive numbers, so this takes in the two DXT kinds between the
    // bounds.
    const isCompressed = texture.format >= RGB_S3TC_DXT1_Format && texture.format <= RGBA_S3TC_DXT5_Format
    if (!('data' in image)) {
      const { internalFormat, format, type } = this.formatOf(texture)
      gl.texImage2D(target, level, internalFormat, format, type, image)
    } else if (!isCompressed) {
      const { internalFormat, format, type } = this.formatOf(texture)
      gl.texImage2D(target, level, internalFormat, image.width, image.height, 0, format, type, image.data)
    } else if (this.device.has('WEBGL_compressed_texture_s3tc') && image.data) {
      // The library's numbers of these formats are the extension's.
      gl.compressedTexImage2D(target, level, texture.format, image.width, image.height, 0, image.data)
    } else {
      console.warn('Attempt to load unsupported compressed texture format')
    }
  }

  private formatOf(texture: Texture): { internalFormat: number; format: number; type: number } {
    const { gl, isWebGL2, halfFloat } = this.device
    const formats = new Map<number, number>([
      [AlphaFormat, gl.ALPHA],
      [RedFormat, gl.LUMINANCE],
      [RGBFormat, gl.RGB],
    ])
    const format = formats.get(texture.format) ?? gl.RGBA
    if (texture.type === FloatType) {
      // WebGL 2 wants a sized internal format for floats, while WebGL 1 wants it equal to
      // `format`.
      return { internalFormat: isWebGL2 ? gl.RGBA32F : format, format, type: gl.FLOAT }
    }
    if (texture.type === HalfFloatType) {
      return { internalFormat: isWebGL2 ? gl.RGBA16F : format, format, type: halfFloat }
    }
    return { internalFormat: format, format, type: gl.UNSIGNED_BYTE }
  }

  private setParameters(kind: number, texture: Texture, levels: Level[]): void {
    const { gl, isWebGL2, maxAnisotropy } = this.device
    // Where a size can't repeat, wrapping is forced to clamp and mipmap filters are dropped,
    // whatever the texture asks for. WebGL 1 has this limit for sides that aren't powers of two.
    const isFree = this.device.canRepeat(sizeOf(levels[0]))
    const canMake = isFree && texture.generateMipmaps && levels.length === 1
    // 1000 is the default and sets no limit in practice. Otherwise the last level sent is named, 0
    // for a single image, so that a chain which stops early still counts as complete.
    if (isWebGL2) gl.texParameteri(kind, gl.TEXTURE_MAX_LEVEL, canMake ? 1000 : levels.length - 1)
    if (canMake) gl.generateMipmap(kind)

    const hasLevels = isFree && (canMake || levels.length > 1)
    const wrap = (mode: number) => wrapModeOf(gl, isFree ? mode : ClampToEdgeWrapping)
    gl.texParameteri(kind, gl.TEXTURE_WRAP_S, wrap(texture.wrapS))
    gl.texParameteri(kind, gl.TEXTURE_WRAP_T, wrap(texture.wrapT))
    // Magnifying knows no mipmap filters, hence `false`.
    gl.texParameteri(kind, gl.TEXTURE_MAG_FILTER, filterOf(gl, texture.magFilter, false))
    gl.texParameteri(kind, gl.TEXTURE_MIN_FILTER, filterOf(gl, texture.minFilter, hasLevels))
    if (maxAnisotropy > 1) {
      const extension = gl.getExtension('EXT_texture_filter_anisotropic') as EXT_texture_filter_anisotropic
      const value = Math.min(texture.anisotropy, maxAnisotropy)
      gl.texParameterf(kind, extension.TEXTURE_MAX_ANISOTROPY_EXT, value)
    }
  }

  private makeWhite(kind: number, faces: number[]): WebGLTexture {
    const { gl } = this.device
    const texture = gl.createTexture()
    this.state.editTexture(0, kind, texture)
    const texel = new Uint8Array([255, 255, 255, 255])
    for (const face of faces) gl.texImage2D(face, 0, gl.RGBA, 1, 1, 0, gl.RGBA, gl.UNSIGNED_BYTE, texel)
    gl.texParameteri(kind, gl.TEXTURE_MIN_FILTER, gl.NEAREST)
    return texture
  }
}

/** All viewers of a page share some textures. These must not hold on to a viewer that has ended. */
function releaserOf(textures: Textures): (event: { target: Texture }) => void {
  // The texture holds the listener, so a strong reference here would keep `Textures` and its
  // device alive as long as the texture. Once they are collected, the event does nothing.
  const owner = new WeakRef(textures)
  return ({ target }) => owner.deref()?.release(target)
}

/** Each range that was noted lies within one row. */
function hasChangedRows(texture: Texture, image: Level): image is Pixels {
  // Sending rows changes level 0 alone, so generated mipmaps would go stale; such textures are
  // sent whole.
  return texture.updateRanges.length > 0 && 'data' in image && image.data !== null && !texture.generateMipmaps
}

function wrapModeOf(gl: WebGL2RenderingContext, mode: number): number {
  if (mode === ClampToEdgeWrapping) return gl.CLAMP_TO_EDGE
  return mode === MirroredRepeatWrapping ? gl.MIRRORED_REPEAT : gl.REPEAT
}

/**
 * A mipmap filter on a texture without levels would make it incomplete, and it would read black.
 * The second entry is taken then: `LinearMipmapLinearFilter` becomes `LINEAR`.
 */
function filterOf(gl: WebGL2RenderingContext, filter: number, hasLevels: boolean): number {
  const filters: Record<number, [withLevels: number, alone: number]> = {
    [NearestFilter]: [gl.NEAREST, gl.NEAREST],
    [NearestMipmapNearestFilter]: [gl.NEAREST_MIPMAP_NEAREST, gl.NEAREST],
    [NearestMipmapLinearFilter]: [gl.NEAREST_MIPMAP_LINEAR, gl.NEAREST],
    [LinearFilter]: [gl.LINEAR, gl.LINEAR],
    [LinearMipmapNearestFilter]: [gl.LINEAR_MIPMAP_NEAREST, gl.LINEAR],
    [LinearMipmapLinearFilter]: [gl.LINEAR_MIPMAP_LINEAR, gl.LINEAR],
  }
  return filters[filter][hasLevels ? 0 : 1]
}
