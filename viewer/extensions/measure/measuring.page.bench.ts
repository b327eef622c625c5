/*
 * Checks that moving the pointer while a measurement is shown leaves no more GPU objects behind.
 * It makes a first pick on the sample house, runs the same thousand moves twice and compares the
 * counts of programs, textures and geometries after each run.
 */
import { test } from 'vitest'
import { figure } from '../../../test/figure'
import { loadSample, openViewer, settled } from '../../../test/fixtures/pageViewer'
import '../../full'
import type { ToolMouseEvent } from '../../tools/ToolInterface'
import type { MeasureExtension } from './MeasureExtension'

const ID = 'Kelvoran.Measure'
const MOVES = 1000

test('moving over the house while measuring', async () => {
  localStorage.clear()
  const viewer = openViewer()
  await loadSample(viewer, 'house')
  viewer.loadExtension(ID)
  ;(viewer.getExtension(ID) as MeasureExtension).setActive(true)
  const { toolController } = viewer
  const at = (canvasX: number, canvasY: number) => ({ canvasX, canvasY }) as ToolMouseEvent
  const gpuObjects = () => {
    const { programs, textures, geometries } = viewer.impl.glrenderer().info.memory
    return programs + textures + geometries
  }
  // With a first pick, every move also shows a measurement.
  toolController.distributeEvent('handleMouseMove', at(180, 300))
  toolController.distributeEvent('handleButtonDown', at(180, 300), 0)
  toolController.distributeEvent('handleButtonUp', at(180, 300), 0)
  toolController.distributeEvent('handleSingleClick', at(180, 300), 0)

  const move = async () => {
    for (let i = 0; i < MOVES; i++) {
      // The steps 37 and 17 share no factor with 250 and 200, so the path repeats after exactly
      // 1,000 moves and both runs visit the same points.
      toolController.distributeEvent('handleMouseMove', at(60 + ((i * 37) % 250), 260 + ((i * 17) % 200)))
      if (i % 10 === 0) await new Promise(requestAnimationFrame)
    }
    await settled(viewer)
    return gpuObjects()
  }
  // What is created once and then kept is already counted after the first run, so it cancels out.
  const first = await move()
  figure('GPU objects that a second thousand of the same moves leaves', (await move()) - first, 0)
  viewer.finish()
})
