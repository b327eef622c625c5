/*
 * Keeps the shown properties in step with what is selected or isolated in the viewer. Events store
 * the ids and the model and mark the content as out of date; the request itself goes out only
 * while the panel is visible, and otherwise waits for it to be shown. Answers fill the rows and
 * then move the panel off the point clicked last, if it lies there. With no object to tell of, the
 * root of the viewer's model is asked for, or the inherited default content is shown when there is
 * no usable root.
 */
import type { Viewer3D } from '../../core/Viewer3D'
import { whenLanguageChanges } from '../../foundation/i18n'
import { idOf } from '../../scene/InstanceTree'
import type { RenderModel } from '../../scene/RenderModel'
import {
  AGGREGATE_SELECTION_CHANGED_EVENT,
  HIDE_EVENT,
  ISOLATE_EVENT,
  OBJECT_TREE_CREATED_EVENT,
  SHOW_EVENT,
} from '../../shared/eventNames'
import type { ObjectProperties } from '../../shared/properties'
import { type Latest, latest } from '../latest'
import { type PanelOptions, ViewerPanelMixin } from '../widgets/DockingPanel'
import { besidePoint, covers } from './besidePoint'
import { PropertyPanel } from './PropertyPanel'

/**
 * An id alone does not name an object when several models are loaded.
 */
interface Asked {
  model: RenderModel
  dbId: number
}

/** Tells of the object that was selected last, or isolated, or else of the whole model. */
export class ViewerPropertyPanel extends PropertyPanel {
  /**
   * This and the fields below are only declared, so that values set while the super constructor
   * runs are not reset after it.
   */
  declare viewer: Viewer3D
  /** The last one is shown. */
  declare currentNodeIds: number[]
  declare currentModel: RenderModel | null
  /** The objects are selected, and not just isolated. */
  declare isSelection: boolean
  /** What the panel shows is out of date. */
  declare isDirty: boolean
  /**
   * The object asked for last, also before its answer is there. Undefined or null when there is
   * none.
   */
  declare propertyNodeId: number | null | undefined
  declare private questions: Latest<Asked>
  declare private stopTranslating: () => void

  constructor(viewer: Viewer3D, early?: object) {
    const title = 'Object Properties Loading...'
    // Starts out of date, so the first showing asks for properties.
    const fields = { viewer, currentNodeIds: [], currentModel: null, isSelection: false, isDirty: true }
    super(viewer.container, 'ViewerPropertyPanel', title, {}, { ...early, ...fields })
  }

  override initialize(): void {
    super.initialize()
    const { viewer } = this
    // A failed request answers with nothing, for which showObject has the general title and no
    // rows.
    this.questions = latest<Asked, ObjectProperties | null>(
      ({ model, dbId }, answered) => model.getProperties(dbId, answered, () => answered()),
      (properties) => this.showObject(properties),
    )
    const refresh = () => {
      this.isDirty = true
      this.requestProperties()
    }
    this.addEventListener(viewer, AGGREGATE_SELECTION_CHANGED_EVENT, ({ selections: [first] }) => {
      // Only the first record counts when objects of several models are selected. When there is no
      // record, the ids and the model stay, so the panel goes on showing the last object.
      this.isSelection = (first?.dbIdArray.length ?? 0) > 0
      if (first) {
        this.currentNodeIds = first.dbIdArray
        this.currentModel = first.model
      }
      refresh()
    })
    this.addEventListener(viewer, ISOLATE_EVENT, ({ nodeIdArray, model }) => {
      // An empty isolation means that everything shows again, which is no reason to leave a
      // selected object. Without a selection it leads to the properties of the model.
      if (nodeIdArray.length === 0 && this.isSelection) return
      this.currentNodeIds = nodeIdArray.map(idOf)
      this.currentModel = model
      refresh()
    })
    for (const type of [HIDE_EVENT, SHOW_EVENT, OBJECT_TREE_CREATED_EVENT]) {
      this.addEventListener(viewer, type, refresh)
    }
    // Yes, no and some units are words among the values.
    this.stopTranslating = whenLanguageChanges(refresh)

    // Takes up the state from before the listeners were there; a selection goes before an
    // isolation.
    const { model } = viewer.engine
    if (!model) return
    const [selected] = viewer.getAggregateSelection()
    this.isSelection = selected !== undefined
    this.currentModel = selected?.model ?? model
    this.currentNodeIds = selected?.selection ?? viewer.engine.visibilityManager.getIsolatedNodes()
  }

  override uninitialize(): void {
    // Cancelled before the viewer goes, as showObject reads from it.
    this.questions.cancel()
    this.stopTranslating()
    super.uninitialize()
    Reflect.deleteProperty(this, 'viewer')
  }

  override setTitle(title: string, options?: PanelOptions): void {
    // An empty title, as for an object without a name, becomes the general one, which is
    // translated.
    if (title) super.setTitle(title, options)
    else super.setTitle('Object Properties', { localizeTitle: true })
  }

  override setVisible(show: boolean): void {
    super.setVisible(show)
    this.requestProperties()
    if (show) this.uncoverClick()
  }

  override visibilityChanged(): void {
    super.visibilityChanged()
    if (this.isVisible()) this.requestProperties()
  }

  /** A hidden panel waits until it is shown. */
  requestProperties(): void {
    if (!this.isVisible() || !this.isDirty) return
    // Of the ids [3, 8, 5] this takes 5; an empty list leads to the properties of the model.
    const shown = this.currentNodeIds.at(-1)
    if (shown === undefined) this.showDefaultProperties()
    else this.setNodeProperties(shown)
    this.isDirty = false
  }

  setNodeProperties(nodeId: number): void {
    this.propertyNodeId = nodeId
    if (this.currentModel) this.questions.ask({ model: this.currentModel, dbId: nodeId })
  }

  override showDefaultProperties(): void {
    const { model } = this.viewer.engine
    const root = model?.getRoot()
    this.isDirty = false
    // Passes over a missing root as well as the root 0.
    if (root) {
      this.currentModel = model
      this.setNodeProperties(root)
      return
    }
    // The root 0 of a model with several objects at the top is none itself.
    this.propertyNodeId = root ?? undefined
    // An answer still on its way for an earlier object would otherwise replace what is shown now.
    this.questions.cancel()
    this.setTitle('Model Properties', { localizeTitle: true })
    super.showDefaultProperties()
  }

  override areDefaultPropertiesShown(): boolean {
    const { model } = this.viewer.engine
    // The model is compared too, because the id of this root may be that of an ordinary object in
    // another model. Without a model the missing id alone decides.
    return this.propertyNodeId === model?.getRoot() && (!model || this.currentModel === model)
  }

  override onCategoryClick(...click: Parameters<PropertyPanel['onCategoryClick']>): void {
    // Comes first, so that the size is taken from the content as the click leaves it.
    super.onCategoryClick(...click)
    this.resizeToContent()
  }

  override onCategoryIconClick(...click: Parameters<PropertyPanel['onCategoryIconClick']>): void {
    super.onCategoryIconClick(...click)
    this.resizeToContent()
  }

  private showObject(found?: ObjectProperties | null): void {
    this.setTitle(found?.name ?? '')
    this.setProperties(found?.properties ?? [])
    // Comes after the rows are set, since it marks the search text in them. The structure panel's
    // search writes that text to the viewer.
    this.highlight(this.viewer.searchText)
    this.resizeToContent()
    if (this.isVisible()) this.uncoverClick()
  }

  /** What was clicked last shall be seen beside its properties. */
  private uncoverClick(): void {
    const { container, viewer } = this
    const { lastClickX: x, lastClickY: y } = viewer.toolController
    const panel = container.getBoundingClientRect()
    // The model's own properties belong to no clicked place, so the panel then stays where it is,
    // as it does when it does not cover the point.
    if (this.areDefaultPropertiesShown() || !covers(panel, { x, y })) return
    if (this.isSheet()) {
      this.changeHalf()
      return
    }
    const place = besidePoint(panel, { x, y }, viewer.canvas.getBoundingClientRect())
    if (!place) return
    // The new place is a left or a top edge; when there is none, the panel has stayed put above.
    if ('left' in place) {
      this.stepAside(place.left)
    } else {
      container.style.top = `${place.top}px`
      container.dockBottom = false
    }
  }
}

ViewerPanelMixin(ViewerPropertyPanel)
