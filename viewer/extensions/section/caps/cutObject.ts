import { Box3, type Matrix4, Plane } from '../../../foundation/three'
import type { ViewerMaterial } from '../../../render/ViewerMaterial'
import type { FragmentMesh } from '../../../scene/FragmentMesh'
import { ContourSet } from './ContourSet'
import type { CrossedObject } from './crossedObjects'
import type { Edge } from './Edge'
import { convertToPlaneCoords, intersectBoxPlane, intersectMeshPlane, raisePlane } from './intersector'

const raised = new Plane()
const box = new Box3()

/** Where the plane cuts an object, and what the last fragment there is painted with. Nothing when it misses them all. */
export function cutObject(
  { model, fragIds }: CrossedObject,
  plane: Plane,
  toPlane: Matrix4,
): { set: ContourSet; material: ViewerMaterial } | undefined {
  const frags = model.getFragmentList()
  const edges: Edge[] = []
  let material: ViewerMaterial | undefined
  for (const fragId of fragIds) {
    const mesh = frags.getVizmesh(fragId)
    if (!mesh || !canBeCut(mesh)) continue
    const known = edges.length
    frags.getWorldBounds(fragId, box)
    raisePlane(plane, box, raised)
    if (intersectBoxPlane(raised, box)) intersectMeshPlane(raised, mesh, edges)
    if (edges.length > known) material = mesh.material as unknown as ViewerMaterial
  }
  if (!material) return undefined
  const extent = new Box3()
  convertToPlaneCoords(toPlane, edges, extent)
  const set = new ContourSet(edges, extent)
  set.snapEdges()
  set.sanitizeEdges()
  set.stitchContours()
  return { set, material }
}

/** Lines have no inside, and a material may take no part in cuts. */
function canBeCut({ geometry, material }: FragmentMesh): boolean {
  const { isLines } = geometry
  return !isLines && Boolean((material as unknown as ViewerMaterial).cutplanes)
}
