/*
 * Runs the extension in a viewer that shows a milled part together with its machining plan. The
 * tests check which objects are shown, marked and listed, and that the looks the extension sets
 * are given back when it goes or another file is opened. What is visible or marked is read from
 * the model's fragments, not from the panel. One viewer serves all tests in turn, and only the
 * extension is unloaded between them, so a test that compares looks chooses them first.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { contentsOf, type OpenedModel, openGuiViewer, storedChoices } from '../../../test/fixtures/guiViewer'
import { keepDrawing } from '../../../test/fixtures/keepDrawing'
import { COARSE, heard, settled } from '../../../test/fixtures/pageViewer'
import { milledPart } from '../../../tools/workpieces/milledPart/milledPart'
import type { Viewer3D } from '../../core/Viewer3D'
import type { GuiViewer3D } from '../../full'
import { MESH_HIGHLIGHTED } from '../../scene/flags'
import type { RenderModel } from '../../scene/RenderModel'
import { MireloExtension } from './MireloExtension'

const ID = 'Kelvoran.Mirelo'

/**
 * Ids follow from the tree of the milled part; when objects are added to it or moved, these have
 * to follow.
 */
const SETUP = 4
const POCKET = 9
const HOLES = 12
const DRILLING = 13
/** Objects with shapes. Each path lies in its operation, beside the tool, and has no role. */
const PLATE = 2
const STOCK = 5
const FACING_PATH = 8
const POCKET_PATH = 11
const DRILLING_PATH = 15

let opened: OpenedModel
let viewer: GuiViewer3D
let drawing: string

beforeAll(async () => {
  opened = await openGuiViewer('milledPart', milledPart(), COARSE)
  ;({ viewer } = opened)
  drawing = await keepDrawing({ ops: [{ objectId: 1 }, { polyline: [0, 0, 100, 100] }], metadata: {} })
})
afterEach(() => {
  viewer.unloadExtension(ID)
})
afterAll(() => opened.close())

/**
 * Starts over with just these extensions, while `join` alone adds a file to what is already open.
 */
async function open(file: string, extensions: string[]): Promise<void> {
  viewer.tearDown()
  viewer.setUp({ extensions })
  await join(file)
  await settled(viewer)
}

async function join(file: string): Promise<void> {
  // Listens before the load begins, so that the event cannot be missed.
  const complete = heard(viewer, 'geometryLoaded')
  viewer.loadModel(file)
  await complete
}

/** Objects with a fragment of that kind. */
function objectsWhere(isMeant: (fragment: number) => boolean): number[] {
  const { fragments } = (viewer.impl.model as RenderModel).getData()
  const ids = Array.from(fragments.fragId2dbId as Int32Array)
  // The index is the fragment, the value the object it belongs to. One fragment that fits is
  // enough for its object, and the set drops repeats. The numeric sort puts 2 before 11, which the
  // default sort by text would not.
  return [...new Set(ids.filter((_, fragment) => isMeant(fragment)))].sort((a, b) => a - b)
}

const visible = () => objectsWhere((fragment) => viewer.impl.model?.isFragVisible(fragment) === true)

const highlighted = () =>
  objectsWhere((fragment) => {
    // A fragment's flags share one number, so the bit for highlighting is singled out with its
    // mask.
    const flags = viewer.impl.model?.getFragmentList().vizflags[fragment] ?? 0
    return (flags & MESH_HIGHLIGHTED) !== 0
  })

const rows = () =>
  Array.from(opened.page.querySelectorAll<HTMLElement>('.modelStructurePanel header'))
    .filter((row) => row.checkVisibility())
    .map((row) => row.textContent)

/**
 * Part of the text will do, such as the English half of a name. The first row that fits is taken,
 * and nothing happens when none does.
 */
function click(row: string): void {
  const headers = opened.page.querySelectorAll<HTMLElement>('.modelStructurePanel header')
  Array.from(headers)
    .find((header) => header.textContent?.includes(row))
    ?.querySelector('label')
    ?.click()
}

/**
 * The colours are copied into a new list, so an earlier result stays as it was even if the viewer
 * writes into its own.
 */
function looks(): object {
  const { impl } = viewer
  const { sao, antialias } = impl.renderer().settings
  const background = [...impl.clearColorTop, ...impl.clearColorBottom]
  return {
    lines: !impl.linesHidden,
    ghosting: impl.showGhosting,
    sao,
    antialias,
    light: impl.currentLightPreset(),
    background,
  }
}

/** What the extension chooses itself. */
const CLEAR = { lines: true, ghosting: false, sao: false, antialias: true }

function chooseLooks(): object {
  viewer.hideLines(true)
  viewer.setQualityLevel(true, false)
  viewer.setLightPreset(3)
  return looks()
}

test('borrows the looks that the user has chosen, and leaves nothing behind', async () => {
  const chosen = chooseLooks()
  // What ghosts are drawn into stays from the first one on.
  viewer.hide(viewer.model!.getRootId())
  await settled(viewer)
  viewer.showAll()
  await settled(viewer)
  const empty = contentsOf(opened)

  // At once, in the middle of its reading, and when all is there.
  const moments = [
    () => {},
    () => Promise.resolve(),
    () => vi.waitFor(() => expect(viewer.modelstructure?.isVisible()).toBe(true)),
  ]
  for (const moment of moments) {
    viewer.loadExtension(ID)
    await moment()
    // Loaded into a model that is already open, the extension leaves the light at the user's 3.
    // Opened together with the model, as in a later test, it has 0.
    expect(looks()).toMatchObject({ ...CLEAR, light: 3 })
    viewer.unloadExtension(ID)
    // Gives a reading that was not stopped the time to finish, so that a panel opened too late
    // would be found.
    await settled(viewer)
    expect(looks()).toEqual(chosen)
    expect(contentsOf(opened)).toEqual(empty)
  }
})

test('opens with the part alone, and shows of the plan what is asked for', async () => {
  viewer.loadExtension(ID)
  await vi.waitFor(() => expect(viewer.modelstructure?.isVisible()).toBe(true))
  expect(visible()).toEqual([PLATE])
  // The setup is open but the folder of holes is not, so its drilling is missing. The stock has no
  // row at all, and operations are not groups, so their tools and paths do not appear.
  expect(rows()).toEqual([
    '铣削件 Milled part',
    '底板 Base plate',
    '加工方案 Machining plan',
    '装夹 1 Setup 1',
    '面铣 Facing',
    '型腔铣 Pocket clearing',
    '孔加工 Holes',
  ])

  // Each step goes on from what the one before has left. Showing the folder of holes, for example,
  // takes away the drilling path that the step before brought, because the panel hides whatever
  // lies right below a folder that appears.
  const steps: [what: string, step: () => void, shown: number[]][] = [
    ['a click on the setup', () => click('Setup 1'), [PLATE, STOCK]],
    ['one on an operation', () => click('Pocket clearing'), [PLATE, POCKET_PATH]],
    ['one on a folder', () => click('Holes'), [PLATE]],
    ['an operation that appears', () => viewer.show(DRILLING), [PLATE, DRILLING_PATH]],
    ['a folder that appears', () => viewer.show(HOLES), [PLATE]],
    ['a setup that appears', () => viewer.show(SETUP), [PLATE, STOCK]],
    ['a setup alone', () => viewer.isolate(SETUP), [STOCK]],
    ['one on the part', () => click('Base plate'), [PLATE]],
    ['everything', () => viewer.showAll(), [PLATE, STOCK, FACING_PATH, POCKET_PATH, DRILLING_PATH]],
  ]
  for (const [what, step, shown] of steps) {
    step()
    expect(visible(), what).toEqual(shown)
  }

  // The mark reaches what lies below the selected node, and the panel then takes part of it back:
  // from all but the stock of a setup, from the tool of an operation, and from everything in a
  // folder.
  const selections: [node: number, marked: number[]][] = [
    [SETUP, [STOCK]],
    [POCKET, [POCKET_PATH]],
    [HOLES, []],
  ]
  for (const [node, marked] of selections) {
    viewer.select(node)
    expect(highlighted(), `${node} is selected`).toEqual(marked)
  }
})

test('gives the looks back to the next building and to a drawing', async () => {
  const [chosen, stored] = [chooseLooks(), storedChoices()]
  await open(opened.url, [ID])
  expect(looks()).toMatchObject({ ...CLEAR, light: 0 })
  const view = viewer.getState()
  // The saved view asks for the opposite of what the extension has chosen. It must not win while
  // the extension is there, nor reach the choices stored for the user.
  Object.assign(view.renderOptions?.appearance ?? {}, { ghostHidden: true, displayLines: false })
  viewer.restoreState(view)
  expect(looks()).toMatchObject({ ...CLEAR, light: 0 })
  expect(storedChoices()).toEqual(stored)

  await open(opened.url, [])
  expect(looks()).toEqual(chosen)

  await open(drawing, [])
  // How the drawing looks without the extension is the measure: opened with it, the drawing must
  // look the same, since nothing is borrowed for drawings.
  const drawn = looks()
  await open(drawing, [ID])
  expect(looks()).toEqual(drawn)
  await open(opened.url, [])
  expect(looks()).toEqual(chosen)
})

test('a drawing that lies in the building, and stays when that goes, has no borrowed looks', async () => {
  chooseLooks()
  await open(opened.url, [ID])
  await join(drawing)
  // Leaves the drawing as the only model, so the extension is unloaded when the building whose
  // looks it changed has already gone.
  viewer.impl.unloadModel(viewer.impl.model as RenderModel)
  viewer.unloadExtension(ID)
  expect(looks()).toMatchObject({ light: 0, ghosting: true })
  await join(opened.url)
  // The user's light was not lost in between: the drawing had 0, and the next building gets 3
  // again.
  expect(looks()).toMatchObject({ light: 3, ghosting: true })
})

test('refuses a viewer without an interface', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  // The empty object has no methods, so `load` has to refuse before it calls any, or this would
  // throw.
  expect(new MireloExtension({} as Viewer3D).load()).toBe(false)
  expect(warn).toHaveBeenCalledOnce()
  warn.mockRestore()
})
