/*
 * Drives the simulation extension in a real browser and checks what a user would notice: which
 * objects are visible or marked, what the lists and figures say, and what remains after unloading.
 * All tests share one viewer. Before each test the extension is unloaded and visibility, selection
 * and size are put back, but the open model stays, so a test that needs another model opens it
 * itself. The helpers read the panel from the page, and visibility and marks from the flags of the
 * model's fragments.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { page as browserPage, userEvent } from 'vitest/browser'
import {
  contentsOf,
  keepModel,
  ONE_BLOCK,
  type OpenedModel,
  openGuiViewer,
  storedChoices,
} from '../../../test/fixtures/guiViewer'
import { COARSE, heard, loadWhole, settled } from '../../../test/fixtures/pageViewer'
import { box } from '../../../test/fixtures/tinyPackage'
import type { ModelDescription, ModelObject } from '../../../tools/modelFiles/model'
import { modalStudy } from '../../../tools/workpieces/studies/modalStudy'
import { staticStudy } from '../../../tools/workpieces/studies/staticStudy'
import type { ViewerConfig } from '../../core/ViewerConfig'
import type { GuiViewer3D } from '../../full'
import { MESH_HIGHLIGHTED, MESH_VISIBLE } from '../../scene/flags'
import type { Simulation } from './Simulation'

const ID = 'Kelvoran.Vendrix.Simulation'

let opened: OpenedModel
let viewer: GuiViewer3D
/** A building without a study. */
let block: string

// Objects name their parent by its number counted from 1, so the block hangs below Site. Opening
// happens once for all tests, and the block is only kept ready under an address for later loading.
beforeAll(async () => {
  opened = await openGuiViewer('static', staticStudy(), COARSE)
  viewer = opened.viewer
  block = await keepModel('block', {
    ...ONE_BLOCK,
    objects: [{ name: 'Site' }, { ...ONE_BLOCK.objects[0]!, parent: 1 }],
  })
})
/** The static study alone, which only the last tests replace. */
beforeEach(async () => {
  // The extension goes first, because giving back its own changes could otherwise undo the resets
  // that follow.
  viewer.unloadExtension(ID)
  viewer.showAll()
  viewer.clearSelection()
  await resize(1000, 700)
})
afterAll(() => opened.close())

/**
 * The viewer is told last, when both the window and the page element have their new size to be
 * measured.
 */
async function resize(width: number, height: number): Promise<void> {
  await browserPage.viewport(width, height)
  opened.page.style.cssText = `width:${width}px;height:${height}px`
  viewer.resize()
}

/**
 * Setting up anew is what lets a test pass extensions through the config, as a host page would. An
 * extension loaded before doesn't survive this.
 */
async function open(url: string, config: ViewerConfig = {}): Promise<void> {
  viewer.tearDown()
  viewer.setUp(config)
  await loadWhole(viewer, url)
  await settled(viewer)
}

async function showResults(): Promise<void> {
  viewer.loadExtension(ID, { startCollapsed: false })
  // Loading returns before the object tree has been delivered, so the panel has to be waited for.
  await expect.poll(isShown).toBe(true)
}

const simulation = () => viewer.getExtension(ID) as Simulation
/**
 * Gives undefined while the extension or its panel is missing, so that polling for true simply
 * goes on.
 */
const isShown = () => simulation()?.galleryPanel?.isVisible()
const inPanel = (name: string) =>
  simulation().galleryPanel!.container.querySelector<HTMLElement>(`.simulation-${name}`)!
const entries = (name: string) => Array.from(inPanel(name).children, ({ textContent }) => textContent)

/** Names of the objects with a part that carries this flag. */
function objectsWith(flag: number): string[] {
  const { model } = viewer.impl
  const tree = model!.getData().instanceTree!
  // A set, because an object with several parts would otherwise be named once for each. Objects
  // that share a name also become one entry.
  const found = new Set<string>()
  tree.enumNodeFragments(
    tree.getRootId(),
    (part, dbId) => model!.getFragmentList().isFlagSet(part, flag) && found.add(tree.getNodeName(dbId)!),
    true,
  )
  return [...found]
}
const visible = () => objectsWith(MESH_VISIBLE)
const marked = () => objectsWith(MESH_HIGHLIGHTED)

/**
 * Takes in the rows of both trees, and those of a closed panel as long as it stays in the
 * document.
 */
const labels = () => Array.from(viewer.container.querySelectorAll<HTMLElement>('.treeview label'))
const rows = () => labels().map(({ textContent }) => textContent)
/**
 * Clicks the first row of that name. A name found in both trees leads to the one that comes first
 * in the document.
 */
const clickRow = (name: string) => userEvent.click(labels().find(({ textContent }) => textContent === name)!)
const clickButton = (id: string) => userEvent.click(viewer.container.querySelector(`#${id}`)!)

const ROOT = '悬臂梁 Cantilever'
const BAR = '钢梁 Steel bar'
const HELD = '固定端 Fixed end'
const FORCE = '力 Force'

test('unloaded at any moment, it leaves viewer and settings as they were', async () => {
  const looks = () => {
    const { linesHidden, showGhosting } = viewer.impl
    const { sao, antialias } = viewer.impl.renderer().settings
    return { linesHidden, showGhosting, sao, antialias, light: viewer.impl.currentLightPreset() }
  }
  const usual = { looks: looks(), stored: storedChoices() }
  // What ghosts are drawn into stays from the first one on.
  viewer.hide(viewer.model!.getRootId())
  await settled(viewer)
  viewer.showAll()
  await settled(viewer)
  const contents = contentsOf(opened)

  // The first and last rounds unload before the object tree can have been used, the middle one
  // after the results are on screen. The last also proves that a full round leaves nothing that
  // disturbs the next.
  for (const runsToTheEnd of [false, true, false]) {
    viewer.loadExtension(ID)
    if (runsToTheEnd) {
      await expect.poll(isShown).toBe(true)
      expect(looks()).toMatchObject({ showGhosting: false, sao: false, light: 4 })
      // A mark is set on purpose, so that the check for no marks after unloading has something to
      // find.
      simulation().galleryPanel!.hightlightNode(simulation().simData()!.loadsNode, true)
      expect(marked()).toEqual([FORCE])
    }
    viewer.unloadExtension(ID)
    // What has been asked is answered all the same.
    await new Promise<unknown>((resolve) => viewer.model!.getBulkProperties([1], null, resolve))
    await settled(viewer)
    expect({ looks: looks(), stored: storedChoices() }).toEqual(usual)
    expect(contentsOf(opened)).toEqual(contents)
    expect(marked()).toEqual([])
  }

  // Here the extension comes with the config and goes with the tear-down of the viewer, which has
  // to give back as much as an explicit unloading.
  await open(opened.url, { extensions: [ID] })
  await expect.poll(isShown).toBe(true)
  await open(opened.url)
  expect({ looks: looks(), stored: storedChoices() }).toEqual(usual)
})

// With the numbers put in, 6 · 1000 · 1 / 0.05³ is 48,000,000 Pa, or 48.0 MPa, and 235 / 48 gives
// the least safety factor of 4.90.
test('each result of a static study shows with its figures, and both trees lead to its objects', async () => {
  await showResults()
  // A force F of 1000 N bends a bar of L = 1 m and a = 50 mm: 6 F L / a³, 235 MPa ÷ that, 4 F L³ / (E a⁴).
  for (const [group, type, least, most] of [
    ['Stress', 'Von Mises', '0.00 MPa', '48.0 MPa'],
    ['Stress', 'Safety Factor', '4.90', '15.0'],
    ['Displacement', 'Total', '0.00 mm', '3.05 mm'],
  ] as const) {
    await userEvent.selectOptions(inPanel('resultGroup'), group)
    // Total is not chosen by hand: changing to the Displacement group has to bring up its plot
    // without further help.
    if (type !== 'Total') await userEvent.selectOptions(inPanel('resultTypes'), type)
    // The plot takes the place of the bar, while the support and the force stay visible around it.
    expect(visible()).toEqual([HELD, FORCE, type])
    expect(inPanel('figures').textContent).toContain(`Min${least}Max${most}`)
    expect(entries('ends')).toEqual([`- ${most}`, `- ${least}`])
    // For a safety factor the low end is the critical one, so the scale runs the other way round.
    expect(inPanel('colorscale').classList.contains('reversed')).toBe(type === 'Safety Factor')
  }

  await clickButton('toolbar-modelStructureTool')
  expect(rows()).toEqual([ROOT, BAR])
  await clickRow(BAR)
  // A click in the model browser hides the study and its plot and shows the whole model, with the
  // clicked object marked.
  expect([visible(), marked()]).toEqual([[BAR], [BAR]])
  await clickButton('toolbar-modelStructureTool')

  await clickButton('toolbar-simulation-setup')
  // The first two rows still belong to the model browser, which is closed but remains in the
  // document. The bar is missing here, since the setup tree leaves out the first component.
  expect(rows().slice(2)).toEqual([ROOT, 'Static Stress', 'Constraints', HELD, 'Loads', FORCE])
  await clickRow(FORCE)
  // A click on a load brings back the plot chosen last, which the model browser had hidden.
  expect([visible(), marked()]).toEqual([[HELD, FORCE, 'Total'], [FORCE]])
  viewer.isolate(simulation().simData()!.modelNodes[1])
  expect([visible(), marked()]).toEqual([[BAR], []])
  // Ending the isolation returns to what the results show, not to everything: the bar stays hidden
  // behind its plot.
  viewer.isolate()
  expect(visible()).toEqual([HELD, FORCE, 'Total'])
})

test('the panel ends above the toolbar, also in a low window and on a phone, and shows long figures whole', async () => {
  await showResults()
  // Eighty digits without a space offer no place for an ordinary line break, so they would widen
  // the panel unless it breaks them anywhere.
  for (const end of inPanel('ends').children) end.textContent = '9'.repeat(80)
  for (const cell of inPanel('figures').querySelectorAll('td + td')) cell.textContent = '9'.repeat(80)
  for (const [width, height] of [
    [1200, 800],
    [800, 350],
    [375, 700],
  ] as const) {
    await resize(width, height)
    await settled(viewer)
    const panel = simulation().galleryPanel!.container.getBoundingClientRect()
    const toolbar = viewer.toolbar!.container.getBoundingClientRect()
    expect(panel.bottom, `${width} x ${height}`).toBeLessThan(toolbar.top)
    expect(panel.height, `${width} x ${height}`).toBeGreaterThan(200)
    expect(panel.right).toBe(width)
    const { clientWidth, scrollWidth } = simulation().galleryPanel!.scrollContainer
    // The two widths are equal only if nothing sticks out sideways.
    expect(scrollWidth).toBe(clientWidth)
  }
})

test('on a phone the model begins beside its results, unless a view has been chosen for it', async () => {
  opened.page.style.width = '375px'
  viewer.resize()
  await settled(viewer)
  const { navigation } = viewer
  const eye = () => navigation.getPosition().toArray()
  const first = viewer.getState()
  // Moving the eye to one and a half times its distance from the origin makes a view that differs
  // from the one the model opened with.
  navigation.setPosition(navigation.getPosition().multiplyScalar(1.5))
  const chosen = viewer.getState()

  for (const [view, stays] of [
    [chosen, true],
    [first, false],
  ] as const) {
    viewer.restoreState(view, undefined, true)
    // Read after the view is restored, so that only what the extension does to the camera is
    // compared.
    const before = eye()
    viewer.loadExtension(ID, {})
    await expect.poll(isShown).toBe(true)
    await settled(viewer)
    if (stays) expect(eye()).toEqual(before)
    else expect(eye()).not.toEqual(before)
    viewer.unloadExtension(ID)
  }
})

test('loaded after its model, it follows the next ones', async () => {
  await showResults()
  await clickButton('toolbar-simulation-setup')
  const before = simulation().simSetupPanel
  const light = viewer.prefs.get('lightPreset')
  // Changes the model without tearing the viewer down, so the extension stays loaded and has to
  // notice by itself.
  const next = async (url: string) => {
    viewer.impl.unloadCurrentModel()
    viewer.loadModel(url)
    await heard(viewer, 'geometryLoaded')
  }

  await next(opened.url)
  await expect.poll(isShown).toBe(true)
  expect(simulation().simSetupPanel).not.toBe(before)
  // The setup panel of the earlier model must be disposed of, not merely hidden.
  expect(before?.container).toBeUndefined()
  // The button is kept for the next model and not added twice. It was on, and has to follow the
  // new panel, which is closed.
  expect(viewer.container.querySelectorAll('#toolbar-simulation-setup.inactive')).toHaveLength(1)

  await next(block)
  // A model without a study ends with -1 as its study, which also tells that its tree has been
  // sorted.
  await expect.poll(() => simulation().simData()?.studyNode).toBe(-1)
  expect([isShown(), simulation().simButton?.isVisible()]).toEqual([false, false])
  expect([viewer.impl.showGhosting, viewer.impl.currentLightPreset()]).toEqual([true, light])
})

test('results stay with their model: one that joins it changes nothing, and they go when it goes', async () => {
  const light = viewer.impl.currentLightPreset()
  // With no model open, the extension has to wait for the geometry of the first one.
  viewer.impl.unloadCurrentModel()
  viewer.loadExtension(ID)
  viewer.loadModel(opened.url)
  await expect.poll(isShown).toBe(true)
  viewer.loadModel(block)
  await heard(viewer, 'geometryLoaded')
  await userEvent.selectOptions(inPanel('resultGroup'), 'Displacement')
  expect(visible()).toEqual([HELD, FORCE, 'Total'])

  // The model with the results goes while the block stays open, and the block must not keep the
  // panel or the looks alive.
  viewer.impl.unloadModel(viewer.impl.model!)
  const { simButton, simSetupButton, simSetupPanel } = simulation()
  expect([isShown(), simButton?.isVisible(), simSetupButton?.isVisible(), simSetupPanel]).toEqual([
    false,
    false,
    false,
    null,
  ])
  expect([viewer.impl.showGhosting, viewer.impl.currentLightPreset()]).toEqual([true, light])
})

test('a modal study offers its modes by their frequencies, and the open model browser leaves it out', async () => {
  await open(await keepModel('modal', modalStudy()))
  // The browser is open before the extension replaces it, so its successor has to open as well.
  viewer.showModelStructurePanel(true)
  viewer.loadExtension(ID)
  await expect.poll(isShown).toBe(true)
  expect(rows()).toEqual([ROOT, BAR])
  expect(entries('resultGroup')).toEqual(['Total Modal Displacement'])
  // (1.875, 4.694, 7.855)² / (2 π L²) · a · √(E / 12 ρ)
  expect(entries('resultTypes')).toEqual(['1: 41.8 Hz', '2: 262 Hz', '3: 733 Hz'])
  const [first, , third] = simulation().simData()!.modalResults.get('Total Modal Displacement')!
  await userEvent.selectOptions(inPanel('resultTypes'), '3: 733 Hz')
  const tree = viewer.model!.getData().instanceTree!
  // Choosing the third mode hides the first, which was shown at the start.
  expect([first, third].map((plot) => tree.isNodeHidden(plot!))).toEqual([true, false])
})

/**
 * The first name would get lost as a key of a plain object, the second would become an element if
 * inserted as markup, and the third has to keep its bracketed beginning.
 */
const HOSTILE = ['__proto__', '<img src=x onerror=alert(1)>', '[title]Stress']

/** A study with a group for each name, and a plot of that name in each. The last group has none. */
function studyOf(type: string, names: readonly string[]): ModelDescription {
  const parts = [{ mesh: 0, material: 0 }]
  const objects: ModelObject[] = [{ name: 'Model' }, { name: 'Body', parent: 1, parts }]
  const add = (parent: number, role: string, name: string, more: Record<string, string> = {}) => {
    const own = { 'A1C6011B-E1A6-4ADF-975D-A0003C592F87': `SIM_${role}`, Name: name, ...more }
    const properties = Object.entries(own).map(([key, value]) => ({ name: key, value }))
    // The new length is also the number of the object just added, counted from 1. After Model and
    // Body the study gets 3, its results 4 and the first group 5, ready to be used as parents.
    return objects.push({ name, parent, properties, parts: role === 'RESULTS_SCALAR_PLOT' ? parts : [] })
  }
  const study = add(1, 'STUDY', names[0]!, { 'Study Type': type })
  const results = add(study, 'RESULTS', 'Results', { Nodes: '<b>8</b>' })
  for (const name of [...names, 'Empty']) {
    const group = add(results, 'RESULTS_GROUP', name, { 'Result group': name })
    // The plot in Empty names another group and type than its own. A static study then finds no
    // plot for the group, and a modal one lists the name but filters out its only plot.
    const belongs = name === 'Empty' ? 'nowhere' : name
    const values = {
      'Result group': belongs,
      'Result type': belongs,
      Mode: name,
      'Maximal value': '<i>1</i>',
    }
    add(group, 'RESULTS_SCALAR_PLOT', name, { ...values, Unit: name })
  }
  return { meshes: [box([1, 1, 1])], materials: [{ color: [1, 1, 1] }], objects }
}

test.each(['SimCaseStaticStress', 'SimCaseModalFrequencies'])(
  '%s: names are texts, and a group without plots shows the model',
  async (type) => {
    await open(await keepModel('hostile', studyOf(type, HOSTILE)))
    await showResults()
    const { container, title } = simulation().galleryPanel!
    expect(title.textContent).toBe(HOSTILE[0])
    expect(entries('resultGroup')).toEqual([...HOSTILE, 'Empty'])
    for (const [i, name] of HOSTILE.entries()) {
      // The option is passed as an element, because in a static study its value is an id and not
      // the name.
      await userEvent.selectOptions(inPanel('resultGroup'), inPanel('resultGroup').children[i] as HTMLElement)
      expect(entries('resultTypes')).toEqual([name])
      expect(visible()).toEqual([name])
      expect(inPanel('figures').textContent).toContain('Nodes<b>8</b>Elements')
      expect(inPanel('figures').textContent).toContain(`Max<i>1</i> ${name}`)
    }
    // The tags were found as text above; here none of them may have become an element.
    expect(container.querySelector('img, b, i')).toBeNull()

    await userEvent.selectOptions(inPanel('resultGroup'), 'Empty')
    expect(visible()).toEqual(['Body'])
    // The panel stays open without a plot, and the figures end in labels with no values behind
    // them.
    expect([isShown(), inPanel('figures').textContent]).toEqual([true, expect.stringMatching(/MinMax$/)])
  },
)
