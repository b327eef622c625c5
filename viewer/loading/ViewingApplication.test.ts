/*
 * Checks which calls `ViewingApplication` makes on its viewers and on the page's callbacks, and in
 * what order. A small manifest is built by hand, and the viewer class writes each call it notes
 * into `calls`. `heard` empties that list, so an expectation covers only what happened since the
 * one before. `loads` keeps the callbacks of every file, and a test can let files succeed or fail
 * late, twice or out of order. All of this is made anew before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Document, type DocumentItem } from './Document'
import { ViewingApplication } from './ViewingApplication'

const camera = [1, 2, 3, 0, 0, 0, 0, 0, 1, 1, 1, 1, 0]
const file = (mime: string, urn: string) => ({ mime: `application/kelvoran-${mime}`, urn })

/**
 * `extensions` is a single string and the unit sits in the second record, so both have to be
 * searched out or converted. The second view has no role and so cannot be shown.
 */
const BUILDING: DocumentItem = {
  type: 'geometry',
  role: '3d',
  guid: 'building',
  name: 'Building',
  extensions: 'B',
  properties: [{}, { _UnitLinear: 'm' }],
  children: [
    { type: 'view', role: '3d', guid: 'door', name: 'Door', camera },
    { type: 'view', guid: 'of no kind', camera },
    file('vkt', '$file$/a.vkt'),
  ],
}
const PLAN: DocumentItem = {
  type: 'geometry',
  role: '2d',
  guid: 'plan',
  name: 'Plan',
  children: [
    { type: 'view', role: '2d', guid: 'stairs', name: 'Stairs', viewbox: [1, 2, 3, 4] },
    file('q2d', '$file$/a.q2d'),
  ],
}
/**
 * Without a `q2d` file among its children, this sheet counts as tiled and needs the other viewer.
 */
const TILES = { type: 'geometry', role: '2d', guid: 'tiles', children: [{ role: 'tileRoot', urn: 't' }] }
const MANIFEST = 'https://files.test/d/bubble.json'

type Loaded = { path: string; succeed(): void; fail(code: number): void }
let calls: string[]
let loads: Loaded[]
/**
 * Makes `load` report success before it returns, as a viewer may do.
 */
let answersAtOnce: boolean

/** Notes what it is told. The test plays the files. */
class Viewer {
  constructor(_: unknown, config: object) {
    calls.push(`new ${JSON.stringify(config)}`)
  }
  start() {
    return 0 as const
  }
  setUp() {}
  tearDown = () => calls.push('tearDown')
  finish = () => calls.push('finish')
  load(path: string, database: string | undefined, succeed: () => void, failed: unknown, options: object) {
    calls.push(`load ${path} ${database} ${JSON.stringify(options)}`)
    // The cast allows a call with two arguments only; the HTTP details stay undefined.
    const fail = (code: number) => (failed as (...args: unknown[]) => void)(code, 'broken')
    loads.push({ path, succeed, fail })
    if (answersAtOnce) succeed()
    return true
  }
  setViewFromArray = (view: number[]) => calls.push(`camera ${view.length}`)
  setViewFromViewBox = (box: number[], name?: string) => calls.push(`box ${box} ${name}`)
  setViewFromFile = () => calls.push('own view')
  setModelUnits = (unit: string) => calls.push(`unit ${unit}`)
}
/**
 * Behaves the same but is a class of its own. The application compares constructors exactly, so it
 * cannot reuse a `Viewer` here.
 */
class TileViewer extends Viewer {}

let app: ViewingApplication

beforeEach(() => {
  calls = []
  loads = []
  answersAtOnce = false
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.stubGlobal('location', new URL('https://page.test/index.html'))
  // Any id finds an element, and `replaceChildren` is the one method the application calls on it.
  vi.stubGlobal('document', { getElementById: () => ({ replaceChildren() {} }) })
  app = new ViewingApplication('place', null)
  // The registered list and the item's own are joined: A from here and B from the building give
  // `["A","B"]`.
  app.registerViewer('3D', Viewer, { extensions: ['A'] })
  app.registerViewer('2D', TileViewer, null)
  const children = [BUILDING, PLAN, TILES, file('db', '$file$/db/objects.json')]
  app.myDocument = new Document({ guid: 'root', children }, MANIFEST)
})

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

function select(guid: string): boolean {
  return app.selectItemById(
    guid,
    (_, item) => calls.push(`shown ${item.guid}`),
    (code) => calls.push(`error ${guid} ${code}`),
  )
}

/** What has been called since the last question. */
const heard = () => calls.splice(0)

test('the first item makes a viewer, and its file may get the token only from the server of the manifest', () => {
  answersAtOnce = true
  expect(select('building')).toBe(true)
  expect(heard()).toEqual([
    'new {"extensions":["A","B"],"defaultModelStructureTitle":"Building","viewableName":"Building"}',
    `load https://files.test/d/a.vkt https://files.test/d/db/ {"trustedUrl":"${MANIFEST}"}`,
    'unit m',
    'shown building',
  ])
  // The door lies in the building's file, so only the camera moves and nothing is loaded. Going
  // back to the building asks for the file's own view, which the first load did not need.
  select('door')
  select('building')
  expect(heard()).toEqual(['camera 13', 'shown door', 'own view', 'unit m', 'shown building'])
  // An id that is not in the manifest, an item without a type and a view without a role are
  // refused, and no viewer hears of it.
  expect(['nobody', 'root', 'of no kind'].map(select)).toEqual([false, false, false])
  expect(heard()).toEqual([])
})

test('of several that wait for one file all are told, and the last one sets the view', () => {
  for (const guid of ['plan', 'stairs']) select(guid)
  heard()
  loads[0].succeed()
  // The view is set once, for the stairs as the latest choice; then both are told, oldest first.
  expect(heard()).toEqual(['box 1,2,3,4 Stairs', 'shown plan', 'shown stairs'])
  // A failure after the success goes only to the selection that started the load, and the model
  // stays.
  loads[0].fail(3)
  expect(heard()).toEqual(['error plan 3'])
  select('stairs')
  expect(heard()).toEqual(['box 1,2,3,4 Stairs', 'shown stairs'])
})

test('nothing is heard of a file once another was chosen', () => {
  const observed: unknown[] = []
  app.addItemSelectedObserver({
    onItemSelected: (_, item, geometry) => observed.push(item.guid, geometry?.guid),
  })
  // Three choices make three loads. The building's file is loaded again for the last one, because
  // the plan had taken its place.
  for (const guid of ['door', 'stairs', 'building']) select(guid)
  heard()
  const [early, between, last] = loads
  // Neither the late success nor the late failure belongs to the file shown now, so both are
  // ignored.
  early.succeed()
  between.fail(3)
  expect(heard()).toEqual([])
  last.succeed()
  expect(heard()).toEqual(['unit m', 'shown building'])
  // Read in pairs of item and geometry: the door with the building, the stairs with the plan, the
  // building with itself.
  expect(observed).toEqual(['door', 'building', 'stairs', 'plan', 'building', 'building'])
})

test('a file that fails is loaded again by the next choice', () => {
  for (const guid of ['plan', 'stairs']) select(guid)
  heard()
  loads[0].fail(5)
  expect(heard()).toEqual(['error plan 5', 'error stairs 5'])
  // The file is forgotten but the selected item is not. Because of the first, the next choice
  // loads again.
  expect([app.urn, app.getSelectedItem()?.guid]).toEqual([undefined, 'stairs'])
  select('plan')
  expect(loads).toHaveLength(2)
})

test('a sheet in tiles gets the viewer for such sheets, in place of the other one', () => {
  for (const guid of ['plan', 'tiles', 'plan']) select(guid)
  // Only the first word of each call is compared. The old viewer is finished before the new one is
  // made, in both directions.
  expect(heard().map((call) => call.split(' ')[0])).toEqual([
    'new',
    'load',
    'finish',
    'new',
    'load',
    'finish',
    'new',
    'load',
  ])
  app.finish()
  expect([app.urn, app.getCurrentViewer()]).toEqual([undefined, undefined])
})

test('of two manifests only the one asked for last counts', async () => {
  // Holds back both replies, so that the test decides which comes first.
  const answers: ((reply: Response) => void)[] = []
  vi.stubGlobal('fetch', () => new Promise((resolve) => answers.push(resolve)))
  const geometry = { type: 'geometry' }
  const manifest = { children: [{ type: 'folder', role: 'viewable', children: [geometry] }] }
  const told: string[] = []
  const loaded = new Promise<void>((resolve) => {
    app.loadDocument('/old/bubble.json', () => told.push('old'))
    app.loadDocument('/new/bubble.json', () => resolve())
  })
  // Reversed, so the newer request is answered first and the outdated reply arrives last, when it
  // could overwrite the new document.
  for (const answer of answers.reverse()) answer(new Response(JSON.stringify(manifest)))
  await loaded
  // Gives the outdated reply time to come through; without this wait the check could pass too
  // early.
  await new Promise((resolve) => setTimeout(resolve))
  expect([told, app.myDocument?.getPath()]).toEqual([[], 'https://page.test/new/bubble.json'])
})
