/** Targets into which the scene itself is drawn. */
export type SceneTarget = 'color' | 'normalDepth' | 'ids'

/** One draw of a part of the scene, into one target or several at once. */
interface SceneDraw {
  targets: readonly SceneTarget[]
  /** Draws everything with that material instead of its own. */
  override?: 'normals' | 'ids'
}

export interface SceneDrawing {
  /** What can be drawn at once with the colours. */
  together: { normalDepth: boolean; ids: boolean }
  /** What the picture has beside the colours. */
  has: { normalDepth: boolean; ids: boolean; idMaterial: boolean }
}

/**
 * The draws that take a part of the scene into the targets that ask for it. Where everything is drawn at once,
 * normals and depths come along unasked.
 */
export function sceneDraws(
  { together, has }: SceneDrawing,
  asked: Record<SceneTarget, boolean>,
): readonly SceneDraw[] {
  const ids = has.ids && asked.ids
  // Phones have no ids, which then stand in nobody's way.
  if (together.normalDepth && (together.ids || !has.ids)) {
    if (has.normalDepth) return ids ? ALL : COLOR_NORMAL_DEPTH
    return ids ? COLOR_IDS : COLOR
  }
  // Colours come first: other passes would hide what lies behind glass.
  const draws: SceneDraw[] = []
  if (together.ids) {
    draws.push(...(ids ? COLOR_IDS : COLOR))
  } else {
    if (asked.color) draws.push(...COLOR)
    if (ids && has.idMaterial) draws.push({ targets: ['ids'], override: 'ids' })
  }
  if (has.normalDepth && asked.normalDepth) draws.push({ targets: ['normalDepth'], override: 'normals' })
  return draws
}

const COLOR: readonly SceneDraw[] = [{ targets: ['color'] }]
const COLOR_IDS: readonly SceneDraw[] = [{ targets: ['color', 'ids'] }]
const COLOR_NORMAL_DEPTH: readonly SceneDraw[] = [{ targets: ['color', 'normalDepth'] }]
const ALL: readonly SceneDraw[] = [{ targets: ['color', 'normalDepth', 'ids'] }]
