import { EFFECTS, effectNames } from './effects'
import type { RenderContextSettings } from './RenderContextSettings'
import type { SceneTarget } from './sceneDraws'

/**
 * What a picture is drawn for. This file tells which targets that takes. A headset's pictures are like any others, of
 * settings without effects.
 */
export type PictureKind =
  /** The next one is near: occlusion isn't worth its while. */
  | 'moving'
  /** The view rests. All that the settings ask for is there. */
  | 'resting'
  /** It still rests: the same once more, a part of a pixel aside. The mean of all these is shown. */
  | 'refining'

/** What a part of the scene is drawn into, as far as the settings have it. */
const SCENE_TARGETS: Record<PictureKind, readonly SceneTarget[]> = {
  moving: ['color', 'ids'],
  resting: ['color', 'normalDepth', 'ids'],
  refining: ['color', 'normalDepth'],
}

export function sceneTargets(
  kind: PictureKind,
  settings: RenderContextSettings,
): Record<SceneTarget, boolean> {
  const has = (target: SceneTarget) => SCENE_TARGETS[kind].includes(target)
  return {
    color: true,
    normalDepth: hasNormals(settings) && has('normalDepth'),
    ids: settings.idbuffer && has('ids'),
  }
}

/** Whether pictures at rest are refined. Toon shading has edges of its own, and those who smooth none want none smooth. */
export function canRefine({ antialias, toonShaded, customPresentPass }: RenderContextSettings): boolean {
  return antialias && !toonShaded && !customPresentPass
}

/** Whether pictures at rest have normals and depths. */
export function hasNormals(settings: RenderContextSettings): boolean {
  return effectNames.some((name) => settings[name] && EFFECTS[name].readsDepths)
}

export interface Size {
  width: number
  height: number
}

/**
 * The targets that are there from the beginning, and their sizes in device pixels. Those for overlays and ghosts are made
 * when there are some, those between steps with the first that needs them, and those for refining when the view first rests.
 */
export interface TargetPlan {
  /** Of the canvas. */
  device: Size
  /** Of all targets but the levels; twice the canvas's when each pixel is drawn as four. */
  size: Size
  /** Half the size, a quarter and so on, for the depths of ambient occlusion. */
  depthLevels: Size[]
  hasNormalDepth: boolean
  hasIds: boolean
}

const DEPTH_LEVELS = 5

/** For a canvas of a size in CSS pixels. */
export function planTargets(
  settings: RenderContextSettings,
  width: number,
  height: number,
  pixelRatio: number,
): TargetPlan {
  const { toonShaded, useSSAA } = settings
  const device = { width: Math.trunc(width * pixelRatio), height: Math.trunc(height * pixelRatio) }
  const scale = useSSAA || (toonShaded && pixelRatio <= 1) ? 2 : 1
  const size = divided(device, 1 / scale)
  const { normalDepth: hasNormalDepth, ids: hasIds } = sceneTargets('resting', settings)
  return {
    device,
    size,
    depthLevels: Array.from({ length: DEPTH_LEVELS }, (_, i) => divided(size, 2 ** (i + 1))),
    hasNormalDepth,
    hasIds,
  }
}

/** A target has at least one pixel. */
function divided({ width, height }: Size, divisor: number): Size {
  return {
    width: Math.max(1, Math.trunc(width / divisor)),
    height: Math.max(1, Math.trunc(height / divisor)),
  }
}
