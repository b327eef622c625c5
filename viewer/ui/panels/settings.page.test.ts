/*
 * Tests the settings panels on a live viewer, from the plain tabs and controls up to the link
 * between checkbox, preference and renderer. Each test gets a new viewer with empty local storage.
 * Spies are set after the panels are built, so they count what a click or a changed preference
 * causes and not the set-up.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openViewer } from '../../../test/fixtures/pageViewer'
import type { Viewer3D } from '../../core/Viewer3D'
import { BackgroundPresets } from '../../materials/lightPresets'
import { OptionCheckbox } from '../widgets/OptionCheckbox'
import { RenderOptionsPanel } from './RenderOptionsPanel'
import { SettingsPanel } from './SettingsPanel'
import { ViewerSettingsPanel } from './ViewerSettingsPanel'

let viewer: Viewer3D

beforeEach(() => {
  // Has to come before the viewer is opened, so that it does not start with settings stored by an
  // earlier test.
  localStorage.clear()
  viewer = openViewer()
  // Nobody looks at its pictures here.
  viewer.clientContainer.style.width = viewer.clientContainer.style.height = '50px'
  viewer.resize()
})
afterEach(() => viewer.finish())

/**
 * Reads the locale keys in the order of the page, so the tests do not depend on the language
 * shown.
 */
const captions = (table: string) =>
  Array.from(
    document.querySelectorAll<HTMLElement>(`#${table} [data-i18n]:not([aria-label])`),
    ({ dataset }) => dataset.i18n,
  )

function checkboxOf(panel: ViewerSettingsPanel, caption: string): OptionCheckbox {
  const found = [...panel.controls.values()].find(
    (control) => control instanceof OptionCheckbox && control.caption.dataset.i18n === caption,
  )
  return found as OptionCheckbox
}

test('tabs and controls come and go', () => {
  const panel = new SettingsPanel(viewer.container, 'panel', 'Settings')
  // An id that is taken is refused, and the tab that has it stays.
  expect([panel.addTab('a', 'A'), panel.addTab('a', 'A'), panel.addTab('b', 'B', { width: 500 })]).toEqual([
    true,
    false,
    true,
  ])
  expect(panel.container.style.minWidth).toBe('500px')
  const clicked = vi.fn()
  const link = document.createElement('a')
  const ids = [
    panel.addCheckbox('a', 'one', false, clicked),
    panel.addSlider('b', 'two', 0, 10, 5, clicked),
    panel.addControl('b', link, { caption: 'three', insertAtIndex: 9 }),
    panel.addCheckbox('c', 'none', false, clicked),
  ]
  expect(ids).toEqual([0, 1, 2, null].map((n) => (n === null ? n : `kelv_settings_control_id_${n}`)))
  expect(panel.removeSlider(ids[1] as string)).toBe(true)
  // The slider had number 1, yet the new control gets 3: numbers of removed controls are not given
  // out again.
  expect(panel.addDropDownMenu('b', 'four', ['x'], 0, clicked)).toBe('kelv_settings_control_id_3')
  // An index of 9 lies far past the end; the control simply stands last, and the menu follows it.
  expect(captions('b-table')).toEqual(['three', 'four', 'x'])

  const checkbox = panel.getControl(ids[0] as string) as OptionCheckbox
  checkbox.caption.click()
  expect(clicked.mock.calls).toEqual([[true]])
  // Selecting answers whether something changed, so the second call gives false.
  expect([panel.selectTab('b'), panel.selectTab('b'), panel.isTabSelected('b')]).toEqual([true, false, true])
  // With the first tab gone the second moves from index 1 to 0, and the controls of the removed
  // tab go with it.
  expect([panel.removeTab('a'), panel.removeTab('a'), panel.tabIdToIndex.get('b')]).toEqual([true, false, 0])
  expect(panel.getControl(ids[0] as string)).toBeNull()
  panel.uninitialize()
})

test('a setting is stored, then applied, and follows its preference', () => {
  // Stored before the panel is made, so the checkbox must start from the preference and not from
  // the default.
  viewer.prefs.set('brakkaOrbit', true)
  const panel = new ViewerSettingsPanel(viewer, '3d')
  const quality = vi.spyOn(viewer.impl, 'togglePostProcess')
  expect(checkboxOf(panel, 'Brakka style orbit').checked).toBe(true)
  checkboxOf(panel, 'Ambient shadows').caption.click()
  expect(viewer.prefs.get('ambientShadows')).toBe(false)
  // Exactly one call: storing the value also reaches the checkbox's own listener, but that one
  // only updates what is shown.
  expect(quality.mock.calls).toEqual([[false, true]])

  const ghosting = checkboxOf(panel, 'Ghost hidden objects')
  // Changed through the viewer and not by a click, so the checkbox can only know it from its
  // preference.
  viewer.setGhosting(false)
  expect(ghosting.checked).toBe(false)
  panel.restoreDiv.click()
  expect([ghosting.checked, viewer.impl.showGhosting, viewer.prefs.get('ambientShadows')]).toEqual([
    true,
    true,
    true,
  ])
  // This row has a preference but is none of the viewer's looks, so syncUI has to leave it
  // checked.
  panel.addCheckbox('navigationtab', 'A row of the page', true, () => {}, 'page.row')
  // Switched directly at the renderer, after which syncUI has to bring the checkbox in line.
  viewer.impl.toggleEnvMapBackground(true)
  panel.syncUI()
  expect(checkboxOf(panel, 'Environment map for background').checked).toBe(true)
  expect(checkboxOf(panel, 'A row of the page').checked).toBe(true)
  panel.uninitialize()
})

test('a panel that has gone does nothing when preferences change', () => {
  const old = new ViewerSettingsPanel(viewer, '3d')
  // Kept from before the teardown, so that they can still be looked at afterwards.
  const ghosts = [checkboxOf(old, 'Ghost hidden objects'), checkboxOf(old, 'Progressive model display')]
  // A second panel on the same preferences shows that the first one drops its own listeners and no
  // others.
  const drawing = new ViewerSettingsPanel(viewer, '2d')
  old.uninitialize()
  const setGhosting = vi.spyOn(viewer, 'setGhosting')
  viewer.prefs.set('ghosting', false)
  viewer.prefs.set('progressiveRendering', false)
  expect(ghosts.map(({ checked }) => checked)).toEqual([true, true])
  expect(checkboxOf(drawing, 'Progressive model display').checked).toBe(false)
  // A reset runs the callbacks of bound checkboxes. The drawing's panel has no row for ghosting,
  // so of the two only the old one could call setGhosting.
  viewer.prefs.reset()
  expect(setGhosting).not.toHaveBeenCalled()
  expect(Array.from(drawing.controls.values(), (row) => (row as OptionCheckbox).caption.textContent)).toEqual(
    [
      'Reverse mouse zoom direction',
      'Open properties on select',
      'Left handed mouse setup',
      'Progressive model display',
    ],
  )
  drawing.uninitialize()
})

test('rendering options set the renderer, and show what others have set', () => {
  const panel = new RenderOptionsPanel(viewer)
  const choose = (select: HTMLSelectElement, text: string) => {
    select.selectedIndex = Array.from(select.options).findIndex(({ dataset }) => dataset.i18n === text)
    // Setting selectedIndex from code fires no event, so the change has to be sent by hand.
    select.dispatchEvent(new Event('change'))
  }
  const background = () => panel.bgSelect.dropdownElement.selectedOptions[0].dataset.i18n

  // The custom colours start out equal to those of a named preset, and the list then shows the
  // name.
  viewer.setBackgroundColor(...BackgroundPresets.Custom)
  expect(background()).toBe('Brakka Grey')
  viewer.setBackgroundColor(1, 2, 3, 4, 5, 6)
  // Colours that match no preset are written into the shared Custom entry, which therefore stays
  // changed after this test.
  expect([background(), BackgroundPresets.Custom]).toEqual(['Custom', [1, 2, 3, 4, 5, 6]])
  choose(panel.bgSelect.dropdownElement, 'Midnight')
  expect([background(), viewer.prefs.get('backgroundColorPreset')]).toEqual(['Midnight', '[41,76,120,1,2,3]'])

  choose(panel.toneMapMethod.dropdownElement, 'None')
  expect(panel.exposureBias.sliderElement.disabled).toBe(true)
  choose(panel.toneMapMethod.dropdownElement, 'Canon-Lum')
  expect(panel.exposureBias.sliderElement.disabled).toBe(false)

  // The radius is set past the panel. Changing the intensity there must keep 0.06 and not put back
  // an older radius.
  viewer.impl.renderer().setAOOptions(0.06)
  panel.saoIntensity.stepperElement.value = '2'
  panel.saoIntensity.stepperElement.dispatchEvent(new Event('change'))
  expect([viewer.impl.renderer().getAORadius(), viewer.impl.renderer().getAOIntensity()]).toEqual([0.06, 2])
  panel.saoToggle.caption.click()
  expect([panel.saoRadius.sliderElement.disabled, viewer.prefs.get('ambientShadows')]).toEqual([true, false])
  panel.celToggle.caption.click()
  panel.celToggle.caption.click()
  // Ambient shadows were off before these two clicks; once cel shading has been switched on and
  // off again they are on.
  expect([panel.celToggle.checked, panel.saoToggle.checked]).toEqual([false, true])
  panel.uninitialize()
  // A change after the teardown must not reach the controls of the panel that has gone.
  viewer.setBackgroundColor(9, 9, 9, 9, 9, 9)
})
