import type { Viewer3DImpl } from '../engine/Viewer3DImpl'

/**
 * How the picture looks, by the names of the settings. The user chooses that for all buildings. A saved view, a study or
 * a machining plan shows something else for a while (`ViewerState`, `BorrowedLooks`), and the choice stays stored.
 */
export interface PictureLooks {
  /** Number of a row in `LightPresets`, for buildings. */
  lightPreset: number
  progressiveRendering: boolean
  ghosting: boolean
  lineRendering: boolean
  envMapBackground: boolean
  /** Corners are dark. */
  ambientShadows: boolean
  /** Edges are smooth. */
  antialiasing: boolean
}

type LookName = keyof PictureLooks

interface Look<Value> {
  read(engine: Viewer3DImpl): Value
  /** `wanted` are all that change together. */
  show(engine: Viewer3DImpl, value: Value, wanted: Partial<PictureLooks>): void
}

/** They are shown in this order: a light brings an occlusion and a background of its own. */
const LOOKS: { [Name in LookName]: Look<PictureLooks[Name]> } = {
  lightPreset: {
    read: (engine) => engine.lightOfBuildings,
    show: (engine, index) => engine.resumeLightPreset(index),
  },
  progressiveRendering: {
    read: (engine) => engine.progressiveRender,
    show: (engine, on) => engine.toggleProgressive(on),
  },
  ghosting: {
    read: (engine) => engine.showGhosting,
    show: (engine, on) => engine.toggleGhosting(on),
  },
  lineRendering: {
    read: (engine) => !engine.linesHidden,
    show: (engine, on) => engine.hideLines(!on),
  },
  envMapBackground: {
    read: (engine) => engine.isEnvMapBackground(),
    show: (engine, on) => engine.toggleEnvMapBackground(on),
  },
  // Each call makes the targets of the picture anew. So this one takes the next look along, which then is right already.
  ambientShadows: {
    read: (engine) => engine.glrenderer().looks.sao,
    show: (engine, on, { antialiasing = LOOKS.antialiasing.read(engine) }) =>
      engine.togglePostProcess(on, antialiasing),
  },
  antialiasing: {
    read: (engine) => engine.glrenderer().looks.antialias,
    show: (engine, on) => engine.togglePostProcess(LOOKS.ambientShadows.read(engine), on),
  },
}

const looks = Object.entries(LOOKS) as [LookName, Look<unknown>][]

interface Shown {
  impl: Viewer3DImpl
}

/** How the picture is asked to look now, also while a headset shows it plainly. */
export function looksOf({ impl }: Shown): PictureLooks {
  return Object.fromEntries(looks.map(([name, { read }]) => [name, read(impl)])) as never
}

/** Changes what isn't so already. What is `undefined` stays. A viewer's `prefs` are the looks that the user has chosen. */
export function showLooks({ impl }: Shown, wanted: Partial<PictureLooks>): void {
  for (const [name, { read, show }] of looks) {
    const value = wanted[name]
    if (value !== undefined && value !== read(impl)) show(impl, value, wanted)
  }
}
