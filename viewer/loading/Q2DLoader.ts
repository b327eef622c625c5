import { DrawingLoad } from './DrawingLoad'
import type { LoadOrder } from './LoadOptions'
import { ModelLoader } from './ModelLoader'

/** Loads 2D drawings. */
export class Q2DLoader extends ModelLoader {
  protected override prepare(order: LoadOrder): DrawingLoad {
    return new DrawingLoad(this.viewer, order)
  }
}
