/*
 * Keeps one VisibilityManager for each added model and passes visibility calls on to it. Most
 * methods find their manager through managerOf, which falls back to the main model; when it finds
 * none, commands do nothing and queries give a neutral answer. Only isolateAmongAll and showAll
 * walk over the managers of several models. A model must be added before calls reach it, and dtor
 * ends the listening that the constructor began.
 */
import type { EventOf } from '../foundation/EventDispatcher'
import { stderr } from '../foundation/stderr'
import { OBJECT_TREE_CREATED_EVENT } from '../shared/eventNames'
import type { TreeNode } from './InstanceTree'
import { mainModel } from './mainModel'
import type { RenderModel } from './RenderModel'
import type { SceneHost } from './SceneHost'
import { VisibilityManager } from './VisibilityManager'

/** The viewer's one front for visibility. Calls that name no model go to the main one. */
export class MultiModelVisibilityManager {
  private readonly managers = new Map<RenderModel, VisibilityManager>()
  /**
   * A field holding an arrow function, so that dtor can remove the very function that was
   * registered. Events of models that were not added are ignored.
   */
  private readonly onObjectTree = ({ model }: EventOf<typeof OBJECT_TREE_CREATED_EVENT>) =>
    this.managers.get(model)?.onObjectTree()

  constructor(private readonly engine: SceneHost) {
    engine.api.addEventListener(OBJECT_TREE_CREATED_EVENT, this.onObjectTree)
  }

  addModel(model: RenderModel): void {
    // Adding a model again keeps its manager, and with it what that one has isolated or hidden.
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

  /** Of all buildings these objects alone stay visible. */
  isolateAmongAll(picked: readonly { model: RenderModel; selection: number[] }[]): void {
    for (const [model, manager] of this.managers) {
      if (model.is2d()) continue
      // Several records of one model are joined: selections [3] and [7] isolate [3, 7].
      const nodes = picked.flatMap((record) => (record.model === model ? record.selection : []))
      // An empty list must not reach isolate, which showAll calls without nodes to show
      // everything; the model is hidden from its root instead.
      if (nodes.length > 0) manager.isolate(nodes)
      else manager.hide(model.getRootId())
    }
  }

  showAll(): void {
    for (const manager of this.managers.values()) manager.isolate()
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
    // Only a report: the call still goes on to the main model.
    if (!model && this.managers.size > 1) stderr('This selection call does not yet support multiple models.')
    const wanted = model ?? mainModel(this.managers.keys())
    return wanted && this.managers.get(wanted)
  }
}
