/** The last steps of a picture, from the colour target to the screen. */
export type PostStep = 'compose' | 'cel' | 'fxaa' | 'copy' | 'final'

/** `custom`: the caller's own last pass, which takes the place of toon shading. */
type Finish = 'plain' | 'toon' | 'custom'

const DIRECT: Record<'smooth' | 'rough', Record<Finish, readonly PostStep[]>> = {
  smooth: { plain: ['fxaa'], toon: ['cel', 'fxaa'], custom: ['fxaa', 'final'] },
  rough: { plain: ['copy'], toon: ['cel', 'copy'], custom: ['final'] },
}

/** With occlusion, overlays or a rollover highlight. */
const COMPOSED: typeof DIRECT = {
  smooth: {
    plain: ['compose', 'fxaa'],
    toon: ['compose', 'cel', 'fxaa'],
    custom: ['compose', 'fxaa', 'final'],
  },
  rough: { plain: ['compose'], toon: ['compose', 'cel', 'copy'], custom: ['compose', 'final'] },
}

/** Each step reads what the one before it wrote, the first the colour target; the last writes to the screen. */
export function postChain(isComposed: boolean, isSmooth: boolean, finish: Finish): readonly PostStep[] {
  return (isComposed ? COMPOSED : DIRECT)[isSmooth ? 'smooth' : 'rough'][finish]
}
