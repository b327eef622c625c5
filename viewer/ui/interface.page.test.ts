/*
 * Puts the viewer's interface on a real browser page, takes pictures of it and checks sizes and
 * texts. Both tests share one viewer with a sample model, opened once before them and finished
 * after the last, so whatever a test leaves on the page is there for the next. Each test therefore
 * sets its own size first and waits for the viewer to settle before its first picture.
 */
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import englishTexts from '../../res/locales/en/allstrings.json'
import { loadSample, openViewer, settled } from '../../test/fixtures/pageViewer'
import { ErrorHandler } from '../core/ErrorHandler'
import type { Viewer3D } from '../core/Viewer3D'
import { setLanguage } from '../foundation/i18n'
import { UI } from '../full'
import { ErrorCodes } from '../shared/errorCodes'
import icons from './icons/icons.css?raw'
import { RenderOptionsPanel } from './panels/RenderOptionsPanel'
import { ViewerSettingTab } from './panels/settingRows'
import { ViewerSettingsPanel } from './panels/ViewerSettingsPanel'
import { AlertBox } from './widgets/AlertBox'
import { HudMessage } from './widgets/HudMessage'
import { ProgressBar } from './widgets/ProgressBar'

let viewer: Viewer3D

beforeAll(async () => {
  viewer = openViewer()
  await loadSample(viewer, 'house')
})
afterAll(() => viewer.finish())

/**
 * The browser's viewport alone is not enough: the viewer's element gets the same pixels as inline
 * styles, and `resize` comes last so that it finds the new size.
 */
async function resizeTo(width: number, height: number): Promise<void> {
  await page.viewport(width, height)
  Object.assign(viewer.clientContainer.style, { width: `${width}px`, height: `${height}px` })
  viewer.resize()
}

const photograph = (name: string) =>
  page.screenshot({ path: `../../data/pictures/${name}.png`, element: viewer.container })

/** Two bars, one above the other, with all icons that there are. */
function addToolbars(): void {
  // Takes the names from the stylesheet's text, so a new icon joins the picture by itself. Only
  // names of small letters and hyphens match: `.kelv-icon-pan::before` gives `kelv-icon-pan`.
  const names = Array.from(icons.matchAll(/\.(kelv-icon-[a-z-]+)::before/g), ([, name]) => name)
  const { ACTIVE, DISABLED } = UI.Button.State
  // The first 19 icons go into row 0, however many are left into row 1.
  for (const [row, half] of [names.slice(0, 19), names.slice(19)].entries()) {
    const toolbar = new UI.ToolBar(`toolbar${row}`)
    const group = new UI.RadioButtonGroup(`group${row}`)
    const combo = new UI.ComboButton(`combo${row}`)
    combo.setIcon('kelv-icon-camera')
    combo.setToolTip('Camera interactions')
    for (const name of half) {
      const button = new UI.Button(name)
      button.setIcon(name)
      button.setToolTip('Settings')
      group.addControl(button)
      // One pressed and one disabled button bring these two looks into the picture as well.
      if (name === 'kelv-icon-pan') button.setState(ACTIVE)
      if (name === 'kelv-icon-bug') button.setState(DISABLED)
    }
    for (const name of half.slice(0, 3)) {
      const item = new UI.Button(`item-${name}`)
      item.setIcon(name)
      combo.addControl(item)
    }
    group.addControl(combo)
    toolbar.addControl(group)
    viewer.container.append(toolbar.container)
    const { style } = toolbar.container
    // Needs the toolbar in the page already, as an element outside of it has no width to halve.
    style.marginLeft = `${-toolbar.getDimensions().width / 2}px`
    // Row 0 stands 10 pixels above the bottom, row 1 at 10 + 1 * 56 = 66.
    style.bottom = `${10 + row * 56}px`
    if (row === 1) combo.toggleFlyoutVisible()
  }
}

test('a phone shows an error whole, and panels leave the model its half', async () => {
  await resizeTo(375, 700)
  const settings = new ViewerSettingsPanel(viewer, '3d')
  // Registered before the first expectation, so the panel goes even when one fails and does not
  // stand in the next test.
  onTestFinished(() => settings.uninitialize())
  settings.setVisible(true)
  settings.selectTab(ViewerSettingTab.Navigation)
  await settled(viewer)
  await photograph('interface-phone')
  // The panel takes the full width and ends at 636 of 700 pixels, which leaves 64 below it.
  expect(settings.container.getBoundingClientRect()).toMatchObject({ left: 0, width: 375, bottom: 636 })
  const tapped = viewer.container.querySelectorAll('.settings-tabs li, .tabselected, tr, .dockingPanelClose')
  // Rows of tabs that are not displayed measure 0 and are passed over; what can be tapped must be
  // at least 40 pixels high.
  for (const { clientHeight } of tapped) if (clientHeight > 0) expect(clientHeight).toBeGreaterThanOrEqual(40)

  ErrorHandler.reportError(viewer.container, ErrorCodes.NETWORK_FILE_NOT_FOUND)
  await photograph('interface-phone-error')
  const box = viewer.container.querySelector('.alertBox') as HTMLElement
  const { left, right, top, bottom } = box.getBoundingClientRect()
  expect([left >= 0, right <= 375, top >= 0, bottom <= 700]).toEqual([true, true, true, true])
  // Equal heights mean that no part of the message has to be scrolled to.
  expect(box.scrollHeight).toBe(box.clientHeight)
  expect(box.querySelector('.alertBoxText')?.clientWidth).toBeGreaterThan(180)
  AlertBox.dismiss()
})

test('all of the interface stands over a building, and follows the language', async () => {
  await setLanguage('zh-HANS')
  await resizeTo(1000, 720)
  addToolbars()
  const settings = new ViewerSettingsPanel(viewer, '3d')
  settings.setVisible(true)
  settings.selectTab(ViewerSettingTab.Performance)
  settings.container.style.left = '20px'
  const rendering = new RenderOptionsPanel(viewer)
  rendering.setVisible(true)
  new ProgressBar(viewer.container).setPercent(50)
  const none = () => {}
  const message = { msgTitleKey: 'First person', messageKey: 'Enter filter term', buttonText: 'OK' }
  HudMessage.displayMessage(viewer.container, message, none, none, none)
  await settled(viewer)
  await photograph('interface')

  HudMessage.dismiss()
  ErrorHandler.reportError(viewer.container, ErrorCodes.NETWORK_FILE_NOT_FOUND)
  await photograph('interface-error')

  await setLanguage('en')
  // Kept for the end: after a detour through another language the same text must stand here again.
  const english = viewer.container.textContent
  // Another alphabet shows which texts stay behind.
  const table = Object.entries(englishTexts).map(([key, text]) => [
    key,
    String(text).replace(/(?<=^|>)[^<]+/g, '译'),
  ])
  // While the stub stands, each request gets the made-up table, so `ja` needs no real texts.
  // Markup in a text survives: `a <b>c</b>` becomes `译<b>译</b>`.
  vi.stubGlobal('fetch', async () => Response.json(Object.fromEntries(table)))
  await setLanguage('ja')
  vi.unstubAllGlobals()
  // A Latin letter that is left belongs to a text that did not follow the change of language.
  expect(viewer.container.textContent.match(/[a-z]+/gi)).toBeNull()
  await setLanguage('en')
  expect(viewer.container.textContent).toBe(english)
  AlertBox.dismiss()
})
