import type { Box3 } from '../foundation/three'
import { SelectionMode } from './flags'
import type { InstanceTree } from './InstanceTree'
import type { ModelSelection, RenderModel } from './RenderModel'
import type { SceneHost } from './SceneHost'

/** How a marked object is shown, and how many selected objects it lies in. */
interface Mark {
  count: number
  /** Marked in place, since it lies below a selected object. */
  isSimple: boolean
}

/** The selected objects of one model. What lies below a selected object is marked along with it. */
export class Selector implements ModelSelection {
  selectionMode: SelectionMode = SelectionMode.LEAF_OBJECT
  private readonly selected = new Set<number>()
  private readonly marks = new Map<number, Mark>()

  constructor(
    private readonly engine: SceneHost,
    private readonly model: RenderModel,
  ) {}

  getInstanceTree(): InstanceTree | undefined {
    return this.model.getData().instanceTree
  }

  getSelectionLength(): number {
    return this.selected.size
  }

  /** In rising order; object 0 is never listed. */
  getSelection(): number[] {
    return Array.from(this.selected)
      .filter((dbId) => dbId !== 0)
      .sort((a, b) => a - b)
  }

  clearSelection(): void {
    for (const dbId of this.selected) this.unmarkObject(dbId)
    this.selected.clear()
  }

  /** Answers whether any selected object was hidden. */
  deselectInvisible(): boolean {
    const tree = this.getInstanceTree()
    const hidden = this.getSelection().filter((dbId) => tree?.isNodeHidden(dbId))
    for (const dbId of hidden) this.deselect(dbId)
    return hidden.length > 0
  }

  toggleSelection(dbId: number): void {
    if (!dbId) console.error('Attempting to select node 0.')
    else if (this.selected.has(dbId)) this.deselect(dbId)
    else this.select(dbId)
  }

  setSelectionMode(mode: SelectionMode): void {
    this.clearSelection()
    this.selectionMode = mode
  }

  setSelection(dbIds: number[]): void {
    if (dbIds.length === this.selected.size && dbIds.every((dbId) => this.selected.has(dbId))) return
    this.clearSelection()
    for (const dbId of dbIds) this.select(dbId)
  }

  getSelectionBounds(): Box3 {
    return this.model.getObjectBounds(this.getSelection())
  }

  getSelectionVisibility(): { hasVisible: boolean; hasHidden: boolean } {
    const tree = this.getInstanceTree()
    const hidden = this.getSelection().map((dbId) => Boolean(tree?.isNodeHidden(dbId)))
    return { hasVisible: hidden.includes(false), hasHidden: hidden.includes(true) }
  }

  /** A part that was selected before its geometry had come shows as selected from now on. */
  onFragmentActivated(fragId: number): void {
    if (this.marks.size === 0) return
    const dbId = this.model.hasObjectIds() ? this.model.getFragmentList().getDbId(fragId) : fragId
    const mark = this.marks.get(dbId)
    if (mark) this.engine.highlightFragment(this.model, fragId, true, mark.isSimple)
  }

  /** The tree has come, and with it what lies below the selected objects. */
  onObjectTree(): void {
    for (const dbId of this.selected) this.markBelow(dbId)
  }

  dtor(): void {
    this.selected.clear()
    this.marks.clear()
  }

  private select(dbId: number): void {
    const tree = this.getInstanceTree()
    const target = tree ? tree.findNodeForSelection(dbId, this.selectionMode) : dbId
    if ((tree && !tree.isNodeSelectable(target)) || this.selected.has(target)) return
    this.selected.add(target)
    this.markObject(target, false)
  }

  private deselect(dbId: number): void {
    this.selected.delete(dbId)
    this.unmarkObject(dbId)
  }

  private markObject(dbId: number, isSimple: boolean): void {
    const mark = this.marks.get(dbId)
    if (mark) {
      mark.count++
    } else {
      this.marks.set(dbId, { count: 1, isSimple })
      this.highlight(dbId, true, isSimple)
    }
    this.markBelow(dbId)
  }

  private markBelow(dbId: number): void {
    this.getInstanceTree()?.enumNodeChildren(dbId, (child) => this.markObject(child, true))
  }

  private unmarkObject(dbId: number): void {
    const mark = this.marks.get(dbId)
    if (mark && --mark.count === 0) {
      this.marks.delete(dbId)
      this.highlight(dbId, false, mark.isSimple)
    }
    this.getInstanceTree()?.enumNodeChildren(dbId, (child) => this.unmarkObject(child))
  }

  private highlight(dbId: number, value: boolean, isSimple: boolean): void {
    this.engine.highlightObjectNode(this.model, dbId, value, isSimple)
  }
}
