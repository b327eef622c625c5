import type { RenderContextSettings } from './RenderContextSettings'

export interface Size {
  width: number
  height: number
}

/** Which render targets a picture needs, and their sizes in device pixels. */
export interface TargetPlan {
  /** Of the canvas. */
  device: Size
  /** Of all targets but the levels; twice the canvas's when each pixel is drawn as four. */
  size: Size
  /** Half the size, a quarter and so on, for the depths of ambient occlusion. */
  depthLevels: Size[]
  hasNormalDepth: boolean
  hasIds: boolean
  hasPost1: boolean
  hasPost2: boolean
}

const DEPTH_LEVELS = 5

/** For a canvas of a size in CSS pixels. */
export function planTargets(
  settings: RenderContextSettings,
  width: number,
  height: number,
  pixelRatio: number,
): TargetPlan {
  const { antialias, sao, toonShaded, customPresentPass, useSSAA, idbuffer } = settings
  const device = { width: Math.trunc(width * pixelRatio), height: Math.trunc(height * pixelRatio) }
  const scale = useSSAA || (toonShaded && pixelRatio <= 1) ? 2 : 1
  const size = divided(device, 1 / scale)
  const hasNormalDepth = sao || toonShaded
  return {
    device,
    size,
    depthLevels: Array.from({ length: DEPTH_LEVELS }, (_, i) => divided(size, 2 ** (i + 1))),
    hasNormalDepth,
    hasIds: idbuffer,
    hasPost1: antialias || hasNormalDepth || customPresentPass,
    hasPost2: hasNormalDepth || (antialias && customPresentPass),
  }
}

/** A target has at least one pixel. */
function divided({ width, height }: Size, divisor: number): Size {
  return {
    width: Math.max(1, Math.trunc(width / divisor)),
    height: Math.max(1, Math.trunc(height / divisor)),
  }
}
