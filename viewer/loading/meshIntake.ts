import { Matrix4 } from '../foundation/three'
import type { MeshInfo } from '../scene/FragmentList'
import { meshToGeometry } from '../scene/meshToGeometry'
import type { RenderModel } from '../scene/RenderModel'
import type { MeshData } from '../shared/meshData'
import type { LoaderHost } from './LoaderHost'

/** Polygons after which the picture is renewed for the first time. */
export const FIRST_REPAINT = 10_000
/** How much more it takes each time after that. */
const REPAINT_GROWTH = 1.5

/** Puts a mesh into the model for every fragment that uses it. A placement turns and moves the whole model. */
export function takeMesh(
  mesh: MeshData,
  fragIds: Int32Array,
  model: RenderModel,
  host: LoaderHost,
  placement?: Matrix4,
): void {
  const data = model.getData()
  const { fragments } = data
  const frags = model.getFragmentList()
  const geometry = meshToGeometry(mesh)
  model.getGeometryList().addGeometry(geometry, fragIds.length, frags.getGeometryId(fragIds[0]))

  const triangles = mesh.indices.length / 3
  const infos = new Map<number, MeshInfo>()
  const infoOf = (materialId: number): MeshInfo => {
    const info = infos.get(materialId) ?? host.setupMesh(model, geometry, String(materialId))
    infos.set(materialId, info)
    return info
  }
  for (const fragId of fragIds) {
    const info = infoOf(fragments.materials[fragId])
    if (fragments.polygonCounts) fragments.polygonCounts[fragId] = triangles
    if (placement) {
      const matrix = new Matrix4()
      frags.getOriginalWorldMatrix(fragId, matrix)
      model.activateFragment(fragId, { ...info, matrix: matrix.premultiply(placement) }, true)
    } else {
      model.activateFragment(fragId, info)
    }
  }
  fragments.numLoaded += fragIds.length
}

/**
 * Whether the model has grown enough for a new picture: often at first and less and less later, at most one step a
 * mesh.
 */
export function isDueForRepaint(model: RenderModel): boolean {
  const data = model.getData()
  if (data.geomPolyCount <= data.nextRepaintPolys) return false
  data.numRepaints++
  data.nextRepaintPolys += FIRST_REPAINT * REPAINT_GROWTH ** data.numRepaints
  return true
}
