import { MESH_RENDERFLAG, MESH_VISIBLE } from '../../scene/flags'
import type { RenderBatch } from '../../scene/RenderBatch'
import type { ViewerMaterial } from '../ViewerMaterial'
import { chooseMaterial } from './chooseMaterial'
import type { FragmentRun } from './FragmentRun'
import { normalsOf } from './normalsOf'
import type { Surfaces } from './Surfaces'

/** Draws the fragments of a batch in its order, as many in a run as possible. */
export function drawBatch(batch: RenderBatch, run: FragmentRun, surfaces: Surfaces): void {
  const { frags } = batch
  const override = batch.overrideMaterial as ViewerMaterial | null
  let material: ViewerMaterial | null = null
  const finish = () => {
    if (material && run.length > 0) surfaces.draw(material, run)
  }
  run.begin(frags, 'none')
  batch.forEachNoMesh(
    (fragId) => {
      const geometry = frags.getGeometry(fragId)
      const next = chooseMaterial(frags.getMaterial(fragId) as ViewerMaterial | null, override)
      if (!geometry || !next || frags.isFragOff(fragId)) return
      const normals = normalsOf(geometry)
      // Decals on glass must be drawn before the glass behind which they can be seen.
      const isAlone = next.transparent && next.decals !== null
      if (next !== material || normals !== run.normals || isAlone) {
        finish()
        material = next
        run.begin(frags, normals)
      }
      run.add(fragId)
    },
    batch.forceVisible ? MESH_VISIBLE : MESH_RENDERFLAG,
  )
  finish()
}
