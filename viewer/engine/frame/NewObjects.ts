import { type Object3D, Scene } from '../../foundation/three'

/** Finds what has been added to a scene since the last look. */
export class NewObjects {
  /** The found ones, each with all below it. They also stay where they are. */
  readonly scene = new Scene()
  private known = new WeakSet<Object3D>()

  constructor() {
    // Their places depend on who stands above them in their own scene.
    this.scene.matrixWorldAutoUpdate = false
  }

  /** From now on all are new. */
  forget(): void {
    this.known = new WeakSet()
  }

  /** Answers whether there are any. Invisible ones wait. */
  collect(from: Scene): boolean {
    this.scene.children.length = 0
    if (from.visible) this.visit(from)
    if (this.scene.children.length === 0) return false
    if (from.matrixWorldAutoUpdate) from.updateMatrixWorld()
    return true
  }

  private visit(parent: Object3D): void {
    for (const child of parent.children) {
      if (!child.visible) continue
      if (this.known.has(child)) {
        this.visit(child)
      } else {
        child.traverseVisible((object) => this.known.add(object))
        this.scene.children.push(child)
      }
    }
  }
}
