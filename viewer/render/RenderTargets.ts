import { stderr } from '../foundation/stderr'
import type { GlimmetWebGLRenderer } from './GlimmetWebGLRenderer'
import type { RenderContextSettings } from './RenderContextSettings'
import { RenderTarget, type RenderTargetOptions } from './RenderTarget'
import { type PictureKind, sceneTargets, type TargetPlan } from './targetPlan'

/** What the scene is drawn into. They share the colours' depth buffer. */
export interface SceneLayers {
  color: RenderTarget
  normalDepth?: RenderTarget
  ids?: RenderTarget
}

/** The pictures from which a frame is put together. */
export class RenderTargets {
  /** The alpha tells how much of a pixel the background doesn't show through. */
  color: RenderTarget | undefined
  /** Over the model; each is made when there is something to draw. A selection stands apart: it gets an outline. */
  selection: RenderTarget | undefined
  overlay: RenderTarget | undefined
  /** What is hidden, as far as it still shows. */
  ghosts: RenderTarget | undefined
  /** Normals and depths, as the camera sees them. */
  normalDepth: RenderTarget | undefined
  /** Depths of half the size, a quarter and so on. */
  depthLevels: RenderTarget[] = []
  ids: RenderTarget | undefined
  post1: RenderTarget | undefined
  /** Holds the ambient occlusion between two pictures. */
  post2: RenderTarget | undefined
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
    if (plan.hasPost1) this.post1 ??= make({ isSmooth: true })
    if (plan.hasPost2) this.post2 ??= make({ isSmooth: true })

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

  /** What such a picture of the scene needs. There is none while the canvas has no size. */
  sceneOf(kind: PictureKind, settings: RenderContextSettings): SceneLayers | undefined {
    const { color, normalDepth, ids } = this
    const needs = sceneTargets(kind, settings)
    return (
      color && {
        color,
        normalDepth: needs.normalDepth ? normalDepth : undefined,
        ids: needs.ids ? ids : undefined,
      }
    )
  }

  /** The model hides what lies behind it. */
  overModel(name: 'selection' | 'overlay' | 'ghosts'): RenderTarget | undefined {
    const { color } = this
    if (color) this[name] ??= new RenderTarget(color.width, color.height, { shareDepthFrom: color })
    return this[name]
  }

  /** All of them: those that share the colours' depth buffer are of no use without it. */
  release(): void {
    const { color, normalDepth, ids, post1, post2, depthLevels } = this
    const overModel = [this.selection, this.overlay, this.ghosts]
    for (const target of [...overModel, normalDepth, ids, post1, post2, ...depthLevels, color]) {
      target?.dispose()
    }
    this.selection =
      this.overlay =
      this.ghosts =
      this.normalDepth =
      this.ids =
      this.post1 =
      this.post2 =
      this.color =
        undefined
    this.depthLevels = []
  }
}

const colorsOf = (isHdr: boolean): RenderTargetOptions => ({
  texels: isHdr ? 'float' : 'rgba',
  isSmooth: true,
  hasDepth: true,
})
const NORMALS_AND_DEPTHS: RenderTargetOptions = { holds: 'normalDepth', texels: 'float' }
/** The same texels as the colours: WebGL 1 draws no others together. */
const IDS: RenderTargetOptions = { holds: 'id', texels: 'rgba' }
