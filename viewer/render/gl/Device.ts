import { detectWebGL } from '../../foundation/detectWebGL'
import { isMobileDevice } from '../../shared/device'
import type { RenderTarget } from '../RenderTarget'
import type { ShaderOutput } from '../ShaderRecord'

type Precision = 'highp' | 'mediump' | 'lowp'

/** Texels of a render target, in the words of the context. */
interface TexelFormat {
  internalFormat: number
  format: number
  type: number
}

/** `HALF_FLOAT_OES`: WebGL 1 has a number of its own. */
const HALF_FLOAT_1 = 0x8d61
/** A half float ends at 65504 and has eleven binary digits. */
const HALF_FLOAT_DEPTHS = { lowest: -65000, error: 1 / 1024 }
const FLOAT_DEPTHS = { lowest: -1e38, error: 0 }

/** What WebGL 2 has without asking. */
const BUILT_IN = new Set([
  'OES_texture_float',
  'OES_texture_half_float',
  'OES_texture_half_float_linear',
  'OES_standard_derivatives',
  'OES_element_index_uint',
  'EXT_shader_texture_lod',
  'EXT_blend_minmax',
  'WEBGL_draw_buffers',
  'OES_vertex_array_object',
])

/** Lets WebGL 1 draw into floats. */
const FLOAT_TARGETS_1 = ['EXT_color_buffer_half_float', 'WEBGL_color_buffer_float', 'EXT_float_blend']

/** Places of outputs that are drawn together. WebGL 1 draws normals and depths alone. */
const SLOTS: Record<ShaderOutput, number> = { color: 0, normalDepth: 1, id: 2 }
const SLOTS_1: Record<ShaderOutput, number> = { color: 0, normalDepth: 0, id: 1 }

/**
 * A context and what differs between its kinds and from device to device. WebGL 1 gets the functions of WebGL 2
 * that its extensions offer, so that others seldom have to ask which one it is. Made anew when a lost context comes
 * back.
 */
export class Device {
  readonly isWebGL2: boolean
  readonly maxTextureSize: number
  readonly maxCubemapSize: number
  readonly maxVertexTextures: number
  /** Of a fragment shader. */
  readonly maxTextures: number
  readonly maxAnisotropy: number
  /** Draws a list of ranges in one call; null in browsers that can't. */
  readonly multiDraw: WEBGL_multi_draw | null
  /** Ranges in such a list, for each of which a program holds a number. */
  readonly mostRuns: number
  /** Planes that cut a model. A program has room for so many, and each number of them has programs of its own. */
  readonly mostCutPlanes: number
  readonly precision: { vertex: Precision; fragment: Precision }
  readonly halfFloat: number
  /** Of view depths in a float target: the smallest that fits, as they are negative, and their relative error. */
  readonly depths: { lowest: number; error: number }
  /** Nothing on it is left to be deleted. */
  isLost = false
  private readonly extensions = new Map<string, unknown>()

  constructor(
    readonly gl: WebGL2RenderingContext,
    precision?: Precision,
  ) {
    this.isWebGL2 = typeof WebGL2RenderingContext !== 'undefined' && gl instanceof WebGL2RenderingContext
    if (this.isWebGL2) {
      // Either lets targets hold half floats.
      if (!this.has('EXT_color_buffer_float')) this.has('EXT_color_buffer_half_float')
    } else {
      for (const name of [...BUILT_IN, ...FLOAT_TARGETS_1]) this.has(name)
      addFunctions(gl)
    }
    // Pictures of floats, also those of a host page, are smooth.
    this.has('OES_texture_float_linear')
    // Programs link side by side.
    this.has('KHR_parallel_shader_compile')
    this.maxTextureSize = gl.getParameter(gl.MAX_TEXTURE_SIZE)
    this.maxCubemapSize = gl.getParameter(gl.MAX_CUBE_MAP_TEXTURE_SIZE)
    this.maxVertexTextures = gl.getParameter(gl.MAX_VERTEX_TEXTURE_IMAGE_UNITS)
    this.maxTextures = gl.getParameter(gl.MAX_TEXTURE_IMAGE_UNITS)
    this.multiDraw = this.isWebGL2 ? (this.extension('WEBGL_multi_draw') as WEBGL_multi_draw | null) : null
    // Four in each vector, of which a program needs some for other things.
    this.mostRuns = 4 * Math.min(gl.getParameter(gl.MAX_VERTEX_UNIFORM_VECTORS) - 64, 256)
    this.mostCutPlanes = Math.max(6, Math.min(gl.getParameter(gl.MAX_FRAGMENT_UNIFORM_VECTORS) - 128, 32))
    const anisotropy = this.extension(
      'EXT_texture_filter_anisotropic',
    ) as EXT_texture_filter_anisotropic | null
    this.maxAnisotropy = anisotropy ? gl.getParameter(anisotropy.MAX_TEXTURE_MAX_ANISOTROPY_EXT) : 1
    this.precision = {
      vertex: clampPrecision(gl, gl.VERTEX_SHADER, precision),
      fragment: clampPrecision(gl, gl.FRAGMENT_SHADER, precision),
    }
    this.halfFloat = this.isWebGL2 ? gl.HALF_FLOAT : HALF_FLOAT_1
    this.depths = this.hasFullFloats() ? FLOAT_DEPTHS : HALF_FLOAT_DEPTHS
  }

  has(extension: string): boolean {
    return (this.isWebGL2 && BUILT_IN.has(extension)) || Boolean(this.extension(extension))
  }

  /** Asking switches it on. The page waits for each answer, so those that few models need aren't asked for at the start. */
  private extension(name: string): unknown {
    if (!this.extensions.has(name)) this.extensions.set(name, this.gl.getExtension(name))
    return this.extensions.get(name)
  }

  /** WebGL 1 repeats and shrinks only pictures whose sides are powers of two. */
  canRepeat({ width, height }: { width: number; height: number }): boolean {
    const isPower = (side: number) => (side & (side - 1)) === 0
    return this.isWebGL2 || (isPower(width) && isPower(height))
  }

  slotOf(output: ShaderOutput): number {
    return (this.isWebGL2 ? SLOTS : SLOTS_1)[output]
  }

  /** Whether it is worth a try to draw into these at once. WebGL 1 refuses different texels. */
  canCombine(targets: readonly RenderTarget[]): boolean {
    const slots = new Set(targets.map(({ holds }) => this.slotOf(holds)))
    return (
      slots.size === targets.length &&
      (this.isWebGL2 || new Set(targets.map(({ texels }) => texels)).size === 1)
    )
  }

  texelsOf({ texels }: RenderTarget): TexelFormat {
    const { gl, isWebGL2 } = this
    if (texels !== 'float') {
      const format = texels === 'rgb' ? gl.RGB : gl.RGBA
      const sized = texels === 'rgb' ? gl.RGB8 : gl.RGBA8
      return { internalFormat: isWebGL2 ? sized : format, format, type: gl.UNSIGNED_BYTE }
    }
    const isFull = this.hasFullFloats()
    const sized = isFull ? gl.RGBA32F : gl.RGBA16F
    return {
      internalFormat: isWebGL2 ? sized : gl.RGBA,
      format: gl.RGBA,
      type: isFull ? gl.FLOAT : this.halfFloat,
    }
  }

  /** 24 bits in both kinds: with 16, depth steps are 0.4 m at a distance of 5 m inside a model in millimetres. */
  depthFormat(): { format: number; attachment: number } {
    const { gl } = this
    return this.isWebGL2
      ? { format: gl.DEPTH_COMPONENT24, attachment: gl.DEPTH_ATTACHMENT }
      : { format: gl.DEPTH_STENCIL, attachment: gl.DEPTH_STENCIL_ATTACHMENT }
  }

  /** Phones draw half floats much faster, and not every device blends full ones. */
  private hasFullFloats(): boolean {
    if (isMobileDevice()) return false
    return this.isWebGL2
      ? this.has('EXT_color_buffer_float') && this.has('EXT_float_blend')
      : this.has('OES_texture_float')
  }
}

/** The browser has a GPU interface, but gives no context for this canvas. */
export class NoContextError extends Error {}

export function createContext(
  canvas: HTMLCanvasElement,
  attributes: WebGLContextAttributes,
): WebGL2RenderingContext {
  for (const kind of ['webgl2', 'webgl', 'experimental-webgl']) {
    try {
      const gl = canvas.getContext(kind, attributes)
      if (gl) return gl as WebGL2RenderingContext
    } catch {
      // The next kind may work.
    }
  }
  throw new NoContextError(
    detectWebGL() > 0
      ? 'Error creating WebGL context with your selected attributes.'
      : 'Error creating WebGL context.',
  )
}

function addFunctions(gl: WebGL2RenderingContext): void {
  const arrays = gl.getExtension('OES_vertex_array_object')
  const buffers = gl.getExtension('WEBGL_draw_buffers')
  gl.createVertexArray = () => arrays?.createVertexArrayOES() as WebGLVertexArrayObject
  gl.deleteVertexArray = (array) => arrays?.deleteVertexArrayOES(array)
  gl.bindVertexArray = (array) => arrays?.bindVertexArrayOES(array)
  gl.drawBuffers = (list) => buffers?.drawBuffersWEBGL(list)
}

function clampPrecision(gl: WebGL2RenderingContext, stage: number, wanted: Precision = 'highp'): Precision {
  const has = (float: number) => (gl.getShaderPrecisionFormat(stage, float)?.precision ?? 0) > 0
  const hasMedium = has(gl.MEDIUM_FLOAT)
  if (wanted === 'highp') {
    if (has(gl.HIGH_FLOAT)) return 'highp'
    if (hasMedium) console.warn('WebGLRenderer: highp not supported, using mediump')
    else console.warn('WebGLRenderer: highp and mediump not supported, using lowp')
    return hasMedium ? 'mediump' : 'lowp'
  }
  if (wanted === 'mediump' && !hasMedium) {
    console.warn('WebGLRenderer: mediump not supported, using lowp')
    return 'lowp'
  }
  return wanted
}
