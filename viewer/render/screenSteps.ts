/** What is to be brought to the screen. */
interface Finish {
  /** Something belongs over the colours of the scene: occlusion, ghosts, overlays or a highlight. */
  isComposed: boolean
  /** Its edges are still to be smoothed. */
  isRough: boolean
  toonShaded: boolean
  /** The caller brings a last step of its own, which takes the place of toon shading. */
  hasFinal: boolean
}

const STEPS = [
  { name: 'compose', isNeeded: ({ isComposed }: Finish) => isComposed },
  { name: 'cel', isNeeded: ({ toonShaded, hasFinal }: Finish) => toonShaded && !hasFinal },
  { name: 'fxaa', isNeeded: ({ isRough }: Finish) => isRough },
  { name: 'final', isNeeded: ({ hasFinal }: Finish) => hasFinal },
] as const

export type ScreenStep = (typeof STEPS)[number]['name'] | 'copy'

/** Each step reads what the one before it wrote, the first the scene's colours, and the last writes to the screen. */
export function screenSteps(finish: Finish): readonly ScreenStep[] {
  const steps = STEPS.filter(({ isNeeded }) => isNeeded(finish)).map(({ name }) => name)
  // Toon shading has four pixels for each of the screen's.
  const canEnd = steps.length > 0 && steps[steps.length - 1] !== 'cel'
  return canEnd ? steps : [...steps, 'copy']
}
