/*
 * Keeps one Selector per model and passes selection calls on to the right one, or to all of them.
 * A model takes part from addModel until removeModel, and the map between the two is the state
 * that the methods share. Setting or toggling a selection ends in fireSelectionChanged, which
 * reads the selections afresh from the selectors and tells the listeners. Hide and isolate events
 * can lead there too, through handlers that the constructor registers and dtor removes.
 */
import type { EventOf } from '../foundation/EventDispatcher'
import { stderr } from '../foundation/stderr'
import { Box3 } from '../foundation/three'
import {
  AGGREGATE_SELECTION_CHANGED_EVENT,
  HIDE_EVENT,
  ISOLATE_EVENT,
  OBJECT_TREE_CREATED_EVENT,
  SELECTION_CHANGED_EVENT,
} from '../shared/eventNames'
import type { SelectionMode } from './flags'
import { mainModel } from './mainModel'
import type { RenderModel } from './RenderModel'
import type { SceneHost } from './SceneHost'
import { Selector } from './Selector'
import type { SelectionRecord } from './sceneEvents'

/** Whoever hides something finds it deselected at once. What is hidden already may be selected, to show it again. */
const HIDING = [ISOLATE_EVENT, HIDE_EVENT]

/** The viewer's one front for selection. Calls that name no model go to the main one. */
export class MultiModelSelector {
  private readonly selectors = new Map<RenderModel, Selector>()
  /**
   * Every selector is asked before the answers are looked at, since stopping at the first true
   * would leave hidden objects selected in the other models. Listeners then hear of it once, or
   * not at all when nothing was deselected. As a field, the function is the same object when the
   * listener is added and when it is removed.
   */
  private readonly deselectInvisible = () => {
    const changes = Array.from(this.selectors.values(), (selector) => selector.deselectInvisible())
    if (changes.includes(true)) this.fireSelectionChanged()
  }
  private readonly onObjectTree = ({ model }: EventOf<typeof OBJECT_TREE_CREATED_EVENT>) =>
    this.selectors.get(model)?.onObjectTree()

  constructor(private readonly engine: SceneHost) {
    for (const type of HIDING) engine.api.addEventListener(type, this.deselectInvisible)
    engine.api.addEventListener(OBJECT_TREE_CREATED_EVENT, this.onObjectTree)
  }

  addModel(model: RenderModel): void {
    // Adding a model again keeps its first selector, and with it the selection.
    if (this.selectors.has(model)) return
    const selector = new Selector(this.engine, model)
    model.selector = selector
    this.selectors.set(model, selector)
  }

  removeModel(model: RenderModel): void {
    model.selector = undefined
    this.selectors.delete(model)
  }

  getSelectionLength(): number {
    return this.selectorOf()?.getSelectionLength() ?? 0
  }

  getSelection(): number[] {
    if (this.selectors.size > 1) {
      console.warn(
        'Use getAggregateSelection instead of getSelection when there are multiple models in the scene.',
      )
    }
    return this.selectorOf()?.getSelection() ?? []
  }

  getAggregateSelection(): { model: RenderModel; selection: number[] }[] {
    return Array.from(this.selectors, ([model, selector]) => ({
      model,
      selection: selector.getSelection(),
    })).filter(({ selection }) => selection.length > 0)
  }

  clearSelection(nofire = false): void {
    for (const selector of this.selectors.values()) selector.clearSelection()
    if (!nofire) this.fireSelectionChanged()
  }

  toggleSelection(dbId: number, model?: RenderModel): void {
    this.selectorOf(model)?.toggleSelection(dbId)
    this.fireSelectionChanged()
  }

  /** Clears every selection without an event. */
  setSelectionMode(mode: SelectionMode): void {
    for (const selector of this.selectors.values()) selector.setSelectionMode(mode)
  }

  /** With a model the selections of all others end. An empty list tells the listeners twice. */
  setSelection(dbIds?: number[] | null, model?: RenderModel): void {
    if (!dbIds?.length) {
      this.clearSelection()
    } else {
      // Without a model the list goes to the main one, and selections elsewhere stay as they are.
      if (model) {
        for (const [other, selector] of this.selectors) if (other !== model) selector.clearSelection()
      }
      this.selectorOf(model)?.setSelection(dbIds)
    }
    this.fireSelectionChanged()
  }

  getSelectionBounds(): Box3 {
    const bounds = new Box3()
    for (const selector of this.selectors.values()) bounds.union(selector.getSelectionBounds())
    return bounds
  }

  getSelectionVisibility(): { hasVisible: boolean; hasHidden: boolean } {
    return this.selectorOf()?.getSelectionVisibility() ?? { hasVisible: false, hasHidden: false }
  }

  dtor(): void {
    for (const type of HIDING) this.engine.api.removeEventListener(type, this.deselectInvisible)
    this.engine.api.removeEventListener(OBJECT_TREE_CREATED_EVENT, this.onObjectTree)
    for (const selector of this.selectors.values()) selector.dtor()
  }

  /**
   * Gives undefined for a model that was not added or when there is no main one, so callers use
   * optional calls and fall back to empty results.
   */
  private selectorOf(model?: RenderModel): Selector | undefined {
    if (!model && this.selectors.size > 1) stderr('This selection call does not yet support multiple models.')
    const wanted = model ?? mainModel(this.selectors.keys())
    return wanted && this.selectors.get(wanted)
  }

  /**
   * The single-model event goes out only while exactly one model is registered, even if its
   * selection is empty. The aggregate event goes out every time but drops models with nothing
   * selected: for two models with 3 and 0 selected objects it carries one record, and the
   * single-model event is not fired.
   */
  private fireSelectionChanged(): void {
    const selections = Array.from(this.selectors, ([model, selector]) => recordOf(model, selector))
    if (selections.length === 1) {
      this.engine.api.fireEvent({ type: SELECTION_CHANGED_EVENT, ...selections[0] })
    }
    this.engine.api.fireEvent({
      type: AGGREGATE_SELECTION_CHANGED_EVENT,
      selections: selections.filter(({ dbIdArray }) => dbIdArray.length > 0),
    })
  }
}

/** Lists only the fragments that hang on the selected objects themselves. */
function recordOf(model: RenderModel, selector: Selector): SelectionRecord {
  const dbIdArray = selector.getSelection()
  const fragIdsArray: number[] = []
  const tree = selector.getInstanceTree()
  // While there is no object tree, the selected ids are still reported, with an empty list of
  // fragments.
  for (const dbId of dbIdArray) tree?.enumNodeFragments(dbId, (fragId) => fragIdsArray.push(fragId))
  return { fragIdsArray, dbIdArray, nodeArray: dbIdArray, model }
}
