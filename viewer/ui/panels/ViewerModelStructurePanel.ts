/*
 * Ties the tree of a model's objects to the viewer in both directions. Viewer events about
 * selection, isolation and hiding change the marks on the rows, while clicks on rows are looked up
 * in the click configuration and run as named actions on the viewer. Text from the search field is
 * asked of the model; the objects found are isolated and the groups above them opened. A flag
 * tells the panel's own isolation from one made elsewhere, since the latter ends the search.
 */
import type { Viewer3D } from '../../core/Viewer3D'
import type { TreeNode } from '../../scene/InstanceTree'
import type { RenderModel } from '../../scene/RenderModel'
import { isMac } from '../../shared/device'
import {
  AGGREGATE_SELECTION_CHANGED_EVENT,
  HIDE_EVENT,
  ISOLATE_EVENT,
  SHOW_EVENT,
} from '../../shared/eventNames'
import type { ClickConfig } from '../../tools/clickActions'
import type { GestureEvent } from '../../tools/gestures'
import { latest } from '../latest'
import { ViewerPanelMixin } from '../widgets/DockingPanel'
import { type SearchField, searchField } from '../widgets/searchField'
import { ModelStructurePanel, type StructureOptions } from './ModelStructurePanel'

/** Pixels of title bar and search field above the rows. */
const HEAD_HEIGHT = 75
/** A search opens the way to its results until it has made this many rows. */
const MOST_OPENED_ROWS = 5000
const LEFT_BUTTON = 0
const RIGHT_BUTTON = 2

/**
 * Keys are 'click' followed by the held keys in the order Ctrl, Shift, Alt. A combination without
 * an entry just selects the object.
 */
const DEFAULT_CLICKS: ClickConfig = {
  click: { onObject: ['isolate'] },
  clickCtrl: { onObject: ['toggleVisibility'] },
}

/**
 * The names that a click configuration may use. handleAction passes over a name that is not here.
 */
const ACTIONS = new Map<string, (viewer: Viewer3D, dbId: number) => void>([
  ['selectOnly', (viewer, dbId) => viewer.select(dbId)],
  ['deselectAll', (viewer) => viewer.select([])],
  ['selectToggle', (viewer, dbId) => viewer.toggleSelect(dbId)],
  ['isolate', isolate],
  ['showAll', (viewer) => isolate(viewer)],
  ['focus', (viewer) => viewer.fitToView()],
  ['hide', (viewer, dbId) => viewer.hide(dbId)],
  ['show', (viewer, dbId) => viewer.show(dbId)],
  ['toggleVisibility', (viewer, dbId) => viewer.toggleVisibility(dbId)],
])

/** As the viewer's menu does: other buildings step back, too. The building itself brings everything back. */
function isolate(viewer: Viewer3D, dbIds?: number | number[]): void {
  const { model, visibilityManager } = viewer.engine
  // Only 3D models beside the viewer's own count as others.
  const others = viewer.engine
    .modelQueue()
    .getModels()
    .filter((other) => other !== model && !other.is2d())
  // Brings one id, a list or nothing to a list: 7 becomes [7], undefined becomes []. The root is
  // dropped, as isolating it means the whole building, so the list is then empty and everything is
  // shown.
  const selection = [dbIds ?? []].flat().filter((dbId) => dbId !== model?.getRootId())
  if (!model || others.length === 0) viewer.isolate(dbIds)
  else if (selection.length === 0) visibilityManager.showAll()
  else visibilityManager.isolateAmongAll([{ model, selection }])
}

/** The objects of the viewer's model: follows what is selected and hidden, and finds objects by their names. */
export class ViewerModelStructurePanel extends ModelStructurePanel {
  /**
   * Only declared, since the value comes in through `early`. A field of its own could be reset to
   * undefined once the super constructor returns.
   */
  declare viewer: Viewer3D
  clickConfig: ClickConfig
  readonly isMac = isMac()
  declare searchbox: HTMLInputElement
  /** Groups that the last search has opened. */
  private openedBySearch: number[] = []
  /** While the panel isolates what it has found itself. */
  inSearchIsolate = false
  private searchField: SearchField | undefined
  private refresh = 0
  /**
   * An answer without a list means that the search failed, and leaves the tree as it is. An empty
   * list is still passed on, so that showFound closes the opened groups and ends the isolation.
   */
  private readonly search = latest<string, number[]>(
    (text, answered) => this.findByName(text, answered),
    (found) => found && this.showFound(found),
  )

  constructor(viewer: Viewer3D, title: string, options?: StructureOptions, early?: object) {
    const id = `${viewer.container.id}ViewerModelStructurePanel`
    // The height stands after the caller's options and so wins over one given there.
    super(viewer.container, id, title, { ...options, heightAdjustment: HEAD_HEIGHT }, { ...early, viewer })
    this.clickConfig = options?.docStructureConfig ?? DEFAULT_CLICKS
    this.initSearchBox()
    const { engine } = viewer
    // Events tell only of later changes, so what is selected already is fetched once here.
    const own = engine && viewer.getAggregateSelection().find(({ model }) => model === engine.model)
    this.setSelection(own?.selection ?? [])
  }

  override initialize(): void {
    super.initialize()
    const { viewer } = this
    // Compared at each event and not stored, because the viewer's model may be another one by
    // then.
    const isShown = (model: RenderModel) => model === viewer.engine.model
    // When the selection lies only in other models, the list is empty and the rows lose their
    // marks.
    this.addEventListener(viewer, AGGREGATE_SELECTION_CHANGED_EVENT, ({ selections }) =>
      this.setSelection([...(selections.find(({ model }) => isShown(model))?.dbIdArray ?? [])]),
    )
    this.addEventListener(viewer, ISOLATE_EVENT, ({ nodeIdArray, model }) => {
      if (isShown(model)) this.setIsolation([...nodeIdArray])
    })
    this.addEventListener(viewer, HIDE_EVENT, ({ nodeIdArray }) => this.setHidden([...nodeIdArray], true))
    this.addEventListener(viewer, SHOW_EVENT, ({ nodeIdArray }) => this.setHidden([...nodeIdArray], false))
  }

  override uninitialize(): void {
    // The search and the waiting frame are stopped before the viewer is taken away, as their
    // callbacks would otherwise still run on a panel that has been shut down.
    this.search.cancel()
    this.searchField?.clear()
    cancelAnimationFrame(this.refresh)
    Reflect.deleteProperty(this, 'viewer')
    super.uninitialize()
  }

  override createUI(): void {
    // The groups noted so far belong to the tree before this one.
    this.openedBySearch = []
    super.createUI()
  }

  // --- Clicks on rows -----------------------------------------------------------------------------------------

  handleAction(actions: string[] | undefined, dbId: number): void {
    // Runs the actions in the order of the list; no list means no action.
    for (const name of actions ?? []) ACTIONS.get(name)?.(this.viewer, dbId)
  }

  ctrlDown(event: MouseEvent): boolean {
    return this.isMac ? event.metaKey : event.ctrlKey
  }

  override onClick(node: number, event: MouseEvent): void {
    // It comes once more, as a right click.
    if (this.isMac && event.ctrlKey) return
    // With Ctrl and Shift held this gives 'clickCtrlShift'. Keys that are not held are false and
    // drop out. On a Mac the Command key counts as Ctrl.
    const keys = [this.ctrlDown(event) && 'Ctrl', event.shiftKey && 'Shift', event.altKey && 'Alt']
    this.act(`click${keys.filter(Boolean).join('')}`, node)
  }

  override onDoubleClick(node: number, _event: MouseEvent | GestureEvent): void {
    this.handleAction(['focus'], node)
  }

  override onHover(node: number, _event: MouseEvent): void {
    this.viewer.engine.rolloverObjectNode(node)
  }

  /** Selects the object, or with a key held adds or removes it, and opens the viewer's menu for the selection. */
  override onRightClick(node: number, event: MouseEvent | GestureEvent): void {
    const { viewer, isMac } = this
    let selection = [node]
    // A gesture has no button and always selects just the one object.
    if ('button' in event) {
      const { button, ctrlKey, shiftKey, metaKey } = event
      // A Ctrl click on a Mac, which onClick has left out. It runs the action for Ctrl and opens
      // no menu.
      if (isMac && ctrlKey && button === LEFT_BUTTON) {
        this.act('clickCtrl', node)
        return
      }
      if (shiftKey || (isMac && metaKey) || (ctrlKey && (isMac || button === RIGHT_BUTTON))) {
        const selected = viewer.getSelection()
        // With 4 and 7 selected, a click on 7 leaves [4]. A click on 9 removes nothing, so the
        // length stays the same and 9 is added: [4, 7, 9].
        selection = selected.filter((dbId) => dbId !== node)
        if (selection.length === selected.length) selection.push(node)
      }
    }
    // Comes before the menu, whose entries depend on what is selected.
    viewer.select(selection)
    viewer.contextMenu?.show(event)
  }

  private act(clicked: `click${string}`, node: number): void {
    // An entry without actions for objects switches the click off; only a missing entry falls back
    // to selecting.
    const entry = this.clickConfig[clicked]
    if (entry) this.handleAction(entry.onObject, node)
    else this.viewer.select(node)
  }

  // --- What is hidden -----------------------------------------------------------------------------------------

  /** The rows ask the model at the next frame, however many of these calls come before it. */
  setHidden(_nodes: TreeNode[], _hidden: boolean): void {
    cancelAnimationFrame(this.refresh)
    this.refresh = requestAnimationFrame(() => this.markHidden())
  }

  setIsolation(nodes: TreeNode[]): void {
    this.setHidden(nodes, true)
    const isRoot = nodes.length === 1 && nodes[0] === this.rootId
    // The panel's own isolation and that of the root alone leave the search standing. Any other
    // one ends it, also an empty one, which shows everything again. Groups the search has opened
    // then stay open, as they are only forgotten.
    if (this.inSearchIsolate || isRoot) return
    this.search.cancel()
    this.searchField?.clear()
    this.openedBySearch = []
  }

  // --- Search by name -----------------------------------------------------------------------------------------

  initSearchBox(): void {
    const field = searchField('toolbar-search-box', 'Filter by name', (text) => this.search.ask(text))
    const { input } = field
    input.setAttribute('results', '5')
    input.setAttribute('incremental', 'incremental')
    input.setAttribute('autosave', `${this.container.id}search_autosave`)
    // Puts the field above the rows, so the scroll container must already stand in the panel.
    this.container.insertBefore(input, this.scrollContainer)
    this.searchbox = input
    this.searchField = field
  }

  /** Among the objects of the tree. The text also stays in the viewer, whose properties show it marked. */
  private findByName(text: string, answered: (found?: number[]) => void): void {
    const { viewer } = this
    // Set before the way out below, so that clearing the field also clears the text by which the
    // properties are marked.
    viewer.searchText = text
    const { model } = viewer.engine
    if (!text || !model) {
      answered([])
      return
    }
    // The database also names types and other things that stand nowhere in the building.
    const isObject = (dbId: number) => this.instanceTree?.getNodeName(dbId) !== undefined
    model.search(
      text,
      (found) => answered(found.filter(isObject)),
      () => answered(),
      ['name'],
    )
  }

  private showFound(found: number[]): void {
    const { tree, viewer } = this
    // Closes only what the last search has opened; groups the user had open were never put on this
    // list.
    for (const group of this.openedBySearch) tree?.setCollapsed(group, true)
    this.openedBySearch = []
    // Up only around this one call, so that setIsolation does not take it for a foreign isolation
    // and clear the field.
    this.inSearchIsolate = true
    isolate(viewer, found)
    this.inSearchIsolate = false
    if (!tree || found.length === 0) return
    // Counts from the rows there are: with 1200 the loop stops once 6200 are reached. The check
    // comes before each object, so the last one may go somewhat beyond, and the first is always
    // opened.
    const most = tree.nodeToElement.size + MOST_OPENED_ROWS
    for (const dbId of found) {
      if (tree.nodeToElement.size >= most) break
      // Has to be read before the next line opens these groups, or none of them would be found
      // closed.
      const closed = [...this.ancestorsOf([dbId])].filter((group) => !tree.hasClass(group, 'expanded'))
      tree.setCollapsed(dbId, false, true)
      this.openedBySearch.push(...closed)
    }
    this.resizeToContent()
    tree.scrollTo(found[0])
  }
}

ViewerPanelMixin(ViewerModelStructurePanel)
