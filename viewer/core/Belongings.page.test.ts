/*
 * Loads an extension that puts an overlay, a tool, hotkeys and two listeners into a viewer, then
 * unloads it and checks that each is gone. Both listeners report to one shared mock, whose count
 * is never reset, so the expected numbers are running totals.
 */
import { expect, test, vi } from 'vitest'
import { openViewer } from '../../test/fixtures/pageViewer'
import { PhongMaterial } from '../render/PhongMaterial'
import { ESCAPE_EVENT } from '../shared/eventNames'
import { theHotkeyManager } from '../tools/HotkeyManager'
import { ToolInterface } from '../tools/ToolInterface'
import { Extension } from './Extension'
import { theExtensionManager } from './ExtensionManager'

const heard = vi.fn()

class Ruler extends Extension {
  override load(): boolean {
    this.own.overlay('ruler', new PhongMaterial(), new PhongMaterial())
    const tool = new ToolInterface()
    tool.names = ['ruler']
    this.own.tool(tool)
    this.own.hotkeys('Ruler', [{ keycodes: [77] }])
    this.own.listen(ESCAPE_EVENT, heard)
    addEventListener('resize', heard, { signal: this.own.signal })
    return true
  }
}

test('an extension that has been unloaded has left nothing in its viewer', () => {
  theExtensionManager.registerExtension('Ruler', Ruler)
  const viewer = openViewer()
  // The spies have to be in place before loading, or the names of the overlay's materials would go
  // unrecorded. They still call the real methods.
  const cutMaterials = vi.spyOn(viewer.impl.matman(), 'addMaterialNonHDR')
  const goneMaterials = vi.spyOn(viewer.impl.matman(), 'removeMaterialNonHDR')
  viewer.loadExtension('Ruler')
  const shout = () => {
    viewer.fireEvent(ESCAPE_EVENT)
    dispatchEvent(new Event('resize'))
  }
  shout()
  // One call through the viewer's event and one through the page's; after unloading, the total
  // must stay at 2.
  expect(heard).toHaveBeenCalledTimes(2)

  expect(viewer.unloadExtension('Ruler')).toBe(true)
  shout()
  expect(heard).toHaveBeenCalledTimes(2)
  expect(viewer.impl.overlayScenes.has('ruler')).toBe(false)
  expect(goneMaterials.mock.calls.map(([name]) => name)).toEqual(
    cutMaterials.mock.calls.map(([name]) => name),
  )
  expect(viewer.toolController.getTool('ruler')).toBeUndefined()
  // False means that no set of this id was left to pop.
  expect(theHotkeyManager.popHotkeys('Ruler')).toBe(false)
  // The manager outlives this viewer, so the registration is taken back here.
  theExtensionManager.unregisterExtension('Ruler')
  viewer.finish()
})
