import type { FragmentList } from '../../scene/FragmentList'

/** A number from 0, for which a run of `partPlaces` has room. */
const LAYERS = 64

/**
 * By what share of its distance each layer lies further away than it is. Of faces that coincide the same one always shows
 * then, and even at 50 m all layers together are no thicker than paint.
 */
export const LAYER_DEPTH = 6e-7

/** By the material's number in its package: it stays the same, and those of the first lie far from each other. */
export function layerOf({ fragments }: FragmentList, fragId: number): number {
  return ((fragments.materials[fragId] ?? 0) * 39) % LAYERS
}
