/*
 * Forwards its calls to one FragmentList under a fixed fragment id. The only state of its own is
 * scale, quaternion and position, which reach the list when updateAnimTransform is called.
 */
import { type Box3, type Matrix4, Quaternion, Vector3 } from '../foundation/three'
import type { FragmentList } from './FragmentList'
import type { SceneMaterial } from './SceneMaterial'

/** A handle on one fragment for animations: set the three members, then call `updateAnimTransform`. */
export class FragmentPointer {
  scale: Vector3 | null = null
  quaternion: Quaternion | null = null
  position: Vector3 | null = null

  constructor(
    readonly frags: FragmentList,
    readonly fragId: number,
  ) {}

  getWorldMatrix(destination: Matrix4): void {
    this.frags.getWorldMatrix(this.fragId, destination)
  }

  getWorldBounds(destination: Box3): void {
    this.frags.getWorldBounds(this.fragId, destination)
  }

  /** Reads the fragment's own place into the members. */
  getAnimTransform(): boolean {
    this.makeMembers()
    return this.frags.getAnimTransform(this.fragId, this.scale, this.quaternion, this.position)
  }

  updateAnimTransform(): void {
    this.makeMembers()
    this.frags.updateAnimTransform(this.fragId, this.scale, this.quaternion, this.position)
  }

  getMaterial(): SceneMaterial | null {
    return this.frags.getMaterial(this.fragId)
  }

  setMaterial(material: SceneMaterial): void {
    this.frags.setMaterial(this.fragId, material)
  }

  /**
   * Fills only the members that are still null, with values that change nothing: scale 1, no
   * rotation, no offset. A caller that sets just the position therefore moves the fragment without
   * scaling or turning it, and values set earlier survive.
   */
  private makeMembers(): void {
    this.scale ??= new Vector3(1, 1, 1)
    this.quaternion ??= new Quaternion()
    this.position ??= new Vector3()
  }
}
