import { Camera, Color, type ColorRepresentation, type Light, type Object3D } from '../foundation/three'
import type { FragmentList } from '../scene/FragmentList'
import type { JovBufferGeometry } from '../scene/JovBufferGeometry'
import { RenderBatch } from '../scene/RenderBatch'
import { createContext } from './gl/Device'
import { Fence } from './gl/Fence'
import { Gpu } from './gl/Gpu'
import { Illumination } from './gl/Illumination'
import type { Destination } from './gl/Targets'
import { LightingState } from './LightingState'
import { makeLooksState } from './LooksState'
import { RenderTarget } from './RenderTarget'
import { StepWatch } from './StepWatch'
import type { ViewerMaterial } from './ViewerMaterial'

/** Attributes of the context, and the precision of shaders. */
export interface RendererParameters extends WebGLContextAttributes {
  canvas?: HTMLCanvasElement | null
  precision?: 'highp' | 'mediump' | 'lowp'
}

/**
 * Draws scenes of the 3D library and batches of models, on a canvas or into targets. It owns the canvas's WebGL
 * context. What it needs on the GPU is made at the first draw and goes when its owner disposes it.
 */
export class GlimmetWebGLRenderer {
  readonly domElement: HTMLCanvasElement
  /** The depth comparison and the depth range are free for callers; after other changes call `resetGLState`. */
  readonly context: WebGL2RenderingContext
  readonly lighting = new LightingState()
  readonly looks = makeLooksState()
  readonly stepWatch = new StepWatch()
  /** Whether `render` clears first, and what. */
  autoClear = true
  autoClearColor = true
  autoClearDepth = true
  autoClearStencil = true
  /** Called when a lost context is back: all pictures are empty then. */
  onContextRestored: (() => void) | null = null

  private gpu: Gpu
  private readonly listeners = new AbortController()
  private readonly premultipliesAlpha: boolean
  private pixelRatio = window.devicePixelRatio || 1
  /** Of the canvas, in device pixels: x, y, width, height. */
  private viewport: readonly [number, number, number, number]
  private readonly clearColor = new Color(0, 0, 0)
  private clearAlpha = 0
  private illumination: Illumination | null = null
  private illuminationVersion = -1

  constructor({ canvas, precision, ...attributes }: RendererParameters = {}) {
    this.domElement = canvas ?? document.createElement('canvas')
    const { clientWidth, clientHeight } = this.domElement
    if (clientWidth > 0 && clientHeight > 0) this.sizeCanvas(clientWidth, clientHeight)
    this.premultipliesAlpha = attributes.premultipliedAlpha ?? true
    this.context = createContext(this.domElement, {
      alpha: attributes.alpha ?? false,
      antialias: attributes.antialias ?? false,
      stencil: attributes.stencil ?? true,
      preserveDrawingBuffer: attributes.preserveDrawingBuffer ?? true,
      premultipliedAlpha: this.premultipliesAlpha,
    })
    this.gpu = new Gpu(this.context, precision)
    this.viewport = [0, 0, this.context.drawingBufferWidth, this.context.drawingBufferHeight]
    this.setClearColor(0, 0)

    const { signal } = this.listeners
    this.domElement.addEventListener(
      'webglcontextlost',
      (event) => {
        // Without this, the browser never gives it back.
        event.preventDefault()
        this.gpu.device.isLost = true
      },
      { signal },
    )
    this.domElement.addEventListener(
      'webglcontextrestored',
      () => {
        this.gpu = new Gpu(this.context, precision)
        this.setClearColor(this.clearColor, this.clearAlpha)
        this.setRenderTarget(null)
        this.onContextRestored?.()
      },
      { signal },
    )
  }

  /** Gives the context back with all that is on it. */
  dispose(): void {
    this.listeners.abort()
    this.gpu.device.isLost = true
    this.context.getExtension('WEBGL_lose_context')?.loseContext()
  }

  // --- Canvas -----------------------------------------------------------------------------------------------

  getContext(): WebGL2RenderingContext {
    return this.context
  }

  isContextLost(): boolean {
    return this.context.isContextLost()
  }

  getPixelRatio(): number {
    return this.pixelRatio
  }

  /** Takes effect with the next `setSize`. */
  setPixelRatio(value: number): void {
    this.pixelRatio = value
  }

  /** In CSS pixels, as are all sizes here that don't belong to a target. */
  setSize(width: number, height: number): void {
    this.sizeCanvas(width, height)
    this.applyViewport([0, 0, this.domElement.width, this.domElement.height])
  }

  /** Whoever sets a canvas's size gets new buffers for it, also when it is the same: that takes a while. */
  private sizeCanvas(width: number, height: number): void {
    const { domElement: canvas, pixelRatio } = this
    const size = { width: Math.trunc(width * pixelRatio), height: Math.trunc(height * pixelRatio) }
    if (canvas.width !== size.width || canvas.height !== size.height) Object.assign(canvas, size)
    canvas.style.width = `${width}px`
    canvas.style.height = `${height}px`
  }

  /** Neighbours meet in whole device pixels. */
  setViewport(x: number, y: number, width: number, height: number): void {
    const [left, bottom, right, top] = [x, y, x + width, y + height].map((edge) =>
      Math.trunc(edge * this.pixelRatio),
    )
    this.applyViewport([left, bottom, right - left, top - bottom])
  }

  private applyViewport(viewport: readonly [number, number, number, number]): void {
    this.viewport = viewport
    this.gpu.state.setViewport(...viewport)
  }

  // --- Clearing ---------------------------------------------------------------------------------------------

  getClearColor(): Color {
    return this.clearColor
  }

  getClearAlpha(): number {
    return this.clearAlpha
  }

  setClearColor(color: ColorRepresentation, alpha = 1): void {
    this.clearColor.set(color)
    this.setClearAlpha(alpha)
  }

  setClearAlpha(alpha: number): void {
    this.clearAlpha = alpha
    const { r, g, b } = this.clearColor
    const factor = this.premultipliesAlpha ? alpha : 1
    this.context.clearColor(r * factor, g * factor, b * factor, alpha)
  }

  /** Clears what is drawn into now; several targets all get the same colour. */
  clear(color = true, depth = true, stencil = false): void {
    const { context: gl, gpu } = this
    gpu.targets.activateAll()
    gpu.state.setDepthWrite(true)
    const bits =
      (color ? gl.COLOR_BUFFER_BIT : 0) |
      (depth ? gl.DEPTH_BUFFER_BIT : 0) |
      (stencil ? gl.STENCIL_BUFFER_BIT : 0)
    gl.clear(bits)
  }

  clearTarget(target: Destination, color = true, depth = true, stencil = false): void {
    this.setRenderTarget(target)
    this.clear(color, depth, stencil)
  }

  // --- Drawing ----------------------------------------------------------------------------------------------

  /**
   * Draws a scene or a batch. Lights are those of `lighting`, or for this draw alone the ones given; lights that
   * stand in the scene don't count.
   */
  render(
    scene: Object3D | RenderBatch,
    camera: Camera,
    target: Destination = null,
    forceClear = false,
    customLights?: readonly Light[],
  ): void {
    if (!(camera instanceof Camera)) {
      console.error('GlimmetWebGLRenderer.render: camera is not an instance of Camera.')
      return
    }
    if (this.isContextLost()) return
    if (!(scene instanceof RenderBatch) && scene.matrixWorldAutoUpdate) scene.updateMatrixWorld()
    this.setRenderTarget(target)
    if (this.autoClear || forceClear) {
      this.clear(this.autoClearColor, this.autoClearDepth, this.autoClearStencil)
    }
    this.gpu.draw(
      scene,
      camera,
      customLights ? new Illumination(this.lighting, customLights) : this.modelLight(),
    )
    if (target instanceof RenderTarget) this.gpu.targets.updateMipmaps(target)
  }

  /**
   * Links the programs of materials while nobody waits for them yet: a phone takes seconds for those of a building.
   * Answers one material for each program that is new. `isExtra`: for an effect that a picture can do without.
   */
  prepare(materials: Iterable<ViewerMaterial>, onParts = false, isExtra = false): ViewerMaterial[] {
    if (this.isContextLost()) return []
    return this.gpu.startPrograms(materials, onParts, this.modelLight(), isExtra)
  }

  /** Whether `prepare` has begun what the GPU's driver hasn't ended. */
  isLinking(withExtras = true): boolean {
    return !this.isContextLost() && this.gpu.programs.isLinking(withExtras)
  }

  /** Behind all that the GPU has been given until now. */
  setFence(): Fence {
    return new Fence(this.gpu.device)
  }

  /** What is drawn meanwhile fills a single pixel of its target. */
  onOnePixel(draw: () => void): void {
    const { context: gl } = this
    gl.enable(gl.SCISSOR_TEST)
    gl.scissor(0, 0, 1, 1)
    draw()
    gl.disable(gl.SCISSOR_TEST)
  }

  /** After someone else has used the context. */
  resetGLState(): void {
    this.gpu.state.reset()
    this.gpu.targets.rebind()
    this.setClearAlpha(this.clearAlpha)
  }

  deallocateGeometry(geometry: JovBufferGeometry): void {
    this.gpu.geometries.release(geometry)
  }

  /** What is kept of a model's parts. */
  deallocateFragments(frags: FragmentList): void {
    this.gpu.batches.release(frags)
  }

  /** Packed once for each change of `lighting`. */
  private modelLight(): Illumination {
    const { lighting } = this
    if (!this.illumination || this.illuminationVersion !== lighting.version) {
      this.illumination = new Illumination(lighting, lighting.lights)
      this.illuminationVersion = lighting.version
    }
    return this.illumination
  }

  // --- Targets ----------------------------------------------------------------------------------------------

  setRenderTarget(target: Destination): void {
    const { targets, state } = this.gpu
    targets.use(target)
    const first = target instanceof RenderTarget ? target : target?.[0]
    if (first) state.setViewport(0, 0, first.width, first.height)
    else state.setViewport(...this.viewport)
  }

  /** Whether these can be drawn at once. */
  verifyMRTWorks(targets: readonly RenderTarget[]): boolean {
    return this.supportsMRT() && this.gpu.targets.works(targets)
  }

  /** Whether this can be drawn into at all. */
  verifyTargetWorks(target: RenderTarget): boolean {
    return this.gpu.targets.works([target])
  }

  /** Bytes, or floats from a float target: four for each texel, rows from the bottom. */
  readRenderTargetPixels(
    target: RenderTarget,
    x: number,
    y: number,
    width: number,
    height: number,
    buffer: Uint8Array | Float32Array,
  ): void {
    this.gpu.targets.read(target, x, y, width, height, buffer)
  }

  // --- What the device can do -------------------------------------------------------------------------------

  getMaxTextureSize(): number {
    return this.gpu.device.maxTextureSize
  }

  /** 1 where there is no anisotropic filtering. */
  getMaxAnisotropy(): number {
    return this.gpu.device.maxAnisotropy
  }

  getMaxCutPlanes(): number {
    return this.gpu.device.mostCutPlanes
  }

  supportsVertexTextures(): boolean {
    return this.gpu.device.maxVertexTextures > 0
  }

  supportsFloatTextures(): boolean {
    return this.gpu.device.has('OES_texture_float')
  }

  supportsHalfFloatTextures(): boolean {
    return this.gpu.device.has('OES_texture_half_float_linear')
  }

  supportsStandardDerivatives(): boolean {
    return this.gpu.device.has('OES_standard_derivatives')
  }

  supportsCompressedTextureS3TC(): boolean {
    return this.gpu.device.has('WEBGL_compressed_texture_s3tc')
  }

  supportsMRT(): boolean {
    return this.gpu.device.has('WEBGL_draw_buffers')
  }

  supportsBlendMinMax(): boolean {
    return this.gpu.device.has('EXT_blend_minmax')
  }

  /** Counts of what is on the GPU. */
  get info(): { memory: { programs: number; textures: number; geometries: number } } {
    const { programs, textures, targets, geometries, batches } = this.gpu
    return {
      memory: {
        programs: programs.count,
        textures: textures.count + targets.count,
        geometries: geometries.count + batches.meshCount,
      },
    }
  }
}
