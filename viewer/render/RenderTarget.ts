import { EventDispatcher } from '../foundation/three'
import type { ShaderOutput } from './ShaderRecord'

export interface RenderTargetOptions {
  /** What it receives when it is drawn together with others. */
  holds?: ShaderOutput
  /** Bytes with or without alpha, or four floats: as precise as the device can draw them. */
  texels?: 'rgb' | 'rgba' | 'float'
  /** Blends between texels when it is read. */
  isSmooth?: boolean
  hasDepth?: boolean
  /** Tests against the depth buffer of this target, which stays the owner. */
  shareDepthFrom?: RenderTarget
  /** Makes smaller copies after every draw into it. */
  generateMipmaps?: boolean
}

/** A picture that is drawn into and read by shaders. It takes GPU memory from its first use until `dispose`. */
export class RenderTarget extends EventDispatcher<{ dispose: object }> {
  /** In texels, never below 1. */
  readonly width: number
  readonly height: number
  readonly holds: ShaderOutput
  readonly texels: 'rgb' | 'rgba' | 'float'
  readonly isSmooth: boolean
  readonly hasDepth: boolean
  readonly shareDepthFrom: RenderTarget | undefined
  readonly generateMipmaps: boolean

  constructor(
    width: number,
    height: number,
    private readonly options: RenderTargetOptions = {},
  ) {
    super()
    this.width = Math.max(1, Math.trunc(width))
    this.height = Math.max(1, Math.trunc(height))
    this.holds = options.holds ?? 'color'
    this.texels = options.texels ?? 'rgba'
    this.isSmooth = options.isSmooth ?? false
    this.hasDepth = options.hasDepth ?? false
    this.shareDepthFrom = options.shareDepthFrom
    this.generateMipmaps = options.generateMipmaps ?? false
  }

  /** An empty target of the same kind. */
  clone(): RenderTarget {
    return new RenderTarget(this.width, this.height, this.options)
  }

  dispose(): void {
    this.dispatchEvent({ type: 'dispose' })
  }
}
