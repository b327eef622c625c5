/** Why pictures are drawn, as the console tells it. Whoever changes one of these counts it up. */
export const CAUSES = {
  canvas: 'the canvas has another size, or the GPU has forgotten everything',
  view: 'the camera has moved',
  parts: 'other parts are shown, or they stand elsewhere',
  visibility: 'parts were shown or hidden',
  looks: 'a material, the light or a setting has changed',
  arrivals: 'parts have arrived',
  ground: 'the ground shows something else',
  overlays: 'what lies over the model has changed',
  highlight: 'the pointer has come to another object',
  rest: 'the view has come to rest',
  held: 'the view rests, but a finger may still hold it',
  details: 'the picture lacked a detail',
  programs: 'programs have been linked ahead',
} as const

type Cause = keyof typeof CAUSES

/** What the steps of a picture make for each other. */
type Product = 'shadow' | 'background' | 'scene' | 'overModel' | 'mean'

export type Thing = Cause | Product

/**
 * Counts how often each thing that a picture is made from has changed. Each step of the picture remembers the counts that
 * it has drawn, so that nobody has to keep what is old.
 */
export class Changes {
  private readonly counts = new Map<Thing, number>()

  count(thing: Thing): void {
    this.counts.set(thing, this.of(thing) + 1)
  }

  of(thing: Thing): number {
    return this.counts.get(thing) ?? 0
  }
}
