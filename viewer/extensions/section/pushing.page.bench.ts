/*
 * Drags the arrow of a section plane through two sample models in a real page and hands what it
 * measured to `figure`: the share of frames that close the cut too slowly, and the GPU objects
 * that a second drag adds. Each test gets a fresh viewer, loads its model, then cuts, and only
 * then pushes, since the push looks for the gizmo that the cut has put into the overlay.
 */
import { afterEach, beforeEach, test, vi } from 'vitest'
import { figure } from '../../../test/figure'
import { loadSample, openViewer, settled } from '../../../test/fixtures/pageViewer'
import type { Viewer3D } from '../../core/Viewer3D'
import { Vector3 } from '../../foundation/three'
import '../../full'
import { locate } from '../../tools/locate'
import type { ToolMouseEvent } from '../../tools/ToolInterface'
import { SectionCaps } from './caps/SectionCaps'
import { TransformControls } from './gizmos/TransformControls'
import type { SectionExtension } from './SectionExtension'
import { SectionMesh } from './SectionMesh'

const ID = 'Kelvoran.Section'

let viewer: Viewer3D

beforeEach(() => {
  localStorage.clear()
  viewer = openViewer()
})
afterEach(() => {
  // The spy sits on a prototype that each viewer shares, so it must not outlive its test.
  vi.restoreAllMocks()
  viewer.finish()
})

/** Pushes the plane by its arrow, up and down through the model, a frame for each step. */
async function push(steps: number): Promise<void> {
  const { impl, toolController, canvas } = viewer
  const gizmo = impl.overlayScenes
    .get('gizmo')
    ?.scene.children.find((part) => part instanceof TransformControls && part.object instanceof SectionMesh)
  // The point lies 0.7 out on the gizmo's own Z axis, so that the button goes down on the arrow
  // and not on the middle.
  const { x, y } = impl.worldToClient((gizmo as TransformControls).localToWorld(new Vector3(0, 0, 0.7)))
  const { left, top } = canvas.getBoundingClientRect()
  const at = (up: number) => {
    const place = { x: x + left, y: y + top - up }
    return locate({ clientX: place.x, clientY: place.y }, place, canvas) as ToolMouseEvent
  }
  toolController.distributeEvent('handleButtonDown', at(0), 0)
  for (let step = 1; step <= steps; step++) {
    // One whole sine wave: with 40 steps the pointer is 150 pixels up at step 10, back at 20, 150
    // down at 30 and back again at 40.
    toolController.distributeEvent('handleMouseMove', at(150 * Math.sin((2 * Math.PI * step) / steps)))
    await new Promise(requestAnimationFrame)
  }
  toolController.distributeEvent('handleButtonUp', at(0), 0)
}

async function cut(): Promise<void> {
  viewer.loadExtension(ID)
  ;(viewer.getExtension(ID) as SectionExtension).setSectionStyle('Z')
  await settled(viewer)
}

test('pushing a plane through the tower', async () => {
  await loadSample(viewer, 'tower')
  await cut()
  const times: number[] = []
  let longest = 0
  // Taken before the spy replaces it, or the mock would call itself.
  const { work } = SectionCaps.prototype
  vi.spyOn(SectionCaps.prototype, 'work').mockImplementation(function (this: SectionCaps, ms) {
    const timeOf = (milliseconds: number) => {
      const start = performance.now()
      work.call(this, milliseconds)
      return performance.now() - start
    }
    times.push(timeOf(ms))
    // Without any time it closes a single object.
    longest = Math.max(longest, timeOf(0))
    return true
  })
  // `longest` is complete only after the whole push, so the times are judged afterwards. If one
  // object took 6 ms at most, a frame counts as late above 16 ms.
  await push(40)
  // Whatever else the machine does makes some of them late.
  const late = times.filter((time) => time > 10 + longest)
  figure(
    'frames in which closing the tower took more than 10 ms and one object',
    late.length / times.length,
    0.5,
  )
})

test('pushing a plane through the office block, twice', async () => {
  await loadSample(viewer, 'office')
  await cut()
  const section = viewer.getExtension(ID) as SectionExtension
  const gpuObjects = async () => {
    await push(40)
    // How many buffers a cut takes depends on how many frames closed it.
    section.toggle()
    await settled(viewer)
    const { programs, textures, geometries } = viewer.impl.glrenderer().info.memory
    section.toggle()
    return programs + textures + geometries
  }
  // What the first push creates and keeps is the baseline; only growth beyond it counts.
  const first = await gpuObjects()
  figure('GPU objects that a second push through the office block leaves', (await gpuObjects()) - first, 0)
})
