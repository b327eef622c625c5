/*
 * Gathers in one place the names that other code may import, and fills the loader registry as a
 * side effect of being evaluated. `./shared/olderBrowsers` is imported for its effects alone and
 * stands first, because modules run in import order and the later ones may then rely on it. The
 * star export makes each new name in `./shared/eventNames` public without an edit here. The
 * registrations at the end run once the imported modules have been evaluated.
 */
import './shared/olderBrowsers'
import { FileLoaderManager } from './foundation/FileLoaderManager'
import { Q2DLoader } from './loading/Q2DLoader'
import { VktLoader } from './loading/VktLoader'

/** The public module. It also registers the loaders of 3D packages and 2D drawings. */

export { ErrorHandler } from './core/ErrorHandler'
export { Extension } from './core/Extension'
export { theExtensionManager } from './core/ExtensionManager'
export { ExtensionMixin } from './core/ExtensionMixin'
export { Initializer, type InitializerOptions } from './core/Initializer'
export { NAVIGATION_MODE } from './core/NavigationTools'
export { Viewer3D } from './core/Viewer3D'
export type { ViewerConfig } from './core/ViewerConfig'
export { ViewerState } from './core/ViewerState'
export { DefaultSettings } from './core/viewerSettings'
export { InitParametersSetting } from './engine/engineParts'
export { EventDispatcher, type ViewerEvent } from './foundation/EventDispatcher'
export { FileLoader } from './foundation/FileLoader'
export { FileLoaderManager } from './foundation/FileLoaderManager'
export { Model } from './foundation/Model'
export { isAuthorizationHeaderSet } from './foundation/requestHeaders'
export { runtime } from './foundation/runtime'
export {
  ApplicationScreenModeDelegate,
  NullScreenModeDelegate,
  ScreenMode,
  ScreenModeDelegate,
} from './foundation/ScreenModeDelegate'
export { ScreenModeMixin } from './foundation/ScreenModeMixin'
export { ModelUnits } from './foundation/units'
export { readAhead } from './loading/packageWorkers'
export { Navigation } from './navigation/Navigation'
export { UnifiedCamera } from './navigation/UnifiedCamera'
export { SelectionMode } from './scene/flags'
export { ErrorCodes } from './shared/errorCodes'
export * from './shared/eventNames'
export { KeyCode } from './shared/keyCodes'
export { DefaultHandler } from './tools/DefaultHandler'
export { GestureHandler } from './tools/GestureHandler'
export { HotkeyManager, theHotkeyManager } from './tools/HotkeyManager'
export { OrbitDollyPanTool } from './tools/orbit/OrbitDollyPanTool'
export { ToolController } from './tools/ToolController'
export { ToolInterface } from './tools/ToolInterface'
export { ViewingUtilities } from './tools/ViewingUtilities'

// Importing a single class from its own file does not run these two calls, so a bundler must not
// treat this module as free of side effects. `FileLoaderManager` is imported above as well as
// exported, since a re-export gives no local name to call.
FileLoaderManager.registerFileLoader('vkt', ['vkt'], VktLoader)
FileLoaderManager.registerFileLoader('q2d', ['q2d'], Q2DLoader)
