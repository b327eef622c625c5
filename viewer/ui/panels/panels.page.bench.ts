/*
 * Measures the panels in a real browser: how the time to open the structure grows from a small
 * model to a large one, what marking rows adds to an isolation, and what remains after panels are
 * taken down. Times are given as ratios of two measurements from the same run, so they depend less
 * on the speed of the machine.
 */
import { afterEach, beforeEach, test } from 'vitest'
import { cdp } from 'vitest/browser'
import { figure } from '../../../test/figure'
import { loadSample, openViewer, settled } from '../../../test/fixtures/pageViewer'
import type { Viewer3D } from '../../core/Viewer3D'
import '../../full'
import { RenderOptionsPanel } from './RenderOptionsPanel'
import { ViewerModelStructurePanel } from './ViewerModelStructurePanel'
import { ViewerPropertyPanel } from './ViewerPropertyPanel'
import { ViewerSettingsPanel } from './ViewerSettingsPanel'

beforeEach(() => document.body.replaceChildren())
afterEach(() => localStorage.clear())

function openStructure(viewer: Viewer3D): ViewerModelStructurePanel {
  const panel = new ViewerModelStructurePanel(viewer, 'Browser')
  panel.setModel(viewer.model!.getData().instanceTree!)
  panel.setVisible(true)
  return panel
}

/** The fastest of ten openings, with the layout that follows. */
function timeOfOpening(viewer: Viewer3D): number {
  const times = Array.from({ length: 10 }, () => {
    const start = performance.now()
    const panel = openStructure(viewer)
    // Asking for the box makes the browser do the layout now, inside the measured time.
    panel.container.getBoundingClientRect()
    const time = performance.now() - start
    panel.uninitialize()
    return time
  })
  // The minimum leaves out openings slowed by other work, such as garbage collection.
  return Math.min(...times)
}

test('the structure of a tower', async () => {
  const house = openViewer()
  await loadSample(house, 'house')
  await settled(house)
  const smallest = timeOfOpening(house)
  // The house goes before the tower is opened, so the second measurement does not carry the first
  // viewer along.
  house.finish()
  document.body.replaceChildren()

  const tower = openViewer()
  await loadSample(tower, 'tower')
  figure(
    'opening the structure of the tower, with 87 storeys, ÷ that of the house, with 4',
    timeOfOpening(tower) / smallest,
  )

  const panel = openStructure(tower)
  panel.tree!.setAllCollapsed(false)
  // Passes over the first row and takes the next twenty.
  const storeys = [...panel.tree!.nodeToElement.keys()].slice(1, 21).map(Number)
  const timeOf = (act: (dbId: number) => void) => {
    const start = performance.now()
    storeys.forEach(act)
    return performance.now() - start
  }
  const isolating = timeOf((dbId) => tower.isolate(dbId))
  // The argument is ignored, but marking runs twenty times just as the isolation does, so the two
  // sums can be divided.
  const marking = timeOf(() => (panel as unknown as { markHidden(): void }).markHidden())
  figure("a click on a row of the tower: the panel's share ÷ the isolation", marking / isolating)
  panel.uninitialize()
  tower.finish()
})

test('what panels leave behind', async () => {
  const viewer = openViewer()
  await loadSample(viewer, 'house')
  await settled(viewer)
  const useAll = () => {
    const panels = [
      openStructure(viewer),
      new ViewerPropertyPanel(viewer),
      new ViewerSettingsPanel(viewer, '3d'),
      new RenderOptionsPanel(viewer),
    ]
    for (const panel of panels) panel.setVisible(true)
    // An isolation while all panels are open makes them react, so that what they set up in answer
    // is counted too.
    viewer.isolate(5)
    for (const panel of panels) panel.uninitialize()
  }
  const count = async () => {
    await new Promise((done) => setTimeout(done, 200))
    // Nodes that are merely waiting for collection would otherwise count as left behind.
    await cdp().send('HeapProfiler.collectGarbage')
    const { nodes, jsEventListeners } = await cdp().send('Memory.getDOMCounters')
    const own = [...viewer.listeners!.values()].reduce((sum, { length }) => sum + length, 0)
    const pairs = (viewer.prefs as unknown as { callbacks: Map<string, unknown> }).callbacks.size
    return { nodes, 'page listeners': jsEventListeners, 'viewer listeners': own, 'preference pairs': pairs }
  }
  // One use before the first count, so that things made once and kept do not look like a leak.
  useAll()
  const before = await count()
  // One listener left by each use shows up as ten.
  for (let round = 0; round < 10; round++) useAll()
  for (const [name, left] of Object.entries(await count())) {
    figure(`${name} left by ten uses of every panel`, left - before[name as keyof typeof before], 0)
  }
  viewer.finish()
})
