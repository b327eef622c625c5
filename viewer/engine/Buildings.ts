import { type Box3, Vector3 } from '../foundation/three'
import type { UnifiedCamera } from '../navigation/UnifiedCamera'
import type { RenderModel } from '../scene/RenderModel'
import type { ViewportPoint } from '../shared/screenSpaces'
import type { AppearanceOperations } from './AppearanceOperations'
import type { ModelKind } from './ModelKind'
import type { HitRecord, Picking } from './Picking'
import type { Stage } from './Stage'
import type { CameraDescription } from './setViewFromCamera'

/** What buildings bring along, and how they are picked and marked. */
interface BuildingsHost
  extends Pick<Stage, 'api' | 'modelQueue' | 'renderer'>,
    Pick<AppearanceOperations, 'setLightPresetFromFile' | 'setLightPreset' | 'currentLightPreset'> {
  readonly picking: Picking
  highlightFragment(model: RenderModel, fragId: number, value: boolean, simpleHighlight?: boolean): void
}

/** Models in space, which are lit and turned, and picked by rays. */
export class Buildings implements ModelKind {
  constructor(private readonly engine: BuildingsHost) {}

  enter(): void {}

  lead(): void {
    this.engine.api.navigation.setIs2D(false)
  }

  giveWay(): void {}

  light(model: RenderModel): void {
    const { engine } = this
    if (!engine.setLightPresetFromFile(model)) engine.setLightPreset(engine.currentLightPreset(), true)
  }

  /** Sees the whole model from above its z axis. */
  firstView(model: RenderModel, { fov, up, aspect }: UnifiedCamera): CameraDescription {
    const box = model.getBoundingBox() as Box3
    const target = box.getCenter(new Vector3())
    const size = box.getSize(new Vector3())
    // An upright screen is narrower than it is high.
    const distance = (1.5 * Math.max(size.x, size.y, size.z)) / Math.min(aspect, 1)
    const position = target.clone().add(new Vector3(0, 0, distance))
    return { position, target, up: up.clone(), fov, isPerspective: true }
  }

  complete(): void {}

  leave(): void {}

  hitTest(point: ViewportPoint, ignoreTransparent?: boolean, pixels?: number): HitRecord | null {
    return this.engine.picking.castRay(point, ignoreTransparent, undefined, pixels)
  }

  worldPoint(point: ViewportPoint, ignoreTransparent?: boolean): HitRecord | null {
    return this.hitTest(point, ignoreTransparent)
  }

  /** Asks the picture which object is there, and casts at that one alone. */
  snappingHitTest(point: ViewportPoint, ignoreTransparent?: boolean): HitRecord | null {
    const { engine } = this
    const seen = engine.modelQueue().ids.objectOf(engine.renderer().idInPicture(point.x, point.y))
    const hit = seen && engine.picking.castRay(point, ignoreTransparent, [seen.dbId])
    // Another building may have the same number somewhere behind.
    const isSeen = seen && !seen.model.is2d() && (!hit?.model || hit.model === seen.model)
    return isSeen ? hit : engine.picking.castRay(point, ignoreTransparent)
  }

  highlight(model: RenderModel, dbId: number, value: boolean, simpleHighlight?: boolean): void {
    model.enumObjectFragments(dbId, false, (fragId) =>
      this.engine.highlightFragment(model, fragId, value, simpleHighlight),
    )
  }
}
