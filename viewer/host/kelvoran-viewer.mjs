/** The library for pages that import it: the same script, and its names as exports. */
import './kelvoran-viewer.js'

// The other files lie beside this one, unless the page has said so before, or says so later.
globalThis.JOV_RESOURCE_ROOT ||= import.meta.url.replace(/[^/]*$/, '')

export const {
  addToolButton,
  addToolPanel,
  Document,
  ErrorCodes,
  ErrorHandler,
  Extension,
  GuiViewer3D,
  Initializer,
  KeyCode,
  ScreenMode,
  SelectionMode,
  theExtensionManager,
  theHotkeyManager,
  ToolInterface,
  UI,
  Viewer3D,
  ViewingApplication,
} = globalThis.Kelvoran.Viewing
