import { Matrix4 } from '../../foundation/three'
import type { FragmentList } from '../../scene/FragmentList'
import type { ViewerMaterial } from '../ViewerMaterial'
import { layerOf } from './layers'
import type { Objects } from './Objects'
import type { Normals } from './programHeaders'
import type { Pass, Shape } from './Surfaces'

const world = new Matrix4()

/** Fragments with one material that are drawn one by one, in their order, each from buffers of its own mesh. */
export class FragmentRun implements Shape {
  readonly hasParts = false
  readonly paints = []
  private readonly ids: number[] = []

  constructor(
    private readonly objects: Objects,
    private readonly frags: FragmentList,
    readonly material: ViewerMaterial,
    readonly normals: Normals,
  ) {}

  add(fragId: number): void {
    this.ids.push(fragId)
  }

  draw(pass: Pass): void {
    const { frags } = this
    for (const fragId of this.ids) {
      const geometry = frags.getGeometry(fragId)
      if (!geometry) continue
      frags.getWorldMatrix(fragId, world)
      // Lines lie over the surfaces that they belong to, and a drawing's meshes over each other in their order.
      const layer = geometry.isLines || geometry.is2d ? 0 : layerOf(frags, fragId)
      const id = geometry.is2d ? frags.idShift : frags.idInPicture(frags.getDbId(fragId))
      this.objects.draw(pass, geometry, world, id, layer)
    }
  }
}
