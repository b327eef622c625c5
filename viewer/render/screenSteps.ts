import type { Looks } from './LooksState'
import { BlendShader, CelShader, CopyShader, FXAAShader } from './shaders/postShaders'

/** What is to be brought to the screen, and how it is to look. */
export interface Finish extends Looks {
  /** Something belongs over the colours of the scene: occlusion, ghosts, overlays or a highlight. */
  isComposed: boolean
  /** The scene is the mean of so many pictures that its edges have no steps any more. What lies over it still has some. */
  isSmooth: boolean
  /** The caller brings a last step of its own, which takes the place of toon shading. */
  hasFinal: boolean
}

/** In their order: each reads what the one before it wrote, the first the scene's colours. The last writes to the screen. */
export const SCREEN_STEPS = {
  compose: { shader: BlendShader, isNeeded: ({ isComposed }: Finish) => isComposed },
  cel: { shader: CelShader, isNeeded: ({ toonShaded, hasFinal }: Finish) => toonShaded && !hasFinal },
  fxaa: {
    shader: FXAAShader,
    isNeeded: ({ antialias, isComposed, isSmooth }: Finish) => antialias && (isComposed || !isSmooth),
  },
  copy: { shader: CopyShader, isNeeded: () => false },
}

/** `final` is the caller's own. */
export type ScreenStep = keyof typeof SCREEN_STEPS | 'final'

const inOrder = Object.keys(SCREEN_STEPS) as (keyof typeof SCREEN_STEPS)[]

export function screenSteps(finish: Finish): readonly ScreenStep[] {
  const steps: ScreenStep[] = inOrder.filter((name) => SCREEN_STEPS[name].isNeeded(finish))
  if (finish.hasFinal) steps.push('final')
  // Toon shading has four pixels for each of the screen's.
  if (steps.length === 0 || steps[steps.length - 1] === 'cel') steps.push('copy')
  return steps
}
