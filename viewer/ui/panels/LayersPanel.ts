/*
 * Shows a drawing's layers as a tree with a mark on each row, one mark for all layers and a search
 * field. The content is built once, as soon as the engine has a model. Marks and searches never
 * change the rows themselves: they ask the viewer to show or hide layers, and its event leads to
 * `update`, which works out all states anew. The tree talks to the panel through `LayerRows`, so
 * derived panels change rows and clicks by overriding methods of the panel.
 */
import type { Viewer3D } from '../../core/Viewer3D'
import { element, nameButton } from '../../foundation/dom'
import { translate, whenLanguageChanges } from '../../foundation/i18n'
import { isMac } from '../../shared/device'
import type { LayerTreeNode } from '../../shared/drawing'
import { GEOMETRY_LOADED_EVENT, LAYER_VISIBILITY_CHANGED_EVENT } from '../../shared/eventNames'
import type { GestureEvent } from '../../tools/gestures'
import { DockingPanel } from '../widgets/DockingPanel'
import { type SearchField, searchField } from '../widgets/searchField'
import { Tree } from '../widgets/Tree'
import { TreeDelegate } from '../widgets/TreeDelegate'
import { findLayers, LAYER_CLASSES, type LayerState, layerStates } from './layerStates'
import './layersPanel.css'

/** Pixels of title and margins around search field and tree. */
const HEIGHT_AROUND = 80
const TITLE = 'Layer Manager'
/** A drawing's only view has this name, which tells nobody anything. */
const UNNAMED = 'KPJ'

/** The layers of a drawing: which of them show, and a search among them. What clicks do is left to derived panels. */
export class LayersPanel extends DockingPanel {
  /**
   * Set by the base constructor from the fields handed to `super`. `declare` emits no field here;
   * a real one could reset the value to undefined after `super` returns.
   */
  declare viewer: Viewer3D
  tree: Tree<LayerTreeNode> | null = null
  /**
   * Null until `build` has found a drawing, and again after `uninitialize`.
   */
  layersRoot: LayerTreeNode | null = null
  /** By the text of the node's id, and the one for all layers by `filterImageId`. */
  readonly visibilityImages = new Map<string, HTMLElement>()
  readonly filterImageId: string
  readonly filterContainer = element('div', 'filterBox')
  declare filterField: HTMLInputElement
  readonly isMac = isMac()
  private readonly search: SearchField
  private readonly stopTranslating: () => void

  /**
   * `early` holds further fields that the base constructor gets along with the viewer; a `viewer`
   * in it would be overridden.
   */
  constructor(viewer: Viewer3D, parentContainer: HTMLElement, id: string, early?: object) {
    const { viewableName } = viewer.config ?? {}
    const hasName = Boolean(viewableName) && viewableName !== UNNAMED
    // A view named `Plan` gives the translated title followed by `: Plan`, which must not be
    // translated again. Without a usable name the bare key is returned and the base class
    // translates it, hence `localizeTitle`.
    const title = () => (hasName ? `${translate(TITLE)}: ${viewableName}` : TITLE)
    const options = { localizeTitle: !hasName }
    super(parentContainer, id, title(), options, { ...early, viewer })
    this.stopTranslating = whenLanguageChanges(() => this.setTitle(title(), options))
    this.container.classList.add('layersPanel')
    this.filterImageId = `${id}-layerFilterImageId`
    this.filterContainer.id = `${id}-search-container`
    this.search = searchField('filterInput', 'Enter filter term', (text) => this.showMatching(text))
    this.filterField = this.search.input
    this.container.append(this.filterContainer)
    this.createScrollContainer({ heightAdjustment: 80, marginTop: 5 })
    // Elements that are not displayed measure 0, so the size has to be taken again when the panel
    // appears.
    this.addVisibilityListener(() => this.resizeToContent())
    if (viewer.engine.model) this.build()
    else this.addEventListener(viewer, GEOMETRY_LOADED_EVENT, () => this.build())
  }

  override uninitialize(): void {
    this.stopTranslating()
    // Drops a search that is still waiting, which would otherwise reach for the viewer after it is
    // gone.
    this.search.clear()
    super.uninitialize()
    this.tree = this.layersRoot = null
    this.visibilityImages.clear()
    // A timer from a click in the search field may still run after this; it looks for `viewer` and
    // does nothing without it.
    Reflect.deleteProperty(this, 'viewer')
  }

  /** Once: a drawing is there from its first picture on. */
  build(): void {
    // The filled search box is the sign that this has run. A later load would otherwise add a
    // second tree and more listeners.
    if (this.filterContainer.hasChildNodes()) return
    const { viewer, filterField } = this
    const allLayers = this.makeImage('filterImage', 'Show/hide all layers', this.filterImageId, null)
    allLayers.id = this.filterImageId
    this.filterContainer.append(element('div', 'filterSearch', {}, allLayers, filterField))
    this.addEventListener(filterField, 'click', () => {
      const showAllIfEmpty = () => {
        if (this.viewer && !filterField.value) this.viewer.setLayerVisible(null, true)
      }
      // The field's own button empties it only after the click.
      if (filterField.value) setTimeout(showAllIfEmpty, 1)
      else showAllIfEmpty()
    })

    this.layersRoot = viewer.engine.drawing?.getLayersRoot() ?? null
    if (!this.layersRoot) return
    // Creating the rows also enters their marks in `visibilityImages`, so the tree must stand
    // before the first `update`.
    this.tree = new Tree(new LayerRows(this), this.layersRoot, this.scrollContainer, { excludeRoot: true })
    this.resizeToContent()
    // The event tells of later changes only, so the present state is shown once by hand.
    this.update()
    this.addEventListener(viewer, LAYER_VISIBILITY_CHANGED_EVENT, () => this.update())
  }

  /** Shows which layers are visible now. */
  update(): void {
    const { tree, layersRoot, viewer } = this
    if (!tree || !layersRoot) return
    // Has an entry for groups too, worked out from the layers in them. With one of two layers
    // visible, the group is mixed.
    const states = layerStates(layersRoot, (layer) => viewer.isLayerVisible(layer))
    for (const [node, state] of states) {
      this.showState(String(node.id), state)
      if (state === 0) tree.addClass(node, 'dim')
      else tree.removeClass(node, 'dim')
    }
    // The state of the root stands for all layers, so the mark beside the search field shows it.
    this.showState(this.filterImageId, states.get(layersRoot) ?? 0)
  }

  /** Without a node it is about all layers. What is hidden or mixed is shown, what is visible is hidden. */
  setLayerVisible(node?: LayerTreeNode | null, isolate?: boolean): void {
    const image = this.visibilityImages.get(node ? String(node.id) : this.filterImageId)
    // A search still waiting would undo this choice a moment later.
    this.search.clear()
    this.viewer.setLayerVisible(node ?? null, !image?.classList.contains(LAYER_CLASSES[1]), isolate)
  }

  /**
   * A search box of 30 pixels and a tree of 200 give 30 + 80 + 200 = 310. Before there is a tree
   * it counts as 0.
   */
  override getContentSize(): { height: number; width: number } {
    const { clientHeight, clientWidth } = this.filterContainer
    const tree = this.tree?.getRootContainer()
    return {
      height: clientHeight + HEIGHT_AROUND + (tree?.clientHeight ?? 0),
      width: Math.max(clientWidth, tree?.clientWidth ?? 0),
    }
  }

  // --- Rows ---------------------------------------------------------------------------------------------------

  getNodeLabel({ name, isLayer, childCount }: LayerTreeNode): string {
    return isLayer || !childCount ? name : `${name} (${childCount})`
  }

  /** More classes for the node's row. */
  getNodeClass(_node: LayerTreeNode): string {
    return ''
  }

  isGroupNode(node: LayerTreeNode): boolean {
    return !node.isLayer
  }

  shouldInclude(_node: LayerTreeNode): boolean {
    return true
  }

  /**
   * The mark goes before what the header already holds, the label after it. The id becomes text
   * because a Map tells 1 from `1`, and the lookups use text.
   */
  createNode(node: LayerTreeNode, header: HTMLElement): void {
    header.prepend(this.makeImage('layerImage', 'Show/hide this layer', String(node.id), node))
    header.append(element('label', '', { text: this.getNodeLabel(node) }))
  }

  /**
   * For a layer this does nothing: it never counts as collapsed, and `setGroupCollapsed` turns it
   * away.
   */
  onIconClick(node: LayerTreeNode, _event: MouseEvent): void {
    this.setGroupCollapsed(node, !this.isGroupCollapsed(node))
  }

  setGroupCollapsed(node: LayerTreeNode, collapse: boolean): void {
    if (!this.isGroupNode(node)) return
    this.tree?.setCollapsed(node, collapse)
    // Folding changes the height of the tree, from which the panel's height is reckoned.
    this.resizeToContent()
  }

  isGroupCollapsed(node: LayerTreeNode): boolean {
    return this.isGroupNode(node) && (this.tree?.isCollapsed(node) ?? false)
  }

  // For derived panels. Without a node it is about all layers.
  onClick(_node: LayerTreeNode, _event: MouseEvent): void {}
  onDoubleClick(_node: LayerTreeNode, _event: MouseEvent | GestureEvent): void {}
  onRightClick(_node: LayerTreeNode, _event: MouseEvent | GestureEvent): void {}
  /**
   * Null stands for the mark of all layers.
   */
  onImageClick(_node: LayerTreeNode | null, _event: MouseEvent): void {}

  private makeImage(
    className: string,
    titleKey: string,
    imageId: string,
    node: LayerTreeNode | null,
  ): HTMLElement {
    const image = element('div', className)
    nameButton(image, titleKey, 'title')
    image.addEventListener('click', (event) => {
      // The mark lies inside the row, whose own click would otherwise act as well.
      event.stopPropagation()
      this.onImageClick(node, event)
    })
    this.visibilityImages.set(imageId, image)
    return image
  }

  /**
   * Takes off all state classes before it adds one, so a mark has exactly one; `setLayerVisible`
   * relies on that. Ids without a mark are passed over.
   */
  private showState(imageId: string, state: LayerState): void {
    const image = this.visibilityImages.get(imageId)
    image?.classList.remove(...Object.values(LAYER_CLASSES))
    image?.classList.add(LAYER_CLASSES[state])
  }

  /**
   * Called by the search field. An emptied field shows all layers again, a text shows only what it
   * finds.
   */
  private showMatching(text: string): void {
    const { viewer, layersRoot } = this
    if (!text) {
      viewer.setLayerVisible(null, true)
    } else if (layersRoot) {
      const found = findLayers(layersRoot, text)
      // The hits replace what was visible: where `墙` finds one layer, that one alone is asked for.
      // Without hits the list is empty and the tree stays where it is.
      viewer.setLayerVisible(found, true, true)
      if (found[0]) this.tree?.scrollTo(found[0])
    }
  }
}

/**
 * Passes the tree's questions and clicks on to the panel and keeps no state. The `_tree` argument
 * is left out, as the panel holds its own tree.
 */
class LayerRows extends TreeDelegate<LayerTreeNode> {
  constructor(private readonly panel: LayersPanel) {
    super()
  }

  override isTreeNodeGroup(node: LayerTreeNode): boolean {
    return this.panel.isGroupNode(node)
  }

  /**
   * The id goes out as it is, number or text; only the marks are kept by its text.
   */
  override getTreeNodeId(node: LayerTreeNode): string | number {
    return node.id
  }

  override getTreeNodeLabel(node: LayerTreeNode): string {
    return this.panel.getNodeLabel(node)
  }

  override getTreeNodeClass(node: LayerTreeNode): string {
    return this.panel.getNodeClass(node)
  }

  override shouldCreateTreeNode(node: LayerTreeNode): boolean {
    return this.panel.shouldInclude(node)
  }

  override createTreeNode(node: LayerTreeNode, header: HTMLElement): void {
    this.panel.createNode(node, header)
  }

  override onTreeNodeClick(_tree: unknown, node: LayerTreeNode, event: MouseEvent): void {
    this.panel.onClick(node, event)
  }

  override onTreeNodeDoubleClick(
    _tree: unknown,
    node: LayerTreeNode,
    event: MouseEvent | GestureEvent,
  ): void {
    this.panel.onDoubleClick(node, event)
  }

  override onTreeNodeRightClick(_tree: unknown, node: LayerTreeNode, event: MouseEvent | GestureEvent): void {
    this.panel.onRightClick(node, event)
  }

  override onTreeNodeIconClick(_tree: unknown, node: LayerTreeNode, event: MouseEvent): void {
    this.panel.onIconClick(node, event)
  }
}
