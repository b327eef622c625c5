import type { EventOf } from '../foundation/EventDispatcher'
import { stderr } from '../foundation/stderr'
import { OBJECT_TREE_CREATED_EVENT } from '../shared/eventNames'
import type { TreeNode } from './InstanceTree'
import type { RenderModel } from './RenderModel'
import type { SceneHost } from './SceneHost'
import { VisibilityManager } from './VisibilityManager'

/** The viewer's one front for visibility. Calls that name no model go to the first one. */
export class MultiModelVisibilityManager {
  private readonly managers = new Map<RenderModel, VisibilityManager>()
  private readonly onObjectTree = ({ model }: EventOf<typeof OBJECT_TREE_CREATED_EVENT>) =>
    this.managers.get(model)?.onObjectTree()

  constructor(private readonly engine: SceneHost) {
    engine.api.addEventListener(OBJECT_TREE_CREATED_EVENT, this.onObjectTree)
  }

  addModel(model: RenderModel): void {
    if (!this.managers.has(model)) this.managers.set(model, new VisibilityManager(this.engine, model))
  }

  removeModel(model: RenderModel): void {
    this.managers.delete(model)
  }

  getIsolatedNodes(model?: RenderModel): TreeNode[] {
    return this.managerOf(model)?.getIsolatedNodes() ?? []
  }

  getHiddenNodes(model?: RenderModel): TreeNode[] {
    return this.managerOf(model)?.getHiddenNodes() ?? []
  }

  isShownAs(isolated: readonly number[], hidden: readonly number[], model?: RenderModel): boolean {
    return this.managerOf(model)?.isShownAs(isolated, hidden) ?? true
  }

  isolate(node?: TreeNode | TreeNode[] | null, model?: RenderModel): void {
    this.managerOf(model)?.isolate(node)
  }

  hide(node: TreeNode | TreeNode[], model?: RenderModel): void {
    this.managerOf(model)?.hide(node)
  }

  show(node: TreeNode | TreeNode[], model?: RenderModel): void {
    this.managerOf(model)?.show(node)
  }

  toggleVisibility(node: TreeNode, model?: RenderModel): void {
    this.managerOf(model)?.toggleVisibility(node)
  }

  setVisibilityOnNode(node: TreeNode, visible: boolean, model?: RenderModel): void {
    this.managerOf(model)?.setVisibilityOnNode(node, visible)
  }

  setNodeOff(node: TreeNode, off: boolean, model?: RenderModel): void {
    this.managerOf(model)?.setNodeOff(node, off)
  }

  dtor(): void {
    this.engine.api.removeEventListener(OBJECT_TREE_CREATED_EVENT, this.onObjectTree)
    this.managers.clear()
  }

  private managerOf(model?: RenderModel): VisibilityManager | undefined {
    if (model) return this.managers.get(model)
    if (this.managers.size > 1) stderr('This selection call does not yet support multiple models.')
    return this.managers.values().next().value
  }
}
