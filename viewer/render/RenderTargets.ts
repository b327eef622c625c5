import { stderr } from '../foundation/stderr'
import type { GlimmetWebGLRenderer } from './GlimmetWebGLRenderer'
import { RenderTarget, type RenderTargetOptions } from './RenderTarget'
import type { TargetPlan } from './targetPlan'

/** One picture of the scene. All of it shares the colours' depth buffer. */
export interface ScenePicture {
  /** The alpha tells how much of a pixel the background doesn't show through. */
  color?: RenderTarget
  /** Normals and depths, as the camera sees them. */
  normalDepth?: RenderTarget
  ids?: RenderTarget
  /** Hidden parts, as far as they still show. Made with the first ones. */
  ghosts?: RenderTarget
  /** How opaque a single one is; 0 when there are none. */
  ghostAlpha: number
}

/** The pictures from which a frame is put together: above all that of the scene as the camera sees it. */
export class RenderTargets implements ScenePicture {
  color: RenderTarget | undefined
  normalDepth: RenderTarget | undefined
  ids: RenderTarget | undefined
  ghosts: RenderTarget | undefined
  ghostAlpha = 0
  /** Over the model; each is made when there is something to draw. A selection stands apart: it gets an outline. */
  selection: RenderTarget | undefined
  overlay: RenderTarget | undefined
  /** Depths of half the size, a quarter and so on. */
  depthLevels: RenderTarget[] = []
  /** Between two steps on the way to the screen. The second also holds the occlusion from one picture to the next. */
  post1: RenderTarget | undefined
  post2: RenderTarget | undefined
  /** The scene once more, while a picture is refined. The first one stays for what lies over it. */
  aside: ScenePicture = { ghostAlpha: 0 }
  /** The mean of all these. */
  mean: RenderTarget | undefined
  /** Rises with each draw of the scene. What was made from it keeps the number that it belongs to. */
  version = 0
  /** Whether normals and depths, or ids, can be drawn at once with the colours. */
  together = { normalDepth: false, ids: false }
  private hasTried = false

  /** Finds out what can be drawn together, once. Materials ask for it, and may come before there is any target. */
  tryTogether(renderer: GlimmetWebGLRenderer, isHdr: boolean): void {
    if (this.hasTried) return
    this.hasTried = true
    const color = new RenderTarget(1, 1, colorsOf(isHdr))
    const worksWith = (options: RenderTargetOptions) => {
      const other = new RenderTarget(1, 1, { ...options, shareDepthFrom: color })
      const works = renderer.verifyMRTWorks([color, other])
      other.dispose()
      return works
    }
    this.together = { normalDepth: worksWith(NORMALS_AND_DEPTHS), ids: worksWith(IDS) }
    color.dispose()
  }

  /** Makes what is missing. What a change of settings leaves over stays until the size changes, but for the ids. */
  apply(plan: TargetPlan, isHdr: boolean): void {
    const { width, height } = plan.size
    if (this.color?.width !== width || this.color.height !== height) this.release()
    if (!this.color) stderr('Reallocating render targets.')
    const make = (options: RenderTargetOptions) => new RenderTarget(width, height, options)

    this.color ??= make(colorsOf(isHdr))
    const { color } = this

    if (plan.hasNormalDepth && !this.normalDepth) {
      this.normalDepth = make({ ...NORMALS_AND_DEPTHS, shareDepthFrom: color })
      this.depthLevels = plan.depthLevels.map((level) => new RenderTarget(level.width, level.height))
    }

    if (plan.hasIds && !this.ids) {
      this.ids = make({ ...IDS, shareDepthFrom: color })
      if (!this.together.ids) {
        console.warn('ID buffer requested, but MRT is not supported. Some features will not work.')
      }
    } else if (!plan.hasIds) {
      this.ids?.dispose()
      this.ids = undefined
    }
  }

  /** What the step of that number writes to, if another one follows. */
  between(step: number): RenderTarget {
    const { width, height } = this.color ?? { width: 1, height: 1 }
    const name = step % 2 === 0 ? 'post1' : 'post2'
    this[name] ??= new RenderTarget(width, height, { isSmooth: true })
    return this[name]
  }

  /** Makes what refining takes. */
  prepareRefining(): void {
    const { color, normalDepth, aside } = this
    if (!color) return
    this.mean ??= new RenderTarget(color.width, color.height, { texels: color.texels, isSmooth: true })
    aside.color ??= color.clone()
    if (normalDepth) aside.normalDepth ??= beside(aside.color, NORMALS_AND_DEPTHS)
  }

  /** The model hides what lies behind it. */
  overModel(name: 'selection' | 'overlay'): RenderTarget | undefined {
    if (this.color) this[name] ??= beside(this.color)
    return this[name]
  }

  /** All of them: those that share the colours' depth buffer are of no use without it. */
  release(): void {
    const { selection, overlay, post1, post2, mean, aside, depthLevels } = this
    const scenes = [this, aside].flatMap(({ ghosts, normalDepth, ids, color }) => [
      ghosts,
      normalDepth,
      ids,
      color,
    ])
    for (const target of [selection, overlay, post1, post2, mean, ...depthLevels, ...scenes])
      target?.dispose()
    this.selection =
      this.overlay =
      this.ghosts =
      this.normalDepth =
      this.ids =
      this.post1 =
      this.post2 =
      this.mean =
      this.color =
        undefined
    this.aside = { ghostAlpha: 0 }
    this.depthLevels = []
  }
}

/** A target that is tested against the depths of these colours. */
export function beside(color: RenderTarget, options: RenderTargetOptions = {}): RenderTarget {
  return new RenderTarget(color.width, color.height, { ...options, shareDepthFrom: color })
}

const colorsOf = (isHdr: boolean): RenderTargetOptions => ({
  texels: isHdr ? 'float' : 'rgba',
  isSmooth: true,
  hasDepth: true,
})
const NORMALS_AND_DEPTHS: RenderTargetOptions = { holds: 'normalDepth', texels: 'float' }
/** The same texels as the colours: WebGL 1 draws no others together. */
const IDS: RenderTargetOptions = { holds: 'id', texels: 'rgba' }
