import { EXPLODE_CHANGE_EVENT, OBJECT_TREE_CREATED_EVENT } from '../shared/eventNames'
import type { Stage } from './Stage'

/** How far the parts of all models have moved away from each other, from 0, as built, to 1. */
export class Exploding {
  scale = 0

  constructor(private readonly engine: Pick<Stage, 'api' | 'modelQueue' | 'sceneUpdated'>) {
    engine.api.addEventListener(OBJECT_TREE_CREATED_EVENT, this.onObjectTree)
  }

  dtor(): void {
    this.engine.api.removeEventListener(OBJECT_TREE_CREATED_EVENT, this.onObjectTree)
  }

  explode(scale: number): void {
    if (scale === this.scale) return
    this.scale = scale
    this.move()
    this.engine.api.fireEvent({ type: EXPLODE_CHANGE_EVENT })
  }

  private move(): void {
    this.engine.modelQueue().explode(this.scale)
    this.engine.sceneUpdated(true)
  }

  /** Until now every part moved by itself; from now on they move as the objects that they belong to. */
  private readonly onObjectTree = () => {
    if (this.scale !== 0) this.move()
  }
}
