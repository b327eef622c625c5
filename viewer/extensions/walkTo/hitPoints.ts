import type { ExtensionEngine } from '../../engine/ExtensionEngine'
import type { Vector3 } from '../../foundation/three'
import type { FragmentMesh } from '../../scene/FragmentMesh'
import { PickRay } from '../../scene/PickRay'
import { type RayHit, VBIntersector } from '../../scene/VBIntersector'
import type { ViewportPoint } from '../../shared/screenSpaces'

export interface HitPoints {
  near: Vector3
  /** Where the object that was hit ends on the line of sight. */
  far: Vector3
  /** Metres in a unit of its model. */
  unitScale: number
}

/** Where the line of sight meets the object under a point of the view. The cap of a cut has no thickness. */
export function hitPoints(engine: ExtensionEngine, at: ViewportPoint): HitPoints | null {
  const hit = engine.hitTestViewport(at)
  if (!hit) return null
  const { intersectPoint: near, fragId, model } = hit
  const ray = new PickRay()
  engine.viewportToRay(at, ray.ray)
  const hits: RayHit[] = []
  for (const id of model && fragId !== undefined ? [fragId].flat() : []) {
    const mesh = model?.getFragmentList().getVizmesh(id)
    if (mesh) VBIntersector.meshRayCast(mesh as unknown as FragmentMesh, ray, hits)
  }
  let farthest = ray.ray.origin.distanceTo(near)
  let far = near
  for (const { distance, point } of hits) {
    if (distance <= farthest) continue
    farthest = distance
    far = point
  }
  return { near, far, unitScale: (model ?? engine.model)?.getUnitScale() ?? 1 }
}
