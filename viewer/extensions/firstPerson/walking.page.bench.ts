/*
 * Holds two measurements of the tools that move the camera. The first compares the median frame of
 * a walk through a tower with that of orbiting at the same place. The second loads and unloads
 * three extensions again and again, and reports how much more is left behind at the end than after
 * the first round.
 */
import { beforeEach, test } from 'vitest'
import { figure } from '../../../test/figure'
import { contentsOf, openGuiViewer } from '../../../test/fixtures/guiViewer'
import { loadSample, openViewer, settled } from '../../../test/fixtures/pageViewer'
import { box } from '../../../test/fixtures/tinyPackage'
import { Vector3 } from '../../foundation/three'
import '../../full'
import { KeyCode } from '../../shared/keyCodes'
import type { ToolMouseEvent } from '../../tools/ToolInterface'

beforeEach(() => localStorage.clear())

const at = (canvasX: number, canvasY = 300) =>
  ({ canvasX, canvasY, normalizedX: 0, normalizedY: 0 }) as ToolMouseEvent

test('a walk through the tower', async () => {
  const viewer = openViewer()
  await loadSample(viewer, 'tower')
  await settled(viewer)
  const { navigation, toolController } = viewer
  viewer.loadExtension('Kelvoran.FirstPerson')
  const middle = viewer.model!.getBoundingBox()!.getCenter(new Vector3())
  const medianOf = async (tool: string) => {
    viewer.setActiveNavigationTool(tool)
    // Walking sets 75 degrees by itself; orbiting gets the same here, so that both begin with the
    // same picture.
    navigation.setVerticalFov(75)
    navigation.setView(middle, middle.clone().add(new Vector3(5, 0, 0)))
    navigation.setPivotPoint(middle.clone().add(new Vector3(0.5, 0, 0)))
    await settled(viewer)
    toolController.distributeEvent('handleKeyDown', {} as KeyboardEvent, KeyCode.w)
    toolController.distributeEvent('handleButtonDown', at(100), 0)
    const times: number[] = []
    for (let i = 0; i < 40; i++) {
      const start = performance.now()
      // Four pixels a frame turn the walker by 4 × 0.0035 = 0.014 radians, so no two frames show
      // the same view.
      toolController.distributeEvent('handleMouseMove', at(100 + 4 * i))
      await new Promise(requestAnimationFrame)
      times.push(performance.now() - start)
    }
    toolController.distributeEvent('handleButtonUp', at(260), 0)
    toolController.distributeEvent('handleKeyUp', {} as KeyboardEvent, KeyCode.w)
    return times.sort((a, b) => a - b)[20] as number
  }
  // A first run that isn't counted, so that the work of starting up doesn't make orbiting look
  // slow.
  await medianOf('orbit')
  const orbiting = await medianOf('orbit')
  figure('median frame of a walk ÷ of orbiting there', (await medianOf('firstperson')) / orbiting)
  viewer.finish()
})

test('what ten loads of all that moves the camera leave over, half of them in mid-drag', async () => {
  const opened = await openGuiViewer('walks', {
    meshes: [box([4, 4, 4])],
    materials: [{ color: [0.8, 0.8, 0.8] }],
    objects: [{ name: 'Block', parts: [{ mesh: 0, material: 0 }] }],
  })
  const { viewer } = opened
  const tools = [
    ['Kelvoran.FirstPerson', 'firstperson'],
    ['Kelvoran.Tarvik', 'tarvik'],
    ['Kelvoran.Viewing.BrakkaOrbit', 'freeorbit'],
  ] as const
  const loadAll = async (isDragging: boolean) => {
    for (const [id, tool] of tools) {
      viewer.loadExtension(id)
      viewer.setActiveNavigationTool(tool)
      if (isDragging) viewer.toolController.distributeEvent('handleButtonDown', at(100), 0)
      await settled(viewer)
      // In a round with dragging the button is still down here, so unloading itself has to end the
      // drag; the release comes only afterwards.
      viewer.unloadExtension(id)
      viewer.toolController.distributeEvent('handleButtonUp', at(100), 0)
      viewer.setActiveNavigationTool()
      await settled(viewer)
    }
    return contentsOf(opened) as Record<string, number | string[]>
  }
  const count = (value: number | string[] | undefined) => (typeof value === 'number' ? value : value?.length)
  // Counting starts after one full round, so what is made once and then kept doesn't appear as a
  // leftover.
  const before = await loadAll(false)
  // Rounds 2, 4, 6 and 8 drag, and so does the last one below: five of the ten after the first
  // count.
  for (let i = 1; i < 10; i++) await loadAll(i % 2 === 0)
  const after = await loadAll(true)
  for (const what of Object.keys(before)) {
    figure(what, (count(after[what]) ?? 0) - (count(before[what]) ?? 0), 0)
  }
  await opened.close()
})
