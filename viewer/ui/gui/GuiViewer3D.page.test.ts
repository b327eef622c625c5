import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page as browserPage, cdp, userEvent } from 'vitest/browser'
import { heard, settled } from '../../../test/fixtures/pageViewer'
import { takeFullscreenAway } from '../../../test/fixtures/takeFullscreenAway'
import { mouse, touch } from '../../../test/hands'
import { setLanguage } from '../../foundation/i18n'
import {
  ApplicationScreenModeDelegate,
  ScreenMode,
  type ScreenModeValue,
} from '../../foundation/ScreenModeDelegate'
import { Matrix4, Vector3 } from '../../foundation/three'
import '../../full'
import { ToolInterface } from '../../tools/ToolInterface'
import type { SettingsPanel } from '../panels/SettingsPanel'
import { Button } from '../toolbar/Button'
import { AlertBox } from '../widgets/AlertBox'
import { DockingPanel } from '../widgets/DockingPanel'
import { GuiViewer3D, sceneKindOf } from './GuiViewer3D'
import { addToolButton, type ToolButton } from './toolButton'
import { EXPLODE_BUTTON } from './toolbar'

let page: HTMLElement
let viewer: GuiViewer3D

/** A page's own full-screen mode: browsers keep the first Escape in a real one for themselves. */
class WholePage extends ApplicationScreenModeDelegate {
  private mode: ScreenModeValue = ScreenMode.kNormal
  override isModeSupported(mode: ScreenModeValue): boolean {
    return mode !== ScreenMode.kFullScreen
  }
  override getMode(): ScreenModeValue {
    return this.mode ?? ScreenMode.kNormal
  }
  override doScreenModeChange(_old: ScreenModeValue, mode: ScreenModeValue): void {
    this.mode = mode
  }
}

function openViewer(width = 900): void {
  localStorage.clear()
  document.body.style.cssText = 'margin:0'
  page = document.createElement('div')
  page.style.cssText = `width:${width}px;height:600px;margin-top:40px`
  document.body.append(page)
  viewer = new GuiViewer3D(page, {
    screenModeDelegate: WholePage,
    // They have tests of their own, and buttons.
    disabledExtensions: { measure: true, section: true },
  })
  expect(viewer.start()).toBe(0)
  // What counts here lies over the picture.
  viewer.setQualityLevel(false, false)
  viewer.setGroundShadow(false)
}

beforeEach(async () => {
  await browserPage.viewport(1000, 700)
  openViewer()
})
afterEach(async () => {
  viewer.finish()
  page.remove()
  await browserPage.viewport(375, 700)
})

async function load(file: string, options: object | null = null): Promise<void> {
  const complete = Promise.all([heard(viewer, 'geometryLoaded'), heard(viewer, 'propertyDbLoaded')])
  await new Promise<void>((resolve, reject) => {
    viewer.loadModel(`/data/models/${file}`, options, resolve, (code, text) =>
      reject(new Error(`${code} ${text}`)),
    )
  })
  await complete
}

/** Ids of the buttons from left to right. */
const buttons = () =>
  [...(viewer.toolbar?.container.querySelectorAll('.kelv-button') ?? [])].map(({ id }) =>
    id.slice('toolbar-'.length),
  )

const FOR_3D = [
  'orbitTools',
  'freeOrbitTool',
  'orbitTool',
  'panTool',
  'zoomTool',
  'firstPersonTool',
  'cameraSubmenuTool',
  'fitToViewTool',
  'focalLengthTool',
  'rollTool',
  'explodeTool',
  'modelStructureTool',
  'propertiesTool',
  'settingsTool',
  'renderOptionsTool',
  'fullscreenTool',
  'debugTool',
]
const FOR_2D = [
  'panTool',
  'zoomTool',
  'cameraSubmenuTool',
  'fitToViewTool',
  'rollTool',
  'layersTool',
  'propertiesTool',
  'settingsTool',
  'fullscreenTool',
  'debugTool',
]

test('one viewer shows a building, a drawing and the next building, each with its own interface', async () => {
  const filled = vi.fn()
  viewer.addEventListener('toolbarCreated', filled)
  for (const [file, wanted, tool] of [
    ['house.vkt', FOR_3D, 'orbit'],
    ['officePlan/floor.q2d', FOR_2D, 'pan'],
    ['house.vkt', FOR_3D, 'orbit'],
  ] as const) {
    await load(file)
    expect(buttons()).toEqual(wanted)
    expect(viewer.getDefaultNavigationToolName()).toBe(tool)
    viewer.tearDown()
    // Between two documents nothing of this finds anything to do.
    viewer.setGhosting(true)
    viewer.resize()
    viewer.fireEvent('reset')
    viewer.showModelStructurePanel(false)
    expect([viewer.toolbar, viewer.dockingPanels]).toEqual([null, []])
    viewer.setUp(viewer.config)
  }
  expect(filled).toHaveBeenCalledTimes(3)
})

test('when the first of two models goes, the structure shows the other one', async () => {
  await load('house.vkt')
  viewer.showModelStructurePanel(true)
  await load('static.vkt')
  const firstRow = () => viewer.modelstructure?.scrollContainer.querySelector('label')?.textContent
  expect(firstRow()).toContain('Sample house')
  viewer.impl.unloadModel(viewer.impl.model!)
  await expect.poll(firstRow).toContain('Cantilever')
})

test.each([
  ['the building', ['house.vkt', 'officePlan/floor.q2d']],
  ['the plan', ['officePlan/floor.q2d', 'house.vkt']],
])('a plan in a building leaves it all its tools, also when %s came first', async (_, files) => {
  // The plan floats above the house.
  const placementTransform = new Matrix4().makeScale(0.1, 0.1, 0.1).setPosition(-10, -30, 20)
  for (const file of files) {
    await load(file, file.endsWith('q2d') ? { placementTransform, modelSpace: true } : null)
    if (file === files[0])
      addToolButton(viewer, { id: 'toolbar-lamp', icon: 'kelv-icon-plus', isFor3D: true })
  }
  expect(buttons()).toEqual(expect.arrayContaining([...FOR_3D, 'layersTool', 'lamp']))
  viewer.setCutPlanes([{ x: 0, y: 0, z: 1, w: -100 }])
  expect(viewer.getCutPlanes()).toHaveLength(1)

  const lookAt = async (target: Vector3, from: Vector3) => {
    viewer.navigation.setView(from.add(target), target)
    await settled(viewer)
    const { x, y } = viewer.worldToClient(target)
    const place = [x, y + viewer.canvas.getBoundingClientRect().top] as const
    await mouse.press(...place)
    await mouse.release(...place)
    const [picked] = viewer.getAggregateSelection()
    await mouse.press(...place, { button: 'right' })
    await mouse.release(...place, { button: 'right' })
    const menu = Array.from(page.querySelectorAll('.menuItem'), (item) => item.getAttribute('data-i18n'))
    viewer.contextMenu?.hide()
    return { isPlan: picked?.model.is2d(), dbIds: picked?.selection, menu }
  }
  const room = new Vector3(134, 315, 0).applyMatrix4(placementTransform)
  expect(await lookAt(room, new Vector3(0, -5, 30))).toEqual({
    isPlan: true,
    dbIds: [1],
    menu: ['Show All Layers', 'Clear Selection'],
  })
  const house = viewer.impl.model?.getBoundingBox()?.getCenter(new Vector3()) as Vector3
  const wall = await lookAt(house, new Vector3(0, -30, 3))
  expect(wall).toMatchObject({ isPlan: false, menu: expect.arrayContaining(['Isolate', 'Hide Selected']) })
  viewer.getPropertyPanel(true)?.setVisible(true)
  await expect.poll(() => page.querySelectorAll('.propertyName').length).toBeGreaterThan(0)
})

test('a load that fails leaves an interface that the next one can use', async () => {
  const failed = (file: string) =>
    new Promise((resolve) => viewer.loadModel(`/data/models/${file}`, null, undefined, resolve))
  await failed('missing.vkt')
  expect(buttons()).toEqual(FOR_3D)
  await failed('missing.q2d')
  expect(buttons()).toEqual(FOR_2D)
  expect(viewer.loadModel('plan.dwg', null)).toBe(false)
  await load('house.vkt')
  expect(buttons()).toEqual(FOR_3D)
})

test('while a building is on its way, its two buttons in the corner stand side by side', () => {
  viewer.createUI('3d')
  const [home, info] = ['.homeViewWrapper', '.infoButton'].map((button) =>
    (page.querySelector(button) as HTMLElement).getBoundingClientRect(),
  )
  expect(home.right).toBeLessThanOrEqual(info.left)
})

test('a page that comes back shows building and cube again', async () => {
  await load('house.vkt')
  await settled(viewer)
  const draw = vi.spyOn(WebGL2RenderingContext.prototype, 'drawElements')
  const drawn = () => new Set((draw.mock.contexts as WebGL2RenderingContext[]).map(({ canvas }) => canvas))
  // Programs are rehearsed once they are linked, which may take its time.
  const drawnInRest = async () => {
    draw.mockClear()
    await settled(viewer)
    return drawn().size
  }
  await expect.poll(drawnInRest).toBe(0)
  dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true }))
  await expect.poll(drawn).toEqual(new Set(page.querySelectorAll('canvas')))
  draw.mockRestore()
})

test('a phone without full screen gets no button for it', () => {
  viewer.setScreenModeDelegate()
  const bringBack = takeFullscreenAway()
  viewer.createUI('3d')
  bringBack()
  expect(buttons()).toContain('settingsTool')
  expect(buttons()).not.toContain('fullscreenTool')
})

test('a viewer that has not started tells so to whoever loads a model', () => {
  const onError = vi.fn()
  new GuiViewer3D(page).loadModel('/data/models/house.vkt', null, undefined, onError)
  expect(onError).toHaveBeenCalledWith(1, 'The viewer has not started, or it has ended.')
})

test.each([
  ['plan.Q2D', null, '2d'],
  ['a.q2d/b.vkt', null, '3d'],
  ['plan.q2d?v=2', { fileLoader: class {} }, '2d'],
  ['house.vkt', { fileLoader: class {} }, '3d'],
])('%s is shown as %s says', (url, options, kind) => {
  expect(sceneKindOf(url, options as never)).toBe(kind)
})

test('Escape closes one thing at a time, what came last first', async () => {
  await load('house.vkt')
  const [first, second] = ['one', 'two'].map((id) => new DockingPanel(viewer.container, id, id))
  for (const panel of [first, second] as DockingPanel[]) {
    viewer.addPanel(panel)
    panel.addVisibilityListener((isVisible) => isVisible && viewer.onPanelVisible(panel))
    panel.setVisible(true)
  }
  const root = viewer.impl.model?.getRootId() as number
  viewer.setScreenMode(ScreenMode.kFullBrowser)
  viewer.hide(root + 1)
  viewer.select(root + 2)
  viewer.setActiveNavigationTool('pan')
  viewer.showRenderingOptions(true)
  AlertBox.displayError(viewer.container, 'img-unsupported', 'Title', 'Text', [])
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
    viewer.fireEvent('escape')
    open[step] = false
    expect(state(), `after press ${step + 1}`).toEqual(open)
  }
})

test.each(['modelStructureTool', 'propertiesTool', 'renderOptionsTool'])(
  'the button %s tells whether its panel shows',
  async (id) => {
    await load('house.vkt')
    const button = document.querySelector<HTMLElement>(`#toolbar-${id}`) as HTMLElement
    const isActive = () => button.classList.contains('active')
    expect(isActive()).toBe(false)
    button.click()
    expect(isActive()).toBe(true)
    viewer.dockingPanels.find((panel) => panel.isVisible())?.setVisible(false)
    expect(isActive()).toBe(false)
  },
)

test('a menu makes way for the next one, and Escape closes it before anything else', async () => {
  await load('house.vkt')
  viewer.select((viewer.impl.model?.getRootId() as number) + 1)
  const menus = ['.explode-submenu', '#toolbar-cameraSubmenuToolSubMenu', '#toolbar-settingsToolSubmenu']
  const open = () =>
    menus.filter((menu) => page.querySelector(menu)?.checkVisibility({ visibilityProperty: true }))
  const [slider, flyOut, settings] = menus
  // Keys go to where the pointer is.
  await mouse.move(100, 200)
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
  await mouse.press(950, 20)
  await mouse.release(950, 20)
  await expect.poll(open).toEqual([])
})

test('the slider shows how far the model is pulled apart, whoever did it', async () => {
  await load('house.vkt')
  const shown = () => Number(viewer.explodeSlider?.value)
  viewer.impl.explode(0.4)
  buttonOf('explodeTool').click()
  expect([shown(), viewer.getExplodeScale()]).toEqual([0.4, 0.4])
  viewer.impl.unloadModel(viewer.impl.model!)
  await load('static.vkt')
  expect([shown(), viewer.getExplodeScale()]).toEqual([0, 0])
})

/** A button for a tool that does nothing, unless the viewer has one of that name. */
function addTool(name: string, about: Partial<ToolButton> = {}): () => void {
  const { toolController } = viewer
  if (!toolController.getTool(name)) {
    toolController.registerTool(Object.assign(new ToolInterface(), { names: [name] }))
  }
  return addToolButton(viewer, { id: `toolbar-${name}`, icon: 'kelv-icon-pan', tool: name, ...about })
}
const buttonOf = (name: string) => page.querySelector(`#toolbar-${name}`) as HTMLElement
const isLit = (name: string) => buttonOf(name).classList.contains('active')

test('tools that don’t go together switch each other off', async () => {
  await load('house.vkt')
  addTool('pan', { group: 'navTools', beside: [EXPLODE_BUTTON] })
  addTool('ruler', { beside: [] })
  addTool('knife', { beside: [] })
  addTool('lamp')
  const names = ['pan', 'ruler', 'knife', 'explodeTool', 'lamp']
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
      for (const name of wanted) buttonOf(name).click()
    }
  }
})

test('a button follows its tool, whoever started it, and Escape ends it', async () => {
  const remove = addTool('ruler')
  await load('house.vkt')
  const { toolController } = viewer
  toolController.activateTool('ruler')
  expect(isLit('ruler')).toBe(true)
  viewer.select((viewer.impl.model?.getRootId() as number) + 1)
  // Keys go to where the pointer is.
  await mouse.move(100, 200)
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => isLit('ruler')).toBe(false)
  expect(toolController.isToolActive('ruler')).toBe(false)
  expect(viewer.getSelectionCount()).toBe(1)
  toolController.setIsLocked(true)
  buttonOf('ruler').click()
  expect(isLit('ruler')).toBe(false)
  toolController.setIsLocked(false)
  remove()
  expect(buttonOf('ruler')).toBe(null)
})

test('each cause hides a button by itself', async () => {
  await load('house.vkt')
  addTool('pan', { group: 'navTools', widerThan: 740, action: 'pan' })
  const pan = viewer.navTools.getControl('toolbar-pan') as Button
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
    for (const other of causes) if (other !== cause) other(false)
    expect(isShown()).toBe(false)
    cause(false)
    expect(isShown()).toBe(true)
  }
})

test('a tool that was started on a wide screen can be ended on a narrow one', async () => {
  await load('house.vkt')
  addTool('ruler', { widerThan: 700 })
  page.style.width = '375px'
  const isShown = () => buttonOf('ruler').offsetWidth > 0
  viewer.toolController.activateTool('ruler')
  expect(isShown()).toBe(true)
  buttonOf('ruler').click()
  expect(isShown()).toBe(false)
})

test('panels stay inside the viewer and above its toolbar', async () => {
  await load('house.vkt')
  const panel = new DockingPanel(viewer.container, 'tall', 'Tall')
  viewer.addPanel(panel)
  Object.assign(panel.container.style, { height: '900px', width: '300px', left: '700px', top: '20px' })
  panel.setVisible(true)
  panel.container.style.maxHeight = 'none'
  const dimensions = { width: 800, height: 600 }
  viewer.resizePanels({ dimensions })
  const toolbar = viewer.toolbar?.container as HTMLElement
  const taken = viewer.container.clientHeight - toolbar.offsetTop
  expect(panel.container.offsetHeight).toBe(600 - taken)
  expect([panel.container.offsetLeft, panel.container.offsetTop]).toEqual([500, 0])
  expect(dimensions.height).toBe(600)

  panel.container.style.height = '900px'
  panel.container.style.maxHeight = 'none'
  viewer.resizePanels()
  expect(panel.container.getBoundingClientRect().bottom).toBe(toolbar.getBoundingClientRect().top)
})

/** Pixels that are free between the model and the viewer's upper edge, and between it and something below. */
function freeAround(below: HTMLElement): [number, number] {
  const box = viewer.impl.getFitBounds(true)
  const heights = [0, 1, 2, 3, 4, 5, 6, 7].map((corner) => {
    const share = new Vector3(corner & 1, (corner >> 1) & 1, corner >> 2)
    return viewer.worldToClient(box.getSize(new Vector3()).multiply(share).add(box.min)).y
  })
  return [Math.min(...heights), below.offsetTop - Math.max(...heights)]
}

test('on a phone the model goes beside an open panel, and turns about its own middle', async () => {
  page.style.width = '375px'
  viewer.resize()
  await load('house.vkt')
  viewer.showModelStructurePanel(true)
  viewer.fitToView()
  await settled(viewer)
  const middle = viewer.impl.getFitBounds(true).getCenter(new Vector3())
  expect(viewer.navigation.getPivotPoint().distanceTo(middle)).toBeLessThan(0.01)
  const [above, below] = freeAround(viewer.modelstructure?.container as HTMLElement)
  expect(Math.abs(above - below)).toBeLessThan(3)
})

test.each(['house.vkt', 'officePlan/floor.q2d'])(
  'all of %s is seen above the toolbar, in any viewer',
  async (file) => {
    await load(file)
    for (const [width, height] of [
      [900, 600],
      [700, 375],
      [375, 600],
    ]) {
      Object.assign(page.style, { width: `${width}px`, height: `${height}px` })
      const turned = heard(viewer, 'viewerResize')
      viewer.resize()
      await turned
      const toolbar = viewer.toolbar?.container as HTMLElement
      // A building opens as its file says.
      if (viewer.impl.is2d) expect(Math.min(...freeAround(toolbar))).toBeGreaterThan(-1)
      viewer.fitToView()
      await settled(viewer)
      const [above, below] = freeAround(toolbar)
      expect(above).toBeGreaterThan(-1)
      expect(Math.abs(above - below)).toBeLessThan(3)
    }
  },
)

test('two fingers that land on the toolbar don’t zoom the page', async () => {
  viewer.createUI('3d')
  const { left, top } = page.querySelector('.kelv-toolbar')!.getBoundingClientRect()
  const [x, y] = [left + 100, top + 20]
  await touch(`${x},${y} ${x + 40},${y} | > ${x - 90},${y} ${x + 200},${y} | up`)
  expect(window.top?.visualViewport?.scale).toBe(1)
})

test('whatever is open, an open menu lies over it', async () => {
  await load('house.vkt')
  const choices = ['first', 'second'].map((id) => ({ id, icon: 'kelv-icon-box' }))
  addToolButton(viewer, { id: 'toolbar-cut', icon: 'kelv-icon-box', isFirst: true, beside: [], choices })
  buttonOf('explodeTool').click()
  const panel = new DockingPanel(viewer.container, 'all', 'Over the whole viewer')
  panel.setVisible(true)
  Object.assign(panel.container.style, { width: '100%', height: '100%', resize: 'none' })
  await mouse.move(100, 200)
  buttonOf('cut').click()
  for (const choice of buttonOf('cut').querySelectorAll('.kelv-button')) {
    const { left, top } = choice.getBoundingClientRect()
    expect(choice.contains(document.elementFromPoint(left + 20, top + 20))).toBe(true)
  }
})

test('menus stay inside the viewer and above the toolbar', async () => {
  await load('house.vkt')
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
    const room = [menu.left - area.left, menu.top - area.top, area.right - menu.right]
    expect(Math.min(...room), `${tool} in ${width} x ${height}`).toBeGreaterThanOrEqual(8)
    expect(menu.bottom).toBeLessThanOrEqual(edges('.kelv-toolbar').top)
    const lists = [...page.querySelectorAll(`#toolbar-${tool}Submenu select`)]
    for (const list of lists) expect(list.getBoundingClientRect().right).toBeLessThan(menu.right)
  }
})

test('the settings menu follows the language and the light in use', async () => {
  await setLanguage('zh-HANS')
  await load('house.vkt')
  const openMenu = () =>
    userEvent.click(viewer.settingsTools.getControl('toolbar-settingsTool')?.container as Element)
  const menu = () => document.querySelector('#toolbar-settingsToolSubmenu') as HTMLElement
  await openMenu()
  viewer.setLightPreset(7)
  await setLanguage('en')
  const button = viewer.settingsTools.getControl('toolbar-settingsTool') as Button
  expect([menu().classList.contains('kelv-hidden'), button.getState()]).toEqual([true, Button.State.INACTIVE])
  await openMenu()
  expect(menu().textContent).toContain('Performance and appearance settings')
  expect(menu().querySelector('select')?.selectedIndex).toBe(7)
  const languages = document.querySelector('#selectMenu_Language') as HTMLSelectElement
  expect(languages.selectedOptions[0]?.textContent).toBe('English')
})

test('host pages add rows to menus, one for a preference by its name', async () => {
  await load('house.vkt')
  const menu = document.querySelector('#toolbar-debugToolSubmenu') as HTMLElement
  const onChange = vi.fn()
  viewer.setGhosting(false)
  const box = viewer.addOptionToggle(menu, 'Ghosts', true, onChange, 'ghosting')
  expect(box.checked).toBe(false)
  viewer.setGhosting(true)
  expect(box.checked).toBe(true)
  box.click()
  expect(onChange.mock.calls).toEqual([[false]])

  const statistics = () => menu.querySelectorAll('[data-i18n="Model statistics"]')
  statistics()[0]?.parentElement?.remove()
  viewer.initModelStats()
  viewer.initModelStats()
  expect(statistics()).toHaveLength(1)
})

test('on a phone that lies on its side, the settings menu leads to a panel with room for its rows', async () => {
  const asPhone = (enabled: boolean) => cdp().send('Emulation.setTouchEmulationEnabled', { enabled })
  await browserPage.viewport(700, 375)
  page.style.height = '327px'
  await asPhone(true)
  try {
    await load('house.vkt')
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
    await asPhone(false)
  }
})
