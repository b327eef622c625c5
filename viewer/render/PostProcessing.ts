import type { GlimmetWebGLRenderer } from './GlimmetWebGLRenderer'
import { AmbientOcclusion } from './passes/AmbientOcclusion'
import { JovShaderPass } from './passes/JovShaderPass'
import { type PostStep, postChain } from './postChain'
import { pixelProjection } from './projection'
import type { RenderCamera } from './RenderCamera'
import type { RenderContextSettings } from './RenderContextSettings'
import type { RenderTarget } from './RenderTarget'
import type { RenderTargets } from './RenderTargets'
import { BlendShader, CelShader, CopyShader, FXAAShader } from './shaders/postShaders'
import type { Size } from './targetPlan'
import type { ViewerMaterial } from './ViewerMaterial'

/** One step of drawing whole targets; without a target to write to it draws on the screen. */
export interface FullScreenPass {
  render(
    renderer: GlimmetWebGLRenderer,
    writeBuffer?: RenderTarget | null,
    readBuffer?: RenderTarget | null,
  ): void
}

/** Brings the targets of a scene to the screen. The colour target stays as it is, so that drawing can go on. */
export class PostProcessing {
  readonly compose = new JovShaderPass(BlendShader)
  readonly occlusion = new AmbientOcclusion()
  private readonly cel = new JovShaderPass(CelShader)
  private readonly fxaa = new JovShaderPass(FXAAShader)
  private readonly copy = new JovShaderPass(CopyShader)
  /** `post2` holds the occlusion of the scene as it stands in the targets. */
  private isOccluded = false

  /** After every change of the targets. `device` is the canvas in device pixels. */
  setTargets(targets: RenderTargets, settings: RenderContextSettings, device: Size): void {
    const { normalDepth, ids, post2, depthLevels } = targets
    const { compose, cel, fxaa } = this
    for (const pixel of [compose.uniforms.resolution, cel.uniforms.resolution, fxaa.uniforms.uResolution]) {
      pixel.value.set(1 / Math.max(device.width, 1), 1 / Math.max(device.height, 1))
    }
    compose.uniforms.tAO.value = post2 ?? null
    compose.uniforms.useAO.value = Number(settings.sao)
    compose.uniforms.tID.value = cel.uniforms.tID.value = ids ?? null
    cel.uniforms.tDepth.value = normalDepth ?? null
    if (normalDepth) this.occlusion.setTargets(normalDepth, depthLevels)
    this.setOverlays()
    this.setGhosts()
    this.isOccluded = false
  }

  /** Of the steps that the settings ask for. */
  materials({ sao, toonShaded, antialias }: RenderContextSettings): ViewerMaterial[] {
    const passes = [this.compose, ...(sao ? this.occlusion.passes : [])]
    if (toonShaded) passes.push(this.cel)
    if (antialias) passes.push(this.fxaa)
    return passes.map(({ material }) => material)
  }

  setCamera(camera: RenderCamera, size: Size): void {
    this.occlusion.setCamera(camera, size)
    const { uniforms } = this.cel
    uniforms.cameraNear.value = camera.near
    uniforms.cameraFar.value = camera.far
    uniforms.projInfo.value.set(...pixelProjection(camera, size))
    uniforms.isOrtho.value = camera.isPerspective ? 0 : 1
  }

  /** Highlights in drawings are yellow. */
  setIs2D(is2D: boolean): void {
    const { material } = this.compose
    if (is2D === 'IS_2D' in material.defines) return
    if (is2D) material.defines.IS_2D = ''
    else delete material.defines.IS_2D
    material.needsUpdate = true
  }

  /** What lies over the model from now on. */
  setOverlays(selection: RenderTarget | null = null, overlay: RenderTarget | null = null): void {
    const { tSelection, useSelection, tOverlay, useOverlay } = this.compose.uniforms
    tSelection.value = selection
    useSelection.value = Number(selection !== null)
    tOverlay.value = overlay
    useOverlay.value = Number(overlay !== null)
  }

  /** What still shows of hidden parts, each of them so opaque. */
  setGhosts(ghosts: RenderTarget | null = null, opacity = 0): void {
    const { tGhosts, useGhosts, ghostAlpha } = this.compose.uniforms
    tGhosts.value = ghosts
    useGhosts.value = Number(ghosts !== null)
    ghostAlpha.value = opacity
  }

  /** After every draw into the scene's targets. */
  sceneChanged(): void {
    this.isOccluded = false
  }

  /** Brings the occlusion up to date, or leaves it out of the next picture. */
  occlude(renderer: GlimmetWebGLRenderer, { normalDepth, post1, post2 }: RenderTargets, isOn: boolean): void {
    const canOcclude = isOn && normalDepth && post1 && post2
    if (canOcclude && !this.isOccluded) {
      this.occlusion.render(renderer, normalDepth, post2, post1)
      this.isOccluded = true
    }
    this.compose.uniforms.useAO.value = canOcclude ? 1 : 0
  }

  present(
    renderer: GlimmetWebGLRenderer,
    targets: RenderTargets,
    settings: RenderContextSettings,
    finalPass?: FullScreenPass,
  ): void {
    if (!targets.color) return
    const { useAO, useGhosts, useSelection, useOverlay, objID } = this.compose.uniforms
    const isComposed = [useAO, useGhosts, useSelection, useOverlay, objID].some(({ value }) => value !== 0)
    const finish = finalPass ? 'custom' : settings.toonShaded ? 'toon' : 'plain'
    const steps = postChain(isComposed, settings.antialias, finish)

    const passes: Record<PostStep, FullScreenPass | undefined> = {
      compose: this.compose,
      cel: this.cel,
      fxaa: this.fxaa,
      copy: this.copy,
      final: finalPass,
    }
    const between = [targets.post1, targets.post2]
    let from = targets.color
    steps.forEach((step, i) => {
      const to = i < steps.length - 1 ? between[i] : undefined
      passes[step]?.render(renderer, to, from)
      if (to) from = to
      if (to === targets.post2) this.isOccluded = false
    })
  }

  /**
   * Drivers finish a program only at its first draw. So each step of a picture with occlusion draws once, with nothing to
   * show for it.
   */
  rehearse(
    renderer: GlimmetWebGLRenderer,
    targets: RenderTargets,
    { antialias }: RenderContextSettings,
  ): void {
    const { color, post1 } = targets
    if (!color || !post1) return
    this.occlude(renderer, targets, true)
    this.compose.render(renderer, post1, color)
    if (antialias) this.fxaa.render(renderer, post1, color)
    this.sceneChanged()
  }

  dispose(): void {
    for (const pass of [this.compose, this.cel, this.fxaa, this.copy, ...this.occlusion.passes])
      pass.dispose()
  }
}
