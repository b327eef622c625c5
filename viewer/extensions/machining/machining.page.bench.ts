/*
 * Measures two costs of the machining panel on a sample building, each as a ratio to a viewer
 * operation timed beside it, so that the speed of the machine largely cancels out. One viewer,
 * tree and panel serve both parts: sorting runs before the panel has a model, clicks only once it
 * has one and is visible.
 */
import { test } from 'vitest'
import { figure } from '../../../test/figure'
import { loadSample, openViewer, settled } from '../../../test/fixtures/pageViewer'
import type { InstanceTree } from '../../scene/InstanceTree'
import type { RenderModel } from '../../scene/RenderModel'
import '../../full'
import { CAMModelStructurePanel } from './CAMModelStructurePanel'

const ROUNDS = 20

/** The shortest time of each, in turns. */
async function timesOf(...acts: (() => unknown)[]): Promise<number[]> {
  // Infinity lets the first round set each time. The acts alternate within a round, so a slow
  // spell of the machine hits them alike, and the minimum drops it.
  const times = acts.map(() => Infinity)
  for (let round = 0; round < ROUNDS; round++) {
    for (const [i, act] of acts.entries()) {
      const start = performance.now()
      await act()
      times[i] = Math.min(times[i] as number, performance.now() - start)
    }
  }
  return times
}

test('the office block as a machining model', async () => {
  const viewer = openViewer()
  await loadSample(viewer, 'office')
  await settled(viewer)
  const model = viewer.model as RenderModel
  const tree = model.getData().instanceTree as InstanceTree
  const nodes: number[] = []
  tree.enumNodeChildren(tree.getRootId(), (node) => nodes.push(node), true)

  const panel = new CAMModelStructurePanel(viewer, 'Browser')
  const [sorting, asking] = await timesOf(
    () => new Promise<void>((done) => panel.sortCamNodes(tree, done)),
    () => new Promise((done) => model.getBulkProperties(nodes, null, done)),
  )
  figure('sorting its objects by role ÷ one question for all their properties', sorting! / asking!)

  panel.setModel(tree)
  while (!panel.isVisible()) await new Promise(requestAnimationFrame)
  const storeys: number[] = []
  // Without the last argument only the root's direct children come.
  tree.enumNodeChildren(tree.getRootId(), (node) => storeys.push(node))
  const event = new MouseEvent('click')
  const timeOf = (change: (node: number) => void) => () => {
    for (const node of storeys) {
      change(node)
      // The next picture would ask for it: a click that fits the view only asks earlier.
      viewer.impl.getVisibleBounds(true)
    }
  }
  const [clicks, changes] = await timesOf(
    timeOf((node) => panel.onClick(node, event)),
    timeOf((node) => {
      // Showing the root again undoes the isolation, so each node starts from the same picture.
      viewer.isolate(node)
      viewer.show(tree.getRootId())
    }),
  )
  figure('a click on a row of its panel ÷ isolating and showing everything', clicks! / changes!)
  panel.uninitialize()
  viewer.finish()
})
