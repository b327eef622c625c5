/** Types of the events that are fired on the viewer. */
export const ESCAPE_EVENT = 'escape'
/** `percent` 0 to 100, `message` */
export const PROGRESS_UPDATE_EVENT = 'progress'
/** `mode` */
export const FULLSCREEN_MODE_EVENT = 'fullScreenMode'
/** `id` of the navigation tool now active */
export const NAVIGATION_MODE_CHANGED_EVENT = 'navmode'
/** `value` true */
export const VIEWER_STATE_RESTORED_EVENT = 'viewerStateRestored'
/** `width`, `height` in pixels */
export const VIEWER_RESIZE_EVENT = 'viewerResize'
export const VIEWER_UNINITIALIZED = 'viewerUninitialized'
/** `vkt`, `model`: the package has been read, its geometry has not. */
export const MODEL_ROOT_LOADED_EVENT = 'vktLoaded'
/** `model`: all its geometry is in. */
export const GEOMETRY_LOADED_EVENT = 'geometryLoaded'
/** `vkt`, `model`: the property database is loaded, with or without a tree. */
export const OBJECT_TREE_CREATED_EVENT = 'propertyDbLoaded'
/** `vkt`, `model`: the property database failed to load. */
export const OBJECT_TREE_UNAVAILABLE_EVENT = 'propertyDbUnavailable'
/** `model` */
export const MODEL_UNLOADED_EVENT = 'modelUnloaded'
/** `fragIdsArray`, `dbIdArray`, `nodeArray`, `model`; only while exactly one model is shown. */
export const SELECTION_CHANGED_EVENT = 'selection'
/** `selections`: one record per model that has a selection */
export const AGGREGATE_SELECTION_CHANGED_EVENT = 'aggregateSelection'
/** `nodeIdArray` (empty when isolation ends), `model` */
export const ISOLATE_EVENT = 'isolate'
/** `nodeIdArray` */
export const HIDE_EVENT = 'hide'
/** `nodeIdArray` */
export const SHOW_EVENT = 'show'
/** `camera`; one record for all frames, so listeners keep nothing of it. */
export const CAMERA_CHANGE_EVENT = 'cameraChanged'
export const EXPLODE_CHANGE_EVENT = 'explodeChanged'
export const CUTPLANES_CHANGE_EVENT = 'cutplanesChanged'
/** `toolName`, `tool`, `active` */
export const TOOL_CHANGE_EVENT = 'toolChanged'
export const RENDER_OPTION_CHANGED_EVENT = 'renderOptionChanged'
export const LAYER_VISIBILITY_CHANGED_EVENT = 'layerVisibility'
/** Fired by host pages only. */
export const RESET_EVENT = 'reset'
export const ANIMATION_READY_EVENT = 'animationReady'
