/*
 * Works out ambient occlusion from a target with normals and depth. Depth is first reduced through
 * a chain of levels, then one pass reads the full depth and the levels, and two blurs smooth the
 * outcome. `setTargets` and `setCamera` store their values in the uniforms of the passes, where
 * they stay from frame to frame, so both must run before the first `render` and again when
 * targets, size or camera change.
 */
import type { GlimmetWebGLRenderer } from '../GlimmetWebGLRenderer'
import { occlusionScale, pixelProjection } from '../projection'
import type { RenderCamera } from '../RenderCamera'
import type { RenderTarget } from '../RenderTarget'
import { SAOBlurShader, SAOMinifyFirstShader, SAOMinifyShader, SAOShader } from '../shaders/postShaders'
import type { Size } from '../targetPlan'
import { JovShaderPass } from './JovShaderPass'

/** Darkens corners and places where things touch. */
export class AmbientOcclusion {
  readonly occlude = new JovShaderPass(SAOShader)
  private readonly minifyFirst = new JovShaderPass(SAOMinifyFirstShader)
  private readonly minify = new JovShaderPass(SAOMinifyShader)
  private readonly blur = new JovShaderPass(SAOBlurShader)
  readonly passes: JovShaderPass[] = [this.minifyFirst, this.minify, this.occlude, this.blur]
  private levels: readonly RenderTarget[] = []

  setTargets(normalDepth: RenderTarget, levels: readonly RenderTarget[]): void {
    const { uniforms } = this.occlude
    this.levels = levels
    // The order matters: `levels[0]` becomes `tDepth_mip1`. Five levels are expected, as a shorter
    // list leaves `undefined` in the remaining samplers.
    const samplers = [
      uniforms.tDepth_mip1,
      uniforms.tDepth_mip2,
      uniforms.tDepth_mip3,
      uniforms.tDepth_mip4,
      uniforms.tDepth_mip5,
    ]
    samplers.forEach((sampler, i) => {
      sampler.value = levels[i]
    })
    uniforms.size.value.set(normalDepth.width, normalDepth.height)
    // The size of one texel: a width of 800 gives 0.00125.
    this.blur.uniforms.resolution.value.set(1 / normalDepth.width, 1 / normalDepth.height)
  }

  setCamera(camera: RenderCamera, size: Size): void {
    const { near, far } = camera
    const { uniforms } = this.occlude
    uniforms.cameraNear.value = near
    // Occlusion and blur get the same projection values, so that both interpret depth alike.
    for (const shared of [uniforms, this.blur.uniforms]) {
      shared.cameraFar.value = far
      shared.projInfo.value.set(...pixelProjection(camera, size))
      shared.isOrtho.value = camera.isPerspective ? 0 : 1
    }
    uniforms.projScale.value = occlusionScale(camera, size)
    this.minifyFirst.uniforms.cameraNear.value = near
    // Negative, since near is less than far: 1 and 101 give -0.01. The two must differ.
    this.minifyFirst.uniforms.cameraInvNearFar.value = 1 / (near - far)
  }

  /** Leaves the occlusion in `result`. */
  render(
    renderer: GlimmetWebGLRenderer,
    normalDepth: RenderTarget,
    result: RenderTarget,
    spare: RenderTarget,
  ): void {
    this.occlude.uniforms.tDepth.value = this.blur.uniforms.tDepth.value = normalDepth
    let from = normalDepth
    for (const level of this.levels) {
      // Only the first step reads `normalDepth`; each later one reads the level just written, so
      // the levels must be filled in order. `sourceSize` is the size of what is read, not of what
      // is written.
      const pass = from === normalDepth ? this.minifyFirst : this.minify
      pass.uniforms.sourceSize.value.set(from.width, from.height)
      pass.render(renderer, level, from)
      from = level
    }
    const { radius, intensity } = this.occlude.uniforms
    radius.value = renderer.looks.aoRadius
    intensity.value = renderer.looks.aoIntensity
    this.occlude.render(renderer, result)
    // A pass can't read the target it writes, so the blur goes along x into `spare` and along y
    // back into `result`. The two must be different targets, and `spare` is overwritten.
    this.blur.uniforms.axis.value.set(1, 0)
    this.blur.render(renderer, spare, result)
    this.blur.uniforms.axis.value.set(0, 1)
    this.blur.render(renderer, result, spare)
  }
}
