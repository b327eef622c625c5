/*
 * Shows the objects of the model as a tree whose rows can act on the viewer. The button's command
 * fetches the instance tree and builds a `Tree`, which learns about its nodes from `ObjectRows`.
 * Clicks on rows change the selection of the tree; the code here carries it over to the viewer
 * through the items of the context menu.
 */
import type { Viewer3D } from '../../../viewer'
import { ContextMenu } from '../../../viewer/ui/widgets/ContextMenu'
import { Tree } from '../../../viewer/ui/widgets/Tree'
import { TreeDelegate } from '../../../viewer/ui/widgets/TreeDelegate'
import { bindCommands, type CommandPage } from './commandPage'
import { describeProperties } from './componentCommands'

/**
 * Follows the return type of `getData`, minus the cases of no model and no tree, which the command
 * rules out first.
 */
type Objects = NonNullable<ReturnType<NonNullable<Viewer3D['model']>['getData']>['instanceTree']>

/** Fills the element "myTree", which stands in the viewer's container, with the objects of the model. */
export function bindTreeCommands(page: CommandPage): void {
  bindCommands(page, {
    bn_getObjTree(viewer) {
      const place = document.getElementById('myTree')
      const objects = viewer.model?.getData().instanceTree
      if (!place || !objects) return
      // Without this, a second click would put another tree below the first.
      place.replaceChildren()
      buildModelTree(viewer, objects, place)
    },
  })
}

/** Nodes are object ids. The root has no row. */
export function buildModelTree(viewer: Viewer3D, objects: Objects, place: HTMLElement): Tree<number> {
  const rootId = objects.getRootId()
  const tree = new Tree(new ObjectRows(viewer, objects), rootId, place, {
    excludeRoot: true,
    startCollapsed: true,
  })
  // Everything starts collapsed, and a root without a row offers nothing to click, so it is opened
  // here to bring its children into view.
  tree.setCollapsed(rootId, false)
  return tree
}

class ObjectRows extends TreeDelegate<number> {
  private readonly menu: ContextMenu

  constructor(
    private readonly viewer: Viewer3D,
    private readonly objects: Objects,
  ) {
    super()
    this.menu = new ContextMenu(viewer)
  }

  override getTreeNodeId(dbId: number) {
    return dbId
  }

  override getTreeNodeLabel(dbId: number) {
    return this.objects.getNodeName(dbId) ?? ''
  }

  override isTreeNodeGroup(dbId: number) {
    return this.objects.getChildCount(dbId) > 0
  }

  /**
   * `||` rather than `??`, so that a parent id of 0 also counts as no parent.
   */
  override getTreeNodeParent = (dbId: number) => this.objects.getNodeParentId(dbId) || undefined

  override forEachChild(dbId: number, callback: (child: number) => void) {
    this.objects.enumNodeChildren(dbId, callback)
  }

  /** With Control, one more. */
  override onTreeNodeClick(tree: Tree<number>, dbId: number, event: MouseEvent) {
    if (event.ctrlKey || event.metaKey) tree.addToSelection([dbId])
    else tree.setSelection([dbId])
    console.log({ dbId, name: this.getTreeNodeLabel(dbId) })
  }

  override onTreeNodeRightClick(tree: Tree<number>, dbId: number, event: MouseEvent) {
    const { viewer } = this
    // A right click outside the selection moves it to that row; one inside keeps it, so the menu
    // can act on several objects.
    if (!tree.isSelected(dbId)) tree.setSelection([dbId])
    // Read after the selection is settled and before the menu opens. The items share this list,
    // whatever is selected later.
    const dbIds = tree.mySelectedNodes.map(Number)
    this.menu.show(event, [
      { title: 'Select', target: () => viewer.select(dbIds) },
      { title: 'Isolate', target: () => viewer.isolate(dbIds) },
      { title: 'Hide', target: () => viewer.hide(dbIds) },
      { title: 'Show', target: () => viewer.show(dbIds) },
      { title: 'Fit To View', target: () => viewer.fitToView(dbIds) },
      { title: 'Properties', target: () => showProperties(viewer, dbIds) },
    ])
  }
}

/**
 * Takes the whole list from the menu, since the refusal depends on how many are selected.
 */
function showProperties(viewer: Viewer3D, [dbId = 0, ...others]: number[]): void {
  if (others.length > 0) {
    alert('Can only get properties when a single item is selected')
    return
  }
  viewer.getProperties(
    dbId,
    (found) => alert(describeProperties(found?.properties ?? []) || 'There are no properties for this node.'),
    () => alert('ERROR: Could not get properties for the selected object.'),
  )
}
