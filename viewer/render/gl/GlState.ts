import { BackSide, DoubleSide, NoBlending, type Side } from '../../foundation/three'
import type { ViewerMaterial } from '../ViewerMaterial'

/**
 * Remembers what the context is set to and leaves out what would change nothing. The depth comparison and the
 * depth range are the callers' own.
 */
export class GlState {
  private readonly switches = new Map<number, boolean>()
  private readonly textures: (WebGLTexture | null)[] = []
  private program: WebGLProgram | null = null
  private vertexArray: WebGLVertexArrayObject | null = null
  private side: Side | undefined
  private isMirrored: boolean | undefined
  private depthWrite: boolean | undefined
  private offsetFactor = Number.NaN
  private offsetUnits = Number.NaN
  private activeUnit = -1
  private readonly viewport: [number, number, number, number] = [-1, -1, -1, -1]

  constructor(private readonly gl: WebGL2RenderingContext) {
    this.reset()
  }

  /** After someone else has used the context. */
  reset(): void {
    const { gl } = this
    gl.depthFunc(gl.LEQUAL)
    gl.blendFuncSeparate(gl.SRC_ALPHA, gl.ONE_MINUS_SRC_ALPHA, gl.ONE, gl.ONE_MINUS_SRC_ALPHA)
    gl.clearDepth(1)
    gl.bindVertexArray(null)
    this.vertexArray = null
    this.switches.clear()
    this.textures.length = 0
    this.activeUnit = -1
    this.program = null
    this.side = this.isMirrored = this.depthWrite = undefined
    this.offsetFactor = this.offsetUnits = Number.NaN
    this.viewport.fill(-1)
  }

  /** In pixels of what is drawn into. */
  setViewport(x: number, y: number, width: number, height: number): void {
    const { viewport } = this
    if (x === viewport[0] && y === viewport[1] && width === viewport[2] && height === viewport[3]) return
    this.gl.viewport(x, y, width, height)
    viewport[0] = x
    viewport[1] = y
    viewport[2] = width
    viewport[3] = height
  }

  /** Everything that a material fixes but its side, which may change from pass to pass. */
  setMaterial(material: ViewerMaterial): void {
    const { gl } = this
    this.enable(gl.BLEND, material.transparent && material.blending !== NoBlending)
    this.enable(gl.DEPTH_TEST, material.depthTest)
    this.setDepthWrite(material.depthWrite)
    this.enable(gl.POLYGON_OFFSET_FILL, material.polygonOffset)
    const { polygonOffsetFactor: factor, polygonOffsetUnits: units } = material
    if (material.polygonOffset && (factor !== this.offsetFactor || units !== this.offsetUnits)) {
      gl.polygonOffset(factor, units)
      this.offsetFactor = factor
      this.offsetUnits = units
    }
  }

  setDepthWrite(value: boolean): void {
    if (value === this.depthWrite) return
    this.gl.depthMask(value)
    this.depthWrite = value
  }

  /** Which faces are drawn. A mirrored placement turns front into back. */
  setSide(side: Side, isMirrored: boolean): void {
    const { gl } = this
    if (side !== this.side) {
      this.enable(gl.CULL_FACE, side !== DoubleSide)
      gl.cullFace(side === BackSide ? gl.FRONT : gl.BACK)
      this.side = side
    }
    if (isMirrored !== this.isMirrored) {
      gl.frontFace(isMirrored ? gl.CW : gl.CCW)
      this.isMirrored = isMirrored
    }
  }

  useProgram(program: WebGLProgram): void {
    if (program === this.program) return
    this.gl.useProgram(program)
    this.program = program
  }

  bindVertexArray(array: WebGLVertexArrayObject | null): void {
    if (array === this.vertexArray) return
    this.gl.bindVertexArray(array)
    this.vertexArray = array
  }

  /** `kind` is `TEXTURE_2D` or `TEXTURE_CUBE_MAP`; a shader reads one of them at each unit. */
  bindTexture(unit: number, kind: number, texture: WebGLTexture): void {
    if (texture === this.textures[unit]) return
    this.activate(unit)
    this.gl.bindTexture(kind, texture)
    this.textures[unit] = texture
  }

  /** Binds a texture to be filled; what the draw reads at other units stays. */
  editTexture(unit: number, kind: number, texture: WebGLTexture): void {
    this.activate(unit)
    this.gl.bindTexture(kind, texture)
    this.textures[unit] = texture
  }

  private activate(unit: number): void {
    if (unit === this.activeUnit) return
    this.gl.activeTexture(this.gl.TEXTURE0 + unit)
    this.activeUnit = unit
  }

  private enable(capability: number, value: boolean): void {
    if (this.switches.get(capability) === value) return
    if (value) this.gl.enable(capability)
    else this.gl.disable(capability)
    this.switches.set(capability, value)
  }
}
