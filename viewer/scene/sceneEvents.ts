import type {
  AGGREGATE_SELECTION_CHANGED_EVENT,
  GEOMETRY_LOADED_EVENT,
  HIDE_EVENT,
  ISOLATE_EVENT,
  MODEL_ROOT_LOADED_EVENT,
  MODEL_UNLOADED_EVENT,
  OBJECT_TREE_CREATED_EVENT,
  OBJECT_TREE_UNAVAILABLE_EVENT,
  SELECTION_CHANGED_EVENT,
  SHOW_EVENT,
  VISIBILITY_CHANGE_EVENT,
} from '../shared/eventNames'
import type { TreeNode } from './InstanceTree'
import type { RenderModel } from './RenderModel'

/** What is selected in one model. The last two fields hold the same objects. */
export interface SelectionRecord {
  /** Fragments that hang on the selected objects themselves, not on those below them. */
  fragIdsArray: number[]
  dbIdArray: number[]
  nodeArray: number[]
  model: RenderModel
}

interface LoadedModel {
  /** The model's own record, as `getData` gives it. */
  vkt: ReturnType<RenderModel['getData']>
  model: RenderModel
}

declare module '../foundation/EventDispatcher' {
  interface ViewerEvents {
    /** The package has been read, its geometry has not. */
    [MODEL_ROOT_LOADED_EVENT]: LoadedModel
    /** All its geometry is in. */
    [GEOMETRY_LOADED_EVENT]: { model: RenderModel }
    /** The property database is loaded, with or without a tree. */
    [OBJECT_TREE_CREATED_EVENT]: LoadedModel
    /** The property database failed to load. */
    [OBJECT_TREE_UNAVAILABLE_EVENT]: LoadedModel
    [MODEL_UNLOADED_EVENT]: { model: RenderModel }
    /** Comes only while exactly one model is shown. */
    [SELECTION_CHANGED_EVENT]: SelectionRecord
    /** One record for each model that has a selection. */
    [AGGREGATE_SELECTION_CHANGED_EVENT]: { selections: SelectionRecord[] }
    /** The list is empty when isolation ends. */
    [ISOLATE_EVENT]: { nodeIdArray: TreeNode[]; model: RenderModel }
    [HIDE_EVENT]: { nodeIdArray: TreeNode[]; model: RenderModel }
    [SHOW_EVENT]: { nodeIdArray: TreeNode[]; model: RenderModel }
    /** Other parts are shown than in the last frame, whoever has shown or hidden them: a user, an animation, a load. */
    [VISIBILITY_CHANGE_EVENT]: object
  }
}
