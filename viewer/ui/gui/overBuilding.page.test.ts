/*
 * Drives one viewer over a tiny building in a real browser and checks the results by classes,
 * states and measured boxes. The viewer is opened once and shared, so the tests build on one
 * another's leftovers: beforeEach restores the size, hides the docking panels, closes the open
 * menu and clears the selection, but touches neither tools nor language nor hidden objects.
 * Whatever else a test adds, it has to undo itself, which the helpers for panels and tool buttons
 * do through onTestFinished. Much of the toolbar settles after an event or a layout, hence the
 * polling where real keys and pointers are used.
 */
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page as browserPage, cdp, userEvent } from 'vitest/browser'
import { type OpenedModel, openGuiViewer } from '../../../test/fixtures/guiViewer'
import { COARSE, heard } from '../../../test/fixtures/pageViewer'
import { box } from '../../../test/fixtures/tinyPackage'
import { mouse, touch } from '../../../test/hands'
import { setLanguage } from '../../foundation/i18n'
import {
  ApplicationScreenModeDelegate,
  ScreenMode,
  type ScreenModeValue,
} from '../../foundation/ScreenModeDelegate'
import { ToolInterface } from '../../tools/ToolInterface'
import type { SettingsPanel } from '../panels/SettingsPanel'
import { Button } from '../toolbar/Button'
import { AlertBox } from '../widgets/AlertBox'
import { DockingPanel } from '../widgets/DockingPanel'
import { GuiViewer3D } from './GuiViewer3D'
import { addToolButton, type ToolButton } from './toolButton'
import { EXPLODE_BUTTON } from './toolbar'

/** Toolbar, menus and panels over one building. Its picture is no matter here. */

let opened: OpenedModel
let page: HTMLElement
let viewer: GuiViewer3D

/** A page's own full-screen mode: browsers keep the first Escape in a real one for themselves. */
class WholePage extends ApplicationScreenModeDelegate {
  private mode: ScreenModeValue = ScreenMode.kNormal
  override isModeSupported(mode: ScreenModeValue): boolean {
    // Every mode but the real full screen is supported, so a test can go to kFullBrowser and back
    // without the browser stepping in.
    return mode !== ScreenMode.kFullScreen
  }
  override getMode(): ScreenModeValue {
    // A field gets its initial value only after the base constructor has run. A call from in there
    // would still find undefined, and the fallback answers normal for it.
    return this.mode ?? ScreenMode.kNormal
  }
  override doScreenModeChange(_old: ScreenModeValue, mode: ScreenModeValue): void {
    this.mode = mode
  }
}

beforeAll(async () => {
  const parts = [{ mesh: 0, material: 0 }]
  opened = await openGuiViewer(
    'overBuilding',
    {
      meshes: [box([4, 4, 4])],
      materials: [{ color: [0.8, 0.8, 0.8] }],
      objects: [{ name: 'Building' }, ...['One', 'Two'].map((name) => ({ name, parent: 1, parts }))],
    },
    COARSE,
  )
  ;({ page, viewer } = opened)
  // Set before any test runs, so that the screen mode changed in the Escape test is the one
  // WholePage keeps.
  viewer.setScreenModeDelegate(WholePage)
  viewer.setQualityLevel(false, false)
  viewer.setGroundShadow(false)
})

beforeEach(async () => {
  await browserPage.viewport(1000, 700)
  // Leaves free page around the viewer: 40 px above it and about 100 px of the 1000 px beside it.
  // The point 950,20 that several tests use therefore lies outside the viewer.
  page.style.cssText = 'width:900px;height:600px;margin-top:40px'
  // Listening starts before resize is called, otherwise an event fired during the call would be
  // missed and the wait would never end.
  const resized = heard(viewer, 'viewerResize')
  viewer.resize()
  await resized
  for (const panel of viewer.dockingPanels) panel.setVisible(false)
  viewer.openMenu.close()
  viewer.clearSelection()
})

afterAll(() => opened.close())

/** Until the test ends. */
function addPanel(id: string): DockingPanel {
  // The id also serves as the title. The caller has to show the panel.
  const panel = new DockingPanel(viewer.container, id, id)
  viewer.addPanel(panel)
  onTestFinished(() => {
    viewer.removePanel(panel)
    panel.uninitialize()
  })
  return panel
}

// Opens eight things at once, then counts that eight presses end them one by one.
test('Escape closes one thing at a time, what came last first', async () => {
  const [first, second] = ['one', 'two'].map(addPanel)
  for (const panel of [first, second] as DockingPanel[]) {
    // Tells the viewer about each showing. Panel one shows before panel two, which is why two is
    // expected to close first.
    panel.addVisibilityListener((isVisible) => isVisible && viewer.onPanelVisible(panel))
    panel.setVisible(true)
  }
  const root = viewer.impl.model?.getRootId() as number
  viewer.setScreenMode(ScreenMode.kFullBrowser)
  // One object is hidden and another one selected, so that both conditions hold at once and can
  // end separately.
  viewer.hide(root + 1)
  viewer.select(root + 2)
  viewer.setActiveNavigationTool('pan')
  viewer.showRenderingOptions(true)
  AlertBox.displayError(viewer.container, 'img-unsupported', 'Title', 'Text', [])
  // The entries stand in the order in which the presses should end them, not in the order in which
  // they were opened. A new entry belongs at the place where Escape should reach it.
  const state = () => [
    viewer.renderoptions?.isVisible(),
    viewer.getActiveNavigationTool() === 'pan',
    viewer.getSelectionCount() > 0,
    !viewer.areAllVisible(),
    document.querySelector('.alertBox') !== null,
    second?.isVisible(),
    first?.isVisible(),
    viewer.getScreenMode() !== ScreenMode.kNormal,
  ]
  const open = state()
  expect(open).toEqual(Array(8).fill(true))
  for (let step = 0; step < 8; step++) {
    // The event is fired on the viewer itself, without a key, and the state is read straight
    // afterwards. The viewer must therefore have dealt with it by the time the call returns.
    viewer.fireEvent('escape')
    open[step] = false
    // Comparing the whole list also catches a press that ends too much. After the first press it
    // must read false and then seven times true.
    expect(state(), `after press ${step + 1}`).toEqual(open)
  }
})

test.each(['modelStructureTool', 'propertiesTool', 'renderOptionsTool'])(
  'the button %s tells whether its panel shows',
  async (id) => {
    const button = document.querySelector<HTMLElement>(`#toolbar-${id}`) as HTMLElement
    const isActive = () => button.classList.contains('active')
    expect(isActive()).toBe(false)
    button.click()
    expect(isActive()).toBe(true)
    // Hides the panel past its button, to show that the button follows the panel and not just its
    // own clicks. beforeEach has hidden all docking panels, so the first visible one is the one
    // just opened.
    viewer.dockingPanels.find((panel) => panel.isVisible())?.setVisible(false)
    expect(isActive()).toBe(false)
  },
)

test('a menu makes way for the next one, and Escape closes it before anything else', async () => {
  // Something is selected only so that the end of the test can show that three presses of Escape
  // went to the menus and none reached the selection.
  viewer.select((viewer.impl.model?.getRootId() as number) + 1)
  const menus = ['.explode-submenu', '#toolbar-cameraSubmenuToolSubMenu', '#toolbar-settingsToolSubmenu']
  // Answers the selectors of the visible menus in the order of the list, whatever the order of
  // opening. A menu hidden by visibility alone counts as closed too.
  const open = () =>
    menus.filter((menu) => page.querySelector(menu)?.checkVisibility({ visibilityProperty: true }))
  const [slider, flyOut, settings] = menus
  // Keys go to where the pointer is.
  await mouse.move(100, 200)
  // Opening the settings closes the fly-out of the camera button, while the slider of the explode
  // tool may stay beside a menu. Hence two of the three remain.
  for (const name of ['explodeTool', 'cameraSubmenuTool', 'settingsTool']) buttonOf(name).click()
  await expect.poll(open).toEqual([slider, settings])
  await userEvent.keyboard('{Escape}')
  await expect.poll(open).toEqual([slider])
  buttonOf('cameraSubmenuTool').click()
  await expect.poll(open).toEqual([slider, flyOut])
  await userEvent.keyboard('{Escape}')
  await expect.poll(open).toEqual([slider])
  await userEvent.keyboard('{Escape}')
  await expect.poll(open).toEqual([])
  expect([isLit('settingsTool'), isLit('explodeTool'), viewer.getSelectionCount()]).toEqual([false, false, 1])

  // In older browsers nothing of the viewer lies over the rest of the page.
  page.style.contain = 'layout'
  buttonOf('cameraSubmenuTool').click()
  await expect.poll(open).toEqual([flyOut])
  // With layout containment the page element also confines fixed descendants, so no layer of the
  // viewer can catch a press out here. The menu has to close all the same.
  await mouse.press(950, 20)
  await mouse.release(950, 20)
  await expect.poll(open).toEqual([])
})

/** A button for a tool that does nothing, unless the viewer has one of that name. */
function addTool(name: string, about: Partial<ToolButton> = {}): () => void {
  const { toolController } = viewer
  // The tool stays registered when the button goes, so a later test that asks for the same name
  // gets the one from before.
  if (!toolController.getTool(name)) {
    toolController.registerTool(Object.assign(new ToolInterface(), { names: [name] }))
  }
  // The given record is spread last and can replace the icon, the tool or even the id.
  const remove = addToolButton(viewer, { id: `toolbar-${name}`, icon: 'kelv-icon-pan', tool: name, ...about })
  // A test may also call the returned function itself. It then runs a second time at the end and
  // has to bear that.
  onTestFinished(remove)
  return remove
}
/**
 * Null when there is no such button, in spite of the cast. The check after a removal relies on it.
 */
const buttonOf = (name: string) => page.querySelector(`#toolbar-${name}`) as HTMLElement
const isLit = (name: string) => buttonOf(name).classList.contains('active')

test('tools that don’t go together switch each other off', async () => {
  addTool('pan', { group: 'navTools', beside: [EXPLODE_BUTTON] })
  addTool('ruler', { beside: [] })
  addTool('knife', { beside: [] })
  addTool('lamp')
  const names = ['pan', 'ruler', 'knife', 'explodeTool', 'lamp']
  // What may stay lit when the named tool is switched on second; for the others that is just the
  // lamp. The lamp has no list of its own, so endOthers neither ends it nor lets it end anything.
  // Pan names the explode button: explode, then pan leaves both lit, but pan, then explode leaves
  // only explode.
  const stay: Record<string, string[]> = { pan: ['explodeTool', 'lamp'], lamp: names }
  for (const second of names) {
    for (const first of names) {
      if (first === second) continue
      buttonOf(first).click()
      buttonOf(second).click()
      const wanted = names.filter(
        (name) => name === second || (name === first && (stay[second] ?? ['lamp']).includes(first)),
      )
      expect(names.filter(isLit), `${first}, then ${second}`).toEqual(wanted)
      // A second click switches off what is still lit, so that each of the twenty ordered pairs
      // starts with all five buttons dark.
      for (const name of wanted) buttonOf(name).click()
    }
  }
})

test('a button follows its tool, whoever started it, and Escape ends it', async () => {
  const remove = addTool('ruler')
  const { toolController } = viewer
  // Started past the button, which must light up nevertheless.
  toolController.activateTool('ruler')
  expect(isLit('ruler')).toBe(true)
  viewer.select((viewer.impl.model?.getRootId() as number) + 1)
  // Keys go to where the pointer is.
  await mouse.move(100, 200)
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => isLit('ruler')).toBe(false)
  expect(toolController.isToolActive('ruler')).toBe(false)
  // The press was used up by the tool, so the selection made before it is still there.
  expect(viewer.getSelectionCount()).toBe(1)
  // While the controller is locked a click can't start the tool, and the button must not light up
  // as if it had.
  toolController.setIsLocked(true)
  buttonOf('ruler').click()
  expect(isLit('ruler')).toBe(false)
  toolController.setIsLocked(false)
  remove()
  expect(buttonOf('ruler')).toBe(null)
})

test('each cause hides a button by itself', async () => {
  // The limit is exclusive: at 740 the button is hidden, at 741 it shows.
  addTool('pan', { group: 'navTools', widerThan: 740, action: 'pan' })
  const pan = viewer.navTools.getControl('toolbar-pan') as Button
  // Fits the toolbar to the given width first, then measures. An element that isn't displayed has
  // an offsetWidth of 0.
  const isShown = (width = 741) => {
    viewer.updateToolbarButtons(width, 600)
    return buttonOf('pan').offsetWidth > 0
  }
  expect([isShown(740), isShown()]).toEqual([false, true])
  const causes: ((hides: boolean) => unknown)[] = [
    (hides) => pan.setVisible(!hides),
    (hides) => viewer.navTools.setCollapsed(hides),
    (hides) => viewer.navigation.setIsLocked(hides),
  ]
  for (const cause of causes) {
    cause(true)
    // Tells the other two causes to show the button while this one still hides it. If they shared
    // one flag, the last call would win and the button would appear.
    for (const other of causes) if (other !== cause) other(false)
    expect(isShown()).toBe(false)
    cause(false)
    expect(isShown()).toBe(true)
  }
})

test('a tool that was started on a wide screen can be ended on a narrow one', async () => {
  addTool('ruler', { widerThan: 700 })
  // At 375 px the button is under its limit of 700 and would be hidden. A running tool keeps it in
  // view, since there would be no button to end it with otherwise, and once ended it disappears.
  page.style.width = '375px'
  const isShown = () => buttonOf('ruler').offsetWidth > 0
  viewer.toolController.activateTool('ruler')
  expect(isShown()).toBe(true)
  buttonOf('ruler').click()
  expect(isShown()).toBe(false)
})

test('panels stay inside the viewer and above its toolbar', async () => {
  const panel = addPanel('tall')
  Object.assign(panel.container.style, { height: '900px', width: '300px', left: '700px', top: '20px' })
  panel.setVisible(true)
  // Lifts the limit on the height, so that the 900 px really apply and resizePanels has something
  // to cut.
  panel.container.style.maxHeight = 'none'
  // Narrower than the 900 px of the page, which shows that the given size counts and not the
  // measured one: a panel 300 wide at 700 has to move to 800 - 300 = 500.
  const dimensions = { width: 800, height: 600 }
  viewer.resizePanels({ dimensions })
  const toolbar = viewer.toolbar?.container as HTMLElement
  const taken = viewer.container.clientHeight - toolbar.offsetTop
  expect(panel.container.offsetHeight).toBe(600 - taken)
  expect([panel.container.offsetLeft, panel.container.offsetTop]).toEqual([500, 0])
  // The room taken by the toolbar must not be subtracted from the caller's own object.
  expect(dimensions.height).toBe(600)

  panel.container.style.height = '900px'
  panel.container.style.maxHeight = 'none'
  // Without a given size the viewer's own box counts, so the lower edge of the panel has to meet
  // the toolbar exactly.
  viewer.resizePanels()
  expect(panel.container.getBoundingClientRect().bottom).toBe(toolbar.getBoundingClientRect().top)
})

test('two fingers that land on the toolbar don’t zoom the page', async () => {
  const { left, top } = page.querySelector('.kelv-toolbar')!.getBoundingClientRect()
  const [x, y] = [left + 100, top + 20]
  // The fingers land 40 px apart and spread to 290 px, which would enlarge a page that reacts to
  // pinching.
  await touch(`${x},${y} ${x + 40},${y} | > ${x - 90},${y} ${x + 200},${y} | up`)
  // The test runs in a frame, while the zoom belongs to the outermost page.
  expect(window.top?.visualViewport?.scale).toBe(1)
})

test('a panel lies over the toolbar, the one that was touched last over the others, and an open menu over all', async () => {
  const choices = ['first', 'second'].map((id) => ({ id, icon: 'kelv-icon-box' }))
  onTestFinished(
    addToolButton(viewer, { id: 'toolbar-cut', icon: 'kelv-icon-box', isFirst: true, beside: [], choices }),
  )
  buttonOf('explodeTool').click()
  onTestFinished(() => buttonOf('explodeTool').click())
  const [panel, other] = ['all', 'other'].map(addPanel) as [DockingPanel, DockingPanel]
  for (const { container } of [panel, other]) container.style.resize = 'none'
  panel.setVisible(true)
  other.setVisible(true)
  // The first panel fills the viewer and the other one covers part of it from 300 px down, so the
  // point 100,400 lies in both and tells which is in front.
  Object.assign(panel.container.style, { width: '100%', height: '100%' })
  Object.assign(other.container.style, { left: '0', top: '300px' })
  const isInFront = ({ container }: DockingPanel, x: number, y: number) =>
    container.contains(document.elementFromPoint(x, y))
  const { left, top } = buttonOf('cut').getBoundingClientRect()
  expect([isInFront(panel, left + 20, top + 20), isInFront(other, 100, 400)]).toEqual([true, true])
  // This point is above the upper edge of the other panel, so the tap can only meet the first one
  // and raise it.
  await touch('600,200 | up')
  // A mouse also raises what it points at.
  await mouse.move(950, 20)
  expect(isInFront(panel, 100, 400)).toBe(true)
  buttonOf('cut').click()
  for (const choice of buttonOf('cut').querySelectorAll('.kelv-button')) {
    const { left, top } = choice.getBoundingClientRect()
    // The topmost element at that point has to belong to the choice itself. Being visible wouldn't
    // be enough, as the full-size panel could still cover it.
    expect(choice.contains(document.elementFromPoint(left + 20, top + 20))).toBe(true)
  }
  panel.container.click()
  // 60 px above the button, where the open menu had its place, the panel is on top again.
  expect(isInFront(panel, left + 20, top - 60)).toBe(true)
})

test('beside a panel that covers half of it, the toolbar tells what its buttons are', async () => {
  const panel = addPanel('low')
  panel.setVisible(true)
  const button = buttonOf('settingsTool')
  const tip = button.querySelector('.kelv-control-tooltip') as HTMLElement
  // Else nothing finds it.
  tip.style.pointerEvents = 'auto'
  const { left, top } = button.getBoundingClientRect()
  const height = top - page.getBoundingClientRect().top
  // Puts the panel from the top of the viewer down to the upper edge of the button, over the place
  // where the tooltip appears.
  Object.assign(panel.container.style, { left: `${left - 100}px`, top: '0', height: `${height}px` })
  await expect
    .poll(async () => {
      // Measured anew on each try, so that the pointer still finds the button if the toolbar has
      // moved meanwhile.
      const { left, top } = button.getBoundingClientRect()
      await mouse.move(left + 20, top + 20)
      const { x, y } = tip.getBoundingClientRect()
      return document.elementFromPoint(x + 5, y + 5)
    })
    .toBe(tip)
})

test('a screen reader has a name for all that can be used, also in the second viewer of a page', async () => {
  const place = document.createElement('div')
  place.style.cssText = 'width:900px;height:600px'
  document.body.append(place)
  const second = new GuiViewer3D(place)
  onTestFinished(() => {
    second.finish()
    place.remove()
  })
  second.start()
  second.createUI('3d')
  for (const gui of [viewer, second]) {
    gui.showModelStructurePanel(true)
    gui.showRenderingOptions(true)
    gui.showViewer3dOptions(true)
    gui.getPropertyPanel(true)?.setVisible(true)
    // Opens the slider and the settings menu as well, since a search by role passes over hidden
    // elements.
    for (const id of ['explodeTool', 'settingsTool']) {
      gui.container.querySelector<HTMLElement>(`#toolbar-${id}`)?.click()
    }
    const controls = browserPage.elementLocator(gui.container)
    for (const role of ['button', 'checkbox', 'combobox', 'searchbox', 'slider', 'spinbutton']) {
      // Guards the next check: without a single control of that role, the empty list of nameless
      // ones would prove nothing.
      expect(controls.getByRole(role).elements().length, role).toBeGreaterThan(0)
      expect(controls.getByRole(role, { name: /^$/ }).elements(), role).toEqual([])
    }
    // One for each of the four panels opened above.
    expect(controls.getByRole('button', { name: 'Close' }).elements()).toHaveLength(4)
    expect(controls.getByRole('checkbox', { name: 'Ambient shadows' }).elements()).toHaveLength(1)
  }
})

test('Tab reaches the toolbar, and Enter or the space bar presses its buttons', async () => {
  const button = viewer.container.querySelector('#toolbar-modelStructureTool')
  viewer.canvas.focus()
  // Stops as soon as the focus is in the button. The limit of 30 keeps a toolbar that can't be
  // reached from looping without end; the checks below then fail.
  for (let i = 0; i < 30 && !button?.contains(document.activeElement); i++) await userEvent.tab()
  for (const [key, isOpen] of [
    ['{Enter}', true],
    [' ', false],
  ] as const) {
    await userEvent.keyboard(key)
    expect(viewer.modelstructure?.isVisible()).toBe(isOpen)
  }
})

test('a menu that opens when pointed at is also there for keys', async () => {
  // Takes the pointer away from the debug button, so that only the keys can open its menu.
  await userEvent.hover(viewer.canvas)
  page.querySelector<HTMLElement>('#toolbar-debugTool > .kelv-button-icon')?.focus()
  const menu = page.querySelector('#toolbar-debugToolSubmenu') as HTMLElement
  await userEvent.keyboard('{Enter}{Tab}{Tab}')
  expect(menu.contains(document.activeElement)).toBe(true)
  await userEvent.keyboard('{Escape}')
  expect(menu.classList.contains('kelv-hidden')).toBe(true)
})

test('menus stay inside the viewer and above the toolbar', async () => {
  const edges = (selector: string) => (page.querySelector(selector) as HTMLElement).getBoundingClientRect()
  for (const [width, height, tool] of [
    [760, 600, 'debugTool'],
    [760, 150, 'settingsTool'],
    [340, 350, 'settingsTool'],
  ] as const) {
    Object.assign(page.style, { width: `${width}px`, height: `${height}px` })
    const resized = heard(viewer, 'viewerResize')
    viewer.resize()
    await resized
    const [area, menu] = [edges('.kelv-viewing-viewer'), edges(`#toolbar-${tool}Submenu`)]
    // Distances to the left, upper and right edge; the lower one is compared with the toolbar
    // instead. No menu is opened here, so a closed one must keep its box, or the numbers would
    // mean nothing.
    const room = [menu.left - area.left, menu.top - area.top, area.right - menu.right]
    expect(Math.min(...room), `${tool} in ${width} x ${height}`).toBeGreaterThanOrEqual(8)
    expect(menu.bottom).toBeLessThanOrEqual(edges('.kelv-toolbar').top)
    const lists = [...page.querySelectorAll(`#toolbar-${tool}Submenu select`)]
    for (const list of lists) expect(list.getBoundingClientRect().right).toBeLessThan(menu.right)
  }
})

test('the settings menu follows the language and the light in use', async () => {
  await setLanguage('zh-HANS')
  const openMenu = () =>
    userEvent.click(viewer.settingsTools.getControl('toolbar-settingsTool')?.container as Element)
  // Looked up on each call, because a change of language replaces the element.
  const menu = () => document.querySelector('#toolbar-settingsToolSubmenu') as HTMLElement
  await openMenu()
  viewer.setLightPreset(7)
  await setLanguage('en')
  const button = viewer.settingsTools.getControl('toolbar-settingsTool') as Button
  // The menu was open when the language changed. Its successor starts closed, and the button must
  // not stay lit for a menu that has gone.
  expect([menu().classList.contains('kelv-hidden'), button.getState()]).toEqual([true, Button.State.INACTIVE])
  await openMenu()
  expect(menu().textContent).toContain('Performance and appearance settings')
  expect(menu().querySelector('select')?.selectedIndex).toBe(7)
  const languages = document.querySelector('#selectMenu_Language') as HTMLSelectElement
  expect(languages.selectedOptions[0]?.textContent).toBe('English')
})

test('host pages add rows to menus, one for a preference by its name', async () => {
  const menu = document.querySelector('#toolbar-debugToolSubmenu') as HTMLElement
  const onChange = vi.fn()
  viewer.setGhosting(false)
  const box = viewer.addOptionToggle(menu, 'Ghosts', true, onChange, 'ghosting')
  // The stored preference wins over the default of true that was passed in.
  expect(box.checked).toBe(false)
  viewer.setGhosting(true)
  expect(box.checked).toBe(true)
  box.click()
  // Only the click is reported. The change through setGhosting moved the tick without calling
  // back.
  expect(onChange.mock.calls).toEqual([[false]])

  const statistics = () => menu.querySelectorAll('[data-i18n="Model statistics"]')
  statistics()[0]?.parentElement?.remove()
  viewer.initModelStats()
  // The row is removed first, then asked for twice; a second call must not add a second row.
  viewer.initModelStats()
  expect(statistics()).toHaveLength(1)
})

test('on a phone that lies on its side, the settings menu leads to a panel with room for its rows', async () => {
  const asPhone = (enabled: boolean) => cdp().send('Emulation.setTouchEmulationEnabled', { enabled })
  await browserPage.viewport(700, 375)
  // 48 px less than the window, as with 175 and 127 further down, which leaves room for the top
  // margin of 40.
  page.style.height = '327px'
  await asPhone(true)
  try {
    viewer.settingsTools.getControl('toolbar-settingsTool')?.container.click()
    const menu = document.querySelector('#toolbar-settingsToolSubmenu') as HTMLElement
    expect(menu.classList.contains('kelv-hidden')).toBe(false)
    ;(menu.lastElementChild as HTMLElement).click()
    expect(menu.classList.contains('kelv-hidden')).toBe(true)
    const panel = viewer.getSettingsPanel() as SettingsPanel
    expect(panel.scrollContainer.clientHeight).toBeGreaterThan(100)
    viewer.showModelStructurePanel(true)
    const row = document.querySelector('.modelStructurePanel header') as HTMLElement
    // A finger's width.
    expect(row.offsetHeight).toBeGreaterThanOrEqual(40)
    // What the keyboard leaves while somebody types into the panel.
    await browserPage.viewport(700, 175)
    page.style.height = '127px'
    const { left, top } = row.getBoundingClientRect()
    expect(row.contains(document.elementFromPoint(left + 60, top + 15))).toBe(true)
  } finally {
    // The emulation belongs to the browser page and not to the test, so it has to end even when a
    // check fails.
    await asPhone(false)
  }
})
