/*
 * Builds a bare page of buttons and fields on which the app's commands can be tried against a
 * viewer. The elements are made from a list of ids, then the three binders receive one shared and
 * still empty `page`. Once the viewer has started, it is put into that same object, and the sample
 * called office is loaded.
 */
import englishTexts from '../res/locales/en/allstrings.json'
import { ErrorHandler, Initializer, runtime, Viewer3D } from '../viewer'
import { useEnglishTexts } from '../viewer/foundation/i18n'
import { bindCameraCommands } from '../www/Model/commands/cameraCommands'
import type { CommandPage } from '../www/Model/commands/commandPage'
import { bindComponentCommands } from '../www/Model/commands/componentCommands'
import { bindTreeCommands } from '../www/Model/commands/treeCommands'

/** The commands know elements by these ids. Fields begin with "txt". */
const IDS = `
  txt_search button_searchComponent
  bn_getObjTree bn_showAll bn_getSelection bn_getSelectionVisibility bn_getSelectionCount bn_deselect
  bn_clearSelection bn_hideIt bn_show bn_fitIt bn_isolateIt bn_properties
  txt_manSelSet bn_manSelect bn_manToggleSelect bn_manDeselect bn_manHide bn_manShow bn_manToggleVis bn_manIsolate
  bn_manFitToView bn_manProperties
  bn_cameraTop bn_cameraBottom bn_cameraFront bn_cameraBack bn_cameraLeft bn_cameraRight bn_mainView
  bn_setViewFromFile bn_setViewFromViewBox bn_moveCamera bn_rotateCamera bn_lockView bn_unlockView bn_cameraPara
  bn_setBkgdColor bn_Grapscreen`

const strip = document.querySelector('#commands') as HTMLElement
// The list begins with a line break: without `trim`, the split would yield an empty first id and
// so one button too many.
for (const id of IDS.trim().split(/\s+/)) {
  const isField = id.startsWith('txt')
  const made = document.createElement(isField ? 'input' : 'button')
  made.id = id
  // An input has no text of its own to show, so its id becomes its label. A button drops the
  // prefix instead: `bn_showAll` reads "showAll".
  if (isField) made.ariaLabel = id
  else made.textContent = id.replace(/^[a-z]+_/, '')
  strip.append(made)
}

useEnglishTexts(englishTexts)
const page: CommandPage = {}
const viewer = new Viewer3D(document.querySelector('#building') as HTMLElement)
const tree = document.createElement('div')
tree.id = 'myTree'
viewer.container.append(tree)
for (const bind of [bindCameraCommands, bindComponentCommands, bindTreeCommands]) bind(page)

// Where the viewer's own files lie.
runtime.JOV_RESOURCE_ROOT = `${location.origin}/`
Initializer({ env: 'Local' }, async () => {
  const failure = viewer.start()
  if (failure) {
    ErrorHandler.reportError(viewer.container, failure)
    return
  }
  // The binders got this object before the start, so `viewer` is undefined for them up to here,
  // and stays so after a failed start.
  page.viewer = viewer
  const samples: { id: string; file: string }[] = await (await fetch('/models/samples.json')).json()
  const office = samples.find(({ id }) => id === 'office')
  viewer.loadModel(`/models/${office?.file}`, null, undefined, (code, message, status, statusText) =>
    ErrorHandler.reportError(viewer.container, code, message, status, statusText),
  )
})
