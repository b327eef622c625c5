interface Effect {
  /** Before anybody asks for something else. */
  first: boolean
  /** Pictures at rest have normals and depths for it. */
  readsDepths: boolean
  /** Drawings have it, too. */
  for2D: boolean
}

/** What the renderer can do to a picture beyond its colours. */
export const EFFECTS = {
  /** Ambient occlusion; never together with `toonShaded`. */
  sao: { first: false, readsDepths: true, for2D: false },
  toonShaded: { first: false, readsDepths: true, for2D: true },
  /** Smooth edges as the last step. */
  antialias: { first: true, readsDepths: false, for2D: false },
} satisfies Record<string, Effect>

type EffectName = keyof typeof EFFECTS
export type Effects = Record<EffectName, boolean>

export const effectNames = Object.keys(EFFECTS) as EffectName[]

export function effectsWhere(isOn: (name: EffectName) => boolean): Effects {
  return Object.fromEntries(effectNames.map((name) => [name, isOn(name)])) as Effects
}

export const firstEffects = effectsWhere((name) => EFFECTS[name].first)
