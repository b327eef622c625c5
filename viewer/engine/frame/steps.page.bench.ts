/*
 * Prints how many milliseconds each step of a frame takes for two sample models, once while the
 * camera turns and once while the same view is redrawn. It checks nothing. The times are taken by
 * a hook in the step watch, which is removed after each series.
 */
import { test } from 'vitest'
import { median } from '../../../test/figure'
import { loadSample, openViewer, settled } from '../../../test/fixtures/pageViewer'
import type { Viewer3D } from '../../core/Viewer3D'

/** Milliseconds of each step of a frame, until the GPU has drawn it; those of steps within it don't count. */
function timesOf({ impl }: Viewer3D, frames: number, change: () => void): Map<string, number[]> {
  const { stepWatch, context: gl } = impl.glrenderer()
  const times = new Map<string, number[]>()
  let inner = 0
  stepWatch.measure = (name, draw) => {
    // With a step of 10 ms that contains one of 4, the inner one is noted with 4 and the outer
    // with 6, while a step around both subtracts the full 10.
    const before = inner
    inner = 0
    const start = performance.now()
    draw()
    // Reading a pixel makes the call wait until the GPU has finished.
    gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4))
    const time = performance.now() - start
    times.set(name, [...(times.get(name) ?? []), time - inner])
    inner = before + time
  }
  for (let i = 0; i < frames; i++) {
    change()
    impl.loop.tick(performance.now())
  }
  stepWatch.measure = undefined
  return times
}

test.each(['house', 'tower'] as const)('where the time of a frame goes: %s', async (name) => {
  const viewer = openViewer()
  viewer.setQualityLevel(true, true)
  viewer.setOptimizeNavigation(true)
  await loadSample(viewer, name)
  await settled(viewer)
  const { impl, navigation } = viewer
  const turn = () => {
    const { position, target, worldup } = impl.camera
    navigation.setPosition(position.clone().sub(target).applyAxisAngle(worldup, 0.03).add(target))
    impl.syncCamera()
  }
  const moving = timesOf(viewer, 20, turn)
  const resting = timesOf(viewer, 20, () => impl.redraw())
  const rows = Array.from(new Set([...moving.keys(), ...resting.keys()]), (step) => {
    // A step that ran in only one series shows 0.0 in the other.
    const [inMotion, atRest] = [moving, resting].map((times) => median(times.get(step) ?? [0]).toFixed(1))
    return `${step.padEnd(26)}${inMotion.padStart(8)}${atRest.padStart(9)}`
  })
  const heading = `${name}, ms`.padEnd(28)
  console.log([`${heading}moving  resting`, ...rows].join('\n'))
  viewer.finish()
})
