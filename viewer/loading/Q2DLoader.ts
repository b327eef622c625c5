/*
 * Fits drawings into the built-in loader by answering its `prepare` with a new `DrawingLoad` for
 * the given order.
 */
import { BuiltInLoader } from './BuiltInLoader'
import { DrawingLoad } from './DrawingLoad'
import type { LoadOrder } from './LoadOptions'

/** Loads 2D drawings. */
export class Q2DLoader extends BuiltInLoader {
  protected override prepare(order: LoadOrder): DrawingLoad {
    return new DrawingLoad(this.viewer, order)
  }
}
