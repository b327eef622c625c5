/** Why pictures are drawn. Whoever changes one of these counts it up. */
type Cause =
  /** The canvas has another size, or the GPU has forgotten everything. */
  | 'canvas'
  /** The camera has moved. */
  | 'view'
  /** Other parts are shown, or they stand elsewhere. */
  | 'parts'
  /** Parts were shown or hidden. */
  | 'visibility'
  /** A material, the light or a setting has changed. */
  | 'looks'
  /** Parts have arrived. */
  | 'arrivals'
  /** The ground shows something else. */
  | 'ground'
  /** What lies over the model has changed. */
  | 'overlays'
  /** The pointer has come to another object. */
  | 'highlight'
  /** The view has come to rest. */
  | 'rest'
  /** The view rests, but a finger may still hold it. */
  | 'held'
  /** The picture lacked a detail. */
  | 'details'
  /** Programs have been linked ahead. */
  | 'programs'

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
