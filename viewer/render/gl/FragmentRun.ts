import { Matrix4 } from '../../foundation/three'
import type { FragmentList } from '../../scene/FragmentList'
import type { Objects } from './Objects'
import type { Normals } from './programHeaders'
import type { Pass, Shape } from './Surfaces'

/**
 * Fragments of a model that follow each other and share a program. Nobody else knows how they are drawn: today with
 * one call for each.
 */
export class FragmentRun implements Shape {
  normals: Normals = 'none'
  length = 0
  /** Whose fragments they are. */
  frags: FragmentList | null = null
  private ids = new Int32Array(1024)
  private readonly world = new Matrix4()

  constructor(private readonly objects: Objects) {}

  begin(frags: FragmentList, normals: Normals): void {
    this.frags = frags
    this.normals = normals
    this.length = 0
  }

  add(fragId: number): void {
    if (this.length === this.ids.length) {
      const longer = new Int32Array(this.length * 2)
      longer.set(this.ids)
      this.ids = longer
    }
    this.ids[this.length++] = fragId
  }

  draw(pass: Pass): void {
    const { ids, length, world } = this
    const frags = this.frags as FragmentList
    for (let i = 0; i < length; i++) {
      const fragId = ids[i]
      const geometry = frags.getGeometry(fragId)
      if (!geometry) continue
      frags.getWorldMatrix(fragId, world)
      this.objects.draw(pass, geometry, world, frags.getDbIds(fragId) ?? 0)
    }
  }
}
