/*
 * Shows name and value pairs as rows of a tree, grouped under categories, and can mark a searched
 * text in them. setProperties filters, orders and formats the input and passes each property to
 * addProperty, which asks the tree for a row. The tree calls back into PropertyRows, which lets
 * the panel draw the row and records the drawn elements in highlightableElements. That map and the
 * tree's own maps share the ids made by idOf, so they have to be filled and emptied together.
 */
import { formatValueWithUnits } from '../../core/formatValueWithUnits'
import { element } from '../../foundation/dom'
import type { PropertyValue } from '../../shared/properties'
import type { GestureEvent } from '../../tools/gestures'
import { DockingPanel, type PanelOptions } from '../widgets/DockingPanel'
import { Tree } from '../widgets/Tree'
import { TreeDelegate } from '../widgets/TreeDelegate'
import { markText } from './markText'
import { findLinks } from './webLinks'
import './propertyPanel.css'

/** Pixels of title bar and margin around the rows. */
const HEAD_HEIGHT = 45
/**
 * Pixels that getContentSize adds to the height of the rows.
 */
const AROUND_ROWS = 55

export interface CategoryNode {
  type: 'category'
  name: string
}

export interface PropertyNode {
  type: 'property'
  name: string
  /** As it is shown. */
  value: unknown
  /**
   * Left out for a property that stands directly at the top.
   */
  category?: string
}

export interface LocalizeOptions {
  /** The name is a locale key. */
  localize?: boolean
}

export interface AddPropertyOptions {
  /** For a category that is made now. */
  localizeCategory?: boolean
  /**
   * Applies to the property's name; its value is shown as it is.
   */
  localizeProperty?: boolean
}

type AnyNode = CategoryNode | PropertyNode
type Input = MouseEvent | GestureEvent

/** Lists properties by their categories. */
export class PropertyPanel extends DockingPanel {
  /** By the id of their node: where names and values stand. */
  readonly highlightableElements = new Map<string, HTMLElement[]>()
  /**
   * Has no root node: rows are added one by one under the tree's root container.
   */
  readonly tree: Tree<AnyNode>

  constructor(
    parentContainer: HTMLElement,
    id: string,
    title: string,
    options?: PanelOptions,
    early?: object,
  ) {
    super(parentContainer, id, title, options, early)
    this.container.classList.add('propertyPanel')
    this.container.dockRight = true
    this.createScrollContainer({ heightAdjustment: HEAD_HEIGHT })
    // Comes after createScrollContainer, whose element the tree is built into.
    this.tree = new Tree(new PropertyRows(this), null, this.scrollContainer)
  }

  /**
   * Replaces all rows. Properties with a category come first, in the order given, and those
   * without follow. Equal ones appear once, since addProperty refuses the second.
   */
  setProperties(properties: PropertyValue[], _options?: unknown): void {
    this.removeAllProperties()
    const shown = properties.filter(({ hidden }) => !hidden)
    const sorted = shown.filter(({ displayCategory }) => displayCategory)
    const others = shown.filter(({ displayCategory }) => !displayCategory)
    if (shown.length === 0) this.showNoProperties()
    for (const property of sorted) {
      this.addProperty(property.displayName, formatted(property), property.displayCategory ?? '')
    }
    // The heading "Other" is needed only to set the rest apart from real categories. If no shown
    // property has a category, the rest gets an empty one and stands in a plain list without a
    // heading.
    const rest = sorted.length > 0 ? 'Other' : ''
    for (const property of others) {
      // "Other" is a locale key, whereas the categories above come from the model and are shown
      // unchanged.
      this.addProperty(property.displayName, formatted(property), rest, { localizeCategory: true })
    }
  }

  /**
   * Clears first, so that the message never stands among rows. It is no tree node and isn't
   * registered, so hasProperties stays false.
   */
  showNoProperties(): void {
    this.removeAllProperties()
    this.tree.getRootContainer().append(element('div', 'noProperties', { key: 'No properties to display' }))
  }

  /** What the panel shows when it is about no object. */
  showDefaultProperties(): void {
    this.showNoProperties()
    this.resizeToContent()
  }

  areDefaultPropertiesShown(): boolean {
    return !this.hasProperties()
  }

  /** Answers false for one that is there already. */
  addProperty(name: string, value: unknown, category?: string, options: AddPropertyOptions = {}): boolean {
    const property = propertyNode(name, value, category)
    // The id covers name, value and category, so the same name with another value makes a second
    // row.
    if (this.highlightableElements.has(idOf(property))) return false
    const { tree } = this
    let group: HTMLElement | undefined = tree.getRootContainer()
    if (category) {
      const node: CategoryNode = { type: 'category', name: category }
      const localize = options.localizeCategory
      // The first property of a category makes its row, and later ones find it, so
      // localizeCategory has no effect on them.
      group = tree.getElementForNode(node) ?? tree.createElement_(node, group, { localize })
    }
    // Making the row also registers it: the tree calls createTreeNode, which fills
    // highlightableElements.
    if (group) tree.createElement_(property, group, { localize: options.localizeProperty })
    return true
  }

  hasProperties(): boolean {
    return this.highlightableElements.size > 0
  }

  /** Its category stays. */
  removeProperty(name: string, value: unknown, category?: string, _options?: unknown): boolean {
    const id = idOf(propertyNode(name, value, category))
    // Doubles as the test for existence: delete answers false for an unknown id, and the tree is
    // then left alone.
    if (!this.highlightableElements.delete(id)) return false
    // The tree's maps have to forget the id as well, or they would still point to a row that is no
    // longer in the page.
    this.tree.nodeToElement.get(id)?.remove()
    this.tree.nodeToElement.delete(id)
    this.tree.nodeIdToNode.delete(id)
    return true
  }

  removeAllProperties(): void {
    // Both are emptied together. An id left here would make addProperty refuse a property whose
    // row is gone.
    this.highlightableElements.clear()
    this.tree.clear()
  }

  setCategoryCollapsed(category: CategoryNode, collapsed: boolean): void {
    this.tree.setCollapsed(category, collapsed)
  }

  isCategoryCollapsed(category: CategoryNode): boolean {
    return this.tree.isCollapsed(category)
  }

  override getContentSize(): { height: number; width: number } {
    const { clientHeight, clientWidth } = this.tree.getRootContainer()
    return { height: clientHeight + AROUND_ROWS, width: clientWidth }
  }

  /** Marks the text in names and values; without one all marks go. */
  highlight(text = '', _options?: unknown): void {
    for (const shown of this.highlightableElements.values()) for (const each of shown) markText(each, text)
  }

  // --- For derived panels -------------------------------------------------------------------------------------

  /** Fills the header of the category's row, and answers the elements that `highlight` may rebuild. */
  displayCategory({ name }: CategoryNode, parent: HTMLElement, options?: LocalizeOptions): HTMLElement[] {
    // Just the name is handed back, so a search leaves the rest of the header untouched.
    const shown = nameElement('categoryName', name, options)
    parent.append(shown)
    return [shown]
  }

  displayProperty(property: PropertyNode, parent: HTMLElement, options?: LocalizeOptions): HTMLElement[] {
    const name = nameElement('propertyName', property.name, options)
    const text = String(property.value)
    const value = element('div', 'propertyValue')
    // The tooltip carries the whole text, for values too long for the row.
    value.title = text
    // findLinks cuts the text into pieces. Those with an href become anchors, and the others are
    // appended as strings, which the DOM takes as text and not as markup.
    for (const piece of findLinks(text)) value.append(piece.href ? link(piece.text, piece.href) : piece.text)
    parent.append(name, element('div', 'separator'), value)
    // The separator is left out, so marks are made in the name and the value alone.
    return [name, value]
  }

  getCategoryClass(_category: CategoryNode): string {
    return 'category'
  }

  getPropertyClass(_property: PropertyNode): string {
    return 'property'
  }

  /**
   * A click on the header does the same as one on its icon. Derived panels can change either by
   * itself.
   */
  onCategoryClick(category: CategoryNode, _event: MouseEvent): void {
    this.setCategoryCollapsed(category, !this.isCategoryCollapsed(category))
  }

  onPropertyClick(_property: PropertyNode, _event: MouseEvent): void {}

  onCategoryIconClick(category: CategoryNode, _event: MouseEvent): void {
    this.setCategoryCollapsed(category, !this.isCategoryCollapsed(category))
  }

  onPropertyIconClick(_property: PropertyNode, _event: MouseEvent): void {}

  onCategoryDoubleClick(_category: CategoryNode, _event: Input): void {}

  onPropertyDoubleClick(_property: PropertyNode, _event: Input): void {}

  onCategoryRightClick(_category: CategoryNode, _event: Input): void {}

  onPropertyRightClick(_property: PropertyNode, _event: Input): void {}
}

/** Leads the tree's questions and the user's clicks to the panel. */
class PropertyRows extends TreeDelegate<AnyNode> {
  constructor(private readonly panel: PropertyPanel) {
    super()
  }

  /**
   * The tree files its elements under this id, which is why removeProperty can look them up with
   * idOf.
   */
  override getTreeNodeId(node: AnyNode): string {
    return idOf(node)
  }

  override isTreeNodeGroup(node: AnyNode): boolean {
    return node.type === 'category'
  }

  override getTreeNodeClass(node: AnyNode): string {
    return node.type === 'category' ? this.panel.getCategoryClass(node) : this.panel.getPropertyClass(node)
  }

  /**
   * Runs while the tree makes a row. The panel draws it, and the elements it answers are stored
   * for highlight and for the check for duplicates.
   */
  override createTreeNode(node: AnyNode, parent: HTMLElement, options?: LocalizeOptions): void {
    const shown =
      node.type === 'category'
        ? this.panel.displayCategory(node, parent, options)
        : this.panel.displayProperty(node, parent, options)
    this.panel.highlightableElements.set(idOf(node), shown)
  }

  override onTreeNodeClick(_tree: Tree<AnyNode>, node: AnyNode, event: MouseEvent): void {
    if (node.type === 'category') this.panel.onCategoryClick(node, event)
    else this.panel.onPropertyClick(node, event)
  }

  override onTreeNodeIconClick(_tree: Tree<AnyNode>, node: AnyNode, event: MouseEvent): void {
    if (node.type === 'category') this.panel.onCategoryIconClick(node, event)
    else this.panel.onPropertyIconClick(node, event)
  }

  override onTreeNodeDoubleClick(_tree: Tree<AnyNode>, node: AnyNode, event: Input): void {
    if (node.type === 'category') this.panel.onCategoryDoubleClick(node, event)
    else this.panel.onPropertyDoubleClick(node, event)
  }

  override onTreeNodeRightClick(_tree: Tree<AnyNode>, node: AnyNode, event: Input): void {
    if (node.type === 'category') this.panel.onCategoryRightClick(node, event)
    else this.panel.onPropertyRightClick(node, event)
  }
}

function propertyNode(name: string, value: unknown, category?: string): PropertyNode {
  // An empty category is left out like a missing one, so both give the same id.
  return category ? { type: 'property', name, value, category } : { type: 'property', name, value }
}

function idOf(node: AnyNode): string {
  // JSON quotes each part, so that neighbouring parts can't run together. A category is a list of
  // one, like ["Size"], and a property a list of three, like ["Area","12.000 m²","Size"], so the
  // two never share an id. A missing category is written as null.
  return JSON.stringify(node.type === 'category' ? [node.name] : [node.name, node.value, node.category])
}

function formatted({ displayValue, units, type }: PropertyValue): unknown {
  // Only null becomes empty text. A 0 or false still goes to the formatter.
  return displayValue === null ? '' : formatValueWithUnits(displayValue, units, type)
}

function nameElement(className: string, name: string, options?: LocalizeOptions): HTMLElement {
  const shown = element('div', className, options?.localize ? { key: name } : { text: name })
  // Read back from the element, so that the tooltip shows the localized name where there is one.
  shown.title = shown.textContent
  return shown
}

function link(text: string, href: string): HTMLElement {
  const anchor = element('a', 'propertyLink', { text })
  anchor.href = href
  anchor.target = 'blank'
  // The opened page gets no handle on this window and isn't told where the visitor came from.
  anchor.rel = 'noopener noreferrer'
  return anchor
}
