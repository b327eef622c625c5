import { Matrix4 } from '../../foundation/three'
import type { FragmentList } from '../../scene/FragmentList'
import type { JovBufferGeometry } from '../../scene/JovBufferGeometry'
import { type Objects, writeId } from './Objects'
import { place } from './place'
import { MOST_COPIES, type Normals } from './programHeaders'
import type { Pass, Shape } from './Surfaces'
import type { View } from './View'

/**
 * Fragments of a model that follow each other and share a material. Nobody else knows how they are drawn: neighbours
 * with the same geometry take one call where the device can do that, and else each takes its own.
 */
export class FragmentRun implements Shape {
  /** Whose fragments they are. */
  frags: FragmentList | null = null
  normals: Normals = 'none'
  private length = 0
  private ids = new Int32Array(1024)
  private readonly world = new Matrix4()
  /** Of one call, as the shader reads them, and of the one fragment that comes too late for it. */
  private readonly copies = new Float32Array(16 * (MOST_COPIES + 1))

  constructor(
    private readonly objects: Objects,
    private readonly view: View,
    readonly hasCopies: boolean,
  ) {}

  begin(normals: Normals): void {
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
    const frags = this.frags as FragmentList
    if (this.hasCopies) this.drawTogether(pass, frags)
    else this.drawOneByOne(pass, frags)
  }

  private drawOneByOne(pass: Pass, frags: FragmentList): void {
    const { ids, length, world } = this
    for (let i = 0; i < length; i++) {
      const geometry = frags.getGeometry(ids[i])
      if (!geometry) continue
      frags.getWorldMatrix(ids[i], world)
      this.objects.draw(pass, geometry, world, frags.getDbId(ids[i]))
    }
  }

  private drawTogether(pass: Pass, frags: FragmentList): void {
    const { ids, length, world, copies, objects } = this
    const toCamera = this.view.toCamera.elements
    // Of glass, each part shows its back and its front before the next one comes.
    const most = pass.sides.length > 1 ? 1 : MOST_COPIES
    let shared: JovBufferGeometry | null = null
    let areTurned = false
    let count = 0
    for (let i = 0; i < length; i++) {
      const geometry = frags.getGeometry(ids[i])
      if (!geometry) continue
      const at = 16 * count
      frags.getWorldMatrix(ids[i], world)
      const isTurned = place(toCamera, world.elements, copies, at)
      writeId(frags.getDbId(ids[i]), copies, at + 3, 4)
      if (shared && (geometry !== shared || isTurned !== areTurned || count === most)) {
        objects.drawCopies(pass, shared, copies, count, areTurned)
        // The new one is the first of the next call.
        copies.copyWithin(0, at, at + 16)
        count = 0
      }
      shared = geometry
      areTurned = isTurned
      count++
    }
    if (shared) objects.drawCopies(pass, shared, copies, count, areTurned)
  }
}
