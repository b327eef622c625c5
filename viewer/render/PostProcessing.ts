import { NormalBlending } from '../foundation/three'
import type { GlimmetWebGLRenderer } from './GlimmetWebGLRenderer'
import type { Looks } from './LooksState'
import { AmbientOcclusion } from './passes/AmbientOcclusion'
import { JovShaderPass } from './passes/JovShaderPass'
import { pixelProjection } from './projection'
import type { RenderCamera } from './RenderCamera'
import type { RenderContextSettings } from './RenderContextSettings'
import type { RenderTarget } from './RenderTarget'
import type { RenderTargets, ScenePicture } from './RenderTargets'
import type { ShaderRecord } from './ShaderRecord'
import { SCREEN_STEPS, screenSteps } from './screenSteps'
import { BlendShader } from './shaders/postShaders'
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

/** Pictures whose mean has no steps any more. */
const SMOOTH = 5

/** Brings the targets of a scene to the screen. The colour target stays as it is, so that drawing can go on. */
export class PostProcessing {
  private readonly occlusion = new AmbientOcclusion()
  private readonly passes = stepPasses()
  /** Mixes a picture of the scene into the mean of others. */
  private readonly average = new JovShaderPass(BlendShader)
  /** How many pictures are in that mean, and of which scene. */
  private mean = { samples: 0, version: -1 }
  /** Of the scene whose occlusion is in `post2`. */
  private occluded = -1

  constructor() {
    Object.assign(this.average.material, { transparent: true, blending: NormalBlending })
  }

  get compose(): Passes['compose'] {
    return this.passes.compose
  }

  /** After every change of the targets. `device` is the canvas in device pixels. */
  setTargets(targets: RenderTargets, settings: RenderContextSettings, device: Size): void {
    const { normalDepth, ids, depthLevels } = targets
    const { compose, cel, fxaa } = this.passes
    for (const pixel of [compose.uniforms.resolution, cel.uniforms.resolution, fxaa.uniforms.uResolution]) {
      pixel.value.set(1 / Math.max(device.width, 1), 1 / Math.max(device.height, 1))
    }
    compose.uniforms.useAO.value = Number(settings.sao)
    compose.uniforms.tID.value = cel.uniforms.tID.value = ids ?? null
    cel.uniforms.tDepth.value = normalDepth ?? null
    if (normalDepth) this.occlusion.setTargets(normalDepth, depthLevels)
    this.setOverlays()
  }

  /** Pictures in the mean of this very scene, which is shown in its place when there are some. */
  samplesOf({ version }: RenderTargets): number {
    return this.mean.version === version ? this.mean.samples : 0
  }

  /** Of the steps that each picture needs, and of those for occlusion. */
  materials(looks: Looks): Record<'always' | 'extra', ViewerMaterial[]> {
    const plain = { ...looks, isComposed: false, isSmooth: false, hasFinal: false }
    const always = screenSteps(plain).map((name) => this.passes[name as keyof Passes])
    const extra = [this.compose, ...(looks.sao ? this.occlusion.passes : [])]
    const of = (passes: JovShaderPass[]) => passes.map(({ material }) => material)
    return { always: of(always), extra: of(extra) }
  }

  setCamera(camera: RenderCamera, size: Size): void {
    this.occlusion.setCamera(camera, size)
    const { uniforms } = this.passes.cel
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

  /** Brings the occlusion up to date, or leaves it out of the next picture. */
  occlude(renderer: GlimmetWebGLRenderer, targets: RenderTargets, isOn: boolean): void {
    const { normalDepth, version } = targets
    const canOcclude = isOn && this.samplesOf(targets) === 0 && normalDepth !== undefined
    if (canOcclude && this.occluded !== version) {
      renderer.stepWatch.run('occlusion', () => this.computeOcclusion(renderer, targets, normalDepth))
      this.occluded = version
    }
    this.compose.uniforms.useAO.value = canOcclude ? 1 : 0
  }

  private computeOcclusion(
    renderer: GlimmetWebGLRenderer,
    targets: RenderTargets,
    normalDepth: RenderTarget,
  ): void {
    const [spare, result] = [targets.between(0), targets.between(1)]
    this.occlusion.render(renderer, normalDepth, result, spare)
    this.compose.uniforms.tAO.value = this.average.uniforms.tAO.value = result
  }

  /** The first one is the scene as it has been shown until now. */
  addToMean(
    renderer: GlimmetWebGLRenderer,
    targets: RenderTargets,
    picture: ScenePicture,
    isOccluded: boolean,
  ): void {
    const { mean, version } = targets
    const samples = this.samplesOf(targets) + 1
    const { normalDepth, color } = picture
    const { uniforms } = this.average
    const canOcclude = isOccluded && normalDepth !== undefined
    if (canOcclude) this.computeOcclusion(renderer, targets, normalDepth)
    this.occluded = -1
    this.mean = { samples, version }
    uniforms.useAO.value = canOcclude ? 1 : 0
    uniforms.sceneAlpha.value = 1 / samples
    showGhosts(uniforms, picture)
    this.average.render(renderer, mean, color)
    this.compose.uniforms.useAO.value = 0
  }

  present(
    renderer: GlimmetWebGLRenderer,
    targets: RenderTargets,
    settings: RenderContextSettings,
    finalPass?: FullScreenPass,
  ): void {
    if (!targets.color) return
    const { uniforms } = this.compose
    const { useAO, useGhosts, useSelection, useOverlay, objID, sceneAlpha } = uniforms
    const samples = this.samplesOf(targets)
    const refined = samples > 0 ? targets.mean : undefined
    showGhosts(uniforms, refined ? NO_GHOSTS : targets)
    const isComposed = [useAO, useGhosts, useSelection, useOverlay, objID].some(({ value }) => value !== 0)
    const isSmooth = samples >= SMOOTH
    sceneAlpha.value = isSmooth ? 0 : 1
    const hasFinal = finalPass !== undefined
    const steps = screenSteps({ ...renderer.looks, ...settings, isComposed, isSmooth, hasFinal })
    let from = refined ?? targets.color
    steps.forEach((step, i) => {
      const pass = step === 'final' ? finalPass : this.passes[step]
      const to = i < steps.length - 1 ? targets.between(i) : undefined
      renderer.stepWatch.run(step, () => pass?.render(renderer, to, from))
      if (to) from = to
      if (to === targets.post2) this.occluded = -1
    })
  }

  /**
   * Drivers finish a program only at its first draw, and some for each kind of target anew. So each step of a picture with
   * occlusion draws once where it will draw, the last one on the screen.
   */
  rehearse(
    renderer: GlimmetWebGLRenderer,
    targets: RenderTargets,
    { antialias, toonShaded }: RenderContextSettings,
  ): void {
    const { color } = targets
    if (!color) return
    this.occlude(renderer, targets, true)
    this.compose.render(renderer, antialias || toonShaded ? targets.between(0) : null, color)
    if (antialias) this.passes.fxaa.render(renderer, null, color)
    targets.version++
  }

  dispose(): void {
    const { passes, average, occlusion } = this
    for (const pass of [...Object.values(passes), average, ...occlusion.passes]) pass.dispose()
  }
}

type Passes = {
  [Name in keyof typeof SCREEN_STEPS]: JovShaderPass<(typeof SCREEN_STEPS)[Name]['shader']['uniforms']>
}

function stepPasses(): Passes {
  const passes = Object.entries(SCREEN_STEPS).map(([name, { shader }]) => [
    name,
    new JovShaderPass(shader as ShaderRecord),
  ])
  return Object.fromEntries(passes)
}

const NO_GHOSTS: ScenePicture = { ghostAlpha: 0 }

function showGhosts(
  { tGhosts, useGhosts, ghostAlpha }: typeof BlendShader.uniforms,
  picture: ScenePicture,
): void {
  tGhosts.value = picture.ghosts ?? null
  useGhosts.value = Number(picture.ghostAlpha > 0)
  ghostAlpha.value = picture.ghostAlpha
}
