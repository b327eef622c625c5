/*
 * Joins the core to the interface and the extensions while the module loads, before the code of an
 * importing page runs. The imports and re-exports are evaluated first, then the statements at the
 * end run once, from top to bottom. They set the English texts, fill the slots of the shared
 * `upperFloors` object with parts from `ui` and `extensions`, and enter the extension classes in
 * the shared manager under their ids. The import without names comes first because modules are
 * evaluated in the order of their imports, so its effects are there for those after it.
 */
import './shared/olderBrowsers'
import englishTexts from '../res/locales/en/allstrings.json'
import { theExtensionManager } from './core/ExtensionManager'
import { upperFloors } from './core/upperFloors'
import { AnimationExtension } from './extensions/animation/AnimationExtension'
import { FirstPersonExtension } from './extensions/firstPerson/FirstPersonExtension'
import {
  Collaboration,
  endLiveReviewSession,
  startLiveReviewSession,
} from './extensions/live-review/Collaboration'
import { LiveReviewClient } from './extensions/live-review/LiveReviewClient'
import { MireloExtension } from './extensions/machining/MireloExtension'
import { MeasureExtension } from './extensions/measure/MeasureExtension'
import { NavToolsExtension } from './extensions/navTools/NavToolsExtension'
import { BrakkaOrbitExtension } from './extensions/orbitRing/BrakkaOrbitExtension'
import { RemoteControl } from './extensions/remote/RemoteControl'
import { SectionExtension } from './extensions/section/SectionExtension'
import { setUserName } from './extensions/shared/userName'
import { Simulation } from './extensions/simulation/Simulation'
import { Oculus } from './extensions/vr/Oculus'
import { VRExtension } from './extensions/vr/VRExtension'
import { TarvikExtension } from './extensions/walkTo/TarvikExtension'
import { useEnglishTexts } from './foundation/i18n'
import { ViewerObjectContextMenu } from './ui/panels/ViewerObjectContextMenu'
import { published } from './ui/published'
import { AlertBox } from './ui/widgets/AlertBox'

/** The whole viewer: the plain one of `index.ts`, and everything above the core. */

export * from './index'
export { Document } from './loading/Document'
export { ViewingApplication } from './loading/ViewingApplication'
export { FovTool } from './tools/FovTool'
export { HotGestureTool } from './tools/HotGestureTool'
export { WorldUpTool } from './tools/worldUp/WorldUpTool'
export { GuiViewer3D } from './ui/gui/GuiViewer3D'
export { addToolButton, type ToolButton } from './ui/gui/toolButton'
export { TOOLBAR } from './ui/gui/toolbar'
export { TOOLBAR_CREATED_EVENT } from './ui/gui/toolbarReady'
export { addToolPanel } from './ui/gui/toolPanel'
export { Browser } from './ui/widgets/Browser'
export { BrowserDelegate } from './ui/widgets/BrowserDelegate'
/** Building blocks of the interface, for pages and extensions with one of their own. */
export const UI = published['Kelvoran.Viewing.UI']
/**
 * This is the object that `published` holds, not a copy: what is added to it later shows here too.
 */
export const Extensions = published['Kelvoran.Viewing.Extensions']

export { endLiveReviewSession, startLiveReviewSession }

useEnglishTexts(englishTexts)
upperFloors.errorView = AlertBox
// A function rather than a menu, since no viewer exists yet at this point. Each call builds a new
// menu for the viewer it is given.
upperFloors.createContextMenu = (viewer) => new ViewerObjectContextMenu(viewer)
upperFloors.createLiveReviewClient = (viewer) => new LiveReviewClient(viewer)
upperFloors.setUserName = setUserName
// Registering hands over the class and creates nothing here. Pages name these ids in their
// configuration or in `loadExtension`, so `loadExtension('Kelvoran.Measure')` leads to
// `MeasureExtension`, and a changed id breaks such pages. The manager answers false for an id that
// is taken, and that answer is not read here, so each entry needs an id of its own.
theExtensionManager.registerExtension('Kelvoran.Viewing.Collaboration', Collaboration)
theExtensionManager.registerExtension('Kelvoran.DefaultTools.NavTools', NavToolsExtension)
theExtensionManager.registerExtension('Kelvoran.Mirelo', MireloExtension)
theExtensionManager.registerExtension('Kelvoran.Measure', MeasureExtension)
theExtensionManager.registerExtension('Kelvoran.Viewing.BrakkaOrbit', BrakkaOrbitExtension)
theExtensionManager.registerExtension('Kelvoran.Section', SectionExtension)
theExtensionManager.registerExtension('Kelvoran.FirstPerson', FirstPersonExtension)
theExtensionManager.registerExtension('Kelvoran.Tarvik', TarvikExtension)
theExtensionManager.registerExtension('Kelvoran.Vendrix.Animation', AnimationExtension)
theExtensionManager.registerExtension('Kelvoran.VR', VRExtension)
theExtensionManager.registerExtension('Kelvoran.Viewing.RemoteControl', RemoteControl)
theExtensionManager.registerExtension('Kelvoran.Vendrix.Simulation', Simulation)
theExtensionManager.registerExtension('Kelvoran.Viewing.Oculus', Oculus)
