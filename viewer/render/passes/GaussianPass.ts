import { type Color, NormalBlending } from '../../foundation/three'
import type { GlimmetWebGLRenderer } from '../GlimmetWebGLRenderer'
import { RenderTarget } from '../RenderTarget'
import { GaussianShader } from '../shaders/postShaders'
import { JovShaderPass } from './JovShaderPass'

interface GaussianOptions {
  /** Weighs colours by their alpha, so that what is transparent doesn't darken its surroundings. */
  hasAlpha?: boolean
  /** Lays the result over what the target holds. */
  blending?: boolean
  /** Turns the picture upside down. */
  flipUV?: boolean
}

/** Blurs a picture: first along its rows, into a target of its own, then along its columns. */
export class GaussianPass {
  readonly horizontal = new JovShaderPass(GaussianShader)
  readonly vertical = new JovShaderPass(GaussianShader)
  private target: RenderTarget | undefined

  /** `radius` is in taps to each side, `scale` their distance in texels. */
  constructor(
    width: number,
    height: number,
    radius: number,
    private readonly scale = 1,
    { hasAlpha, blending, flipUV }: GaussianOptions = {},
  ) {
    this.scale ||= 1
    if (blending) Object.assign(this.vertical.material, { transparent: true, blending: NormalBlending })
    for (const { material } of [this.horizontal, this.vertical]) {
      material.defines.KERNEL_RADIUS = (radius || 3).toFixed(1)
      if (hasAlpha) material.defines.HAS_ALPHA = ''
    }
    this.horizontal.material.defines.HORIZONTAL = 1
    if (flipUV) this.horizontal.material.defines.FLIP_UV = ''
    this.setSize(width, height)
  }

  setSize(width: number, height: number): void {
    this.target?.dispose()
    this.target = new RenderTarget(width, height, { isSmooth: true })
    for (const { material } of [this.horizontal, this.vertical]) {
      material.defines.KERNEL_SCALE_H = (this.scale / Math.max(width, 1)).toFixed(4)
      material.defines.KERNEL_SCALE_V = (this.scale / Math.max(height, 1)).toFixed(4)
      material.needsUpdate = true
    }
  }

  setColor({ r, g, b }: Color): void {
    const tint = this.vertical.uniforms.uColor.value
    tint.set(r, g, b, tint.w)
  }

  setAlpha(alpha: number): void {
    this.vertical.uniforms.uColor.value.w = alpha
  }

  render(renderer: GlimmetWebGLRenderer, writeTarget: RenderTarget | null, readTarget: RenderTarget): void {
    this.horizontal.render(renderer, this.target, readTarget)
    this.vertical.render(renderer, writeTarget, this.target)
  }

  cleanup(): void {
    this.target?.dispose()
    this.horizontal.dispose()
    this.vertical.dispose()
  }
}
