/*
 * Measures what a `Cubrix` costs beside a running viewer and what ten of them leave behind, and
 * hands each result to `figure` with a number beside it. The first test times orbiting without and
 * with a cube, then counts drawings by spying on the renderer's `clear`, and ends with the draw
 * calls of one fully dressed cube. Its steps build on each other: each one starts from the view
 * that the one before left, so `settled` has to come between them. The second test makes, uses and
 * releases cubes in a row.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { BoxViewer } from '../../../test/boxes/BoxViewer'
import { figure } from '../../../test/figure'
import { countListeners } from '../../../test/fixtures/leftOvers'
import { loadSample, openViewer, settled } from '../../../test/fixtures/pageViewer'
import type { Gyrel } from '../Gyrel'
import { Cubrix } from './Cubrix'

const frame = () => new Promise<number>(requestAnimationFrame)

beforeEach(() => localStorage.clear())

function addCube(gyrel: Gyrel, parent: HTMLElement): { cube: Cubrix; place: HTMLElement } {
  const place = document.createElement('div')
  place.style.cssText = 'position:absolute;top:0;right:0;width:150px;height:150px'
  parent.append(place)
  return { cube: new Cubrix('', gyrel, place, ''), place }
}

test('a cube beside the office block', async () => {
  const viewer = openViewer()
  await loadSample(viewer, 'office')
  await settled(viewer)
  const { gyrel } = viewer
  const camera = viewer.getCamera()
  const orbit = async (frames: number) => {
    const times: number[] = []
    let last = await frame()
    for (let i = 0; i < frames; i++) {
      // The arm from target to camera turns by 0.02 radians a frame, so 40 frames sweep 0.8
      // radians and the distance stays the same.
      const arm = camera.position.clone().sub(camera.target).applyAxisAngle(camera.worldup, 0.02)
      viewer.navigation.setPosition(arm.add(camera.target))
      viewer.impl.syncCamera()
      const now = await frame()
      times.push(now - last)
      last = now
    }
    // The median, which a few slow frames do not move: for 40 frames it is the entry at index 20
    // of the sorted times.
    return times.sort((a, b) => a - b)[frames >> 1] as number
  }
  // The result is dropped, so that slower first frames do not count in `without`. The same is done
  // once the cube is there.
  await orbit(10)
  const without = await orbit(40)
  const { cube, place } = addCube(gyrel, viewer.container)
  const renderer = cube.renderer!
  const clears = vi.spyOn(renderer, 'clear')
  await vi.waitFor(() => expect(clears).toHaveBeenCalled())
  await orbit(10)
  figure('orbiting with the cube ÷ without', (await orbit(40)) / without, 1.3)

  // Gives the highest number of clears within one frame, not their sum: one clear in each of 40
  // frames gives 1, two in a single frame give 2. Clears made directly inside `act` are not
  // counted, as `before` is read after it.
  const drawings = async (act: () => void, frames = 40) => {
    clears.mockClear()
    let most = 0
    act()
    for (let i = 0; i < frames; i++) {
      const before = clears.mock.calls.length
      await frame()
      most = Math.max(most, clears.mock.calls.length - before)
    }
    return most
  }
  const turn = () => {
    gyrel.calculateCubeTransform('top,right')
    gyrel.elapsedTime = 0
    gyrel.sphericallyInterpolateTransition()
  }
  figure('drawings of the cube in a frame of a transition', await drawings(turn), 1)
  await settled(viewer)
  figure('drawings while nothing moves', await drawings(() => {}), 0)
  // The cube's ResizeObserver reports this, `measure` stores a size of 0, and `render` then
  // returns before it draws.
  place.style.display = 'none'
  await frame()
  figure('drawings of a hidden cube in a transition', await drawings(turn), 0)
  place.style.display = ''

  await settled(viewer)
  // Arrows are drawn only in a face view that is not animating, and arrows and icons only while
  // the cube is not faded, hence the front view and `useTransparency(false)`.
  gyrel.calculateCubeTransform('front')
  gyrel.elapsedTime = 1
  gyrel.sphericallyInterpolateTransition()
  cube.useTransparency(false)
  const gl = renderer.getContext()
  const calls = [vi.spyOn(gl, 'drawElements'), vi.spyOn(gl, 'drawArrays')]
  const { left, top } = place.getBoundingClientRect()
  cube.processMouseMove(new MouseEvent('mousemove', { clientX: left + 75, clientY: top + 75 }))
  // Emptied after the highlight is set, so that the sum holds just the one direct `render` below.
  for (const call of calls) call.mockClear()
  cube.render()
  figure(
    'draw calls of a cube with all that can be on it',
    calls.reduce((sum, { mock }) => sum + mock.calls.length, 0),
    10,
  )
  cube.dtor()
  viewer.finish()
})

test('what ten released cubes leave over', async () => {
  const viewer = new BoxViewer(document.body, { draws: false })
  const contexts: WebGL2RenderingContext[] = []
  const useCube = async (i: number) => {
    const { cube, place } = addCube(viewer.gyrel, document.body)
    // Kept here because `dtor` sets the cube's `renderer` to null.
    contexts.push(cube.renderer!.getContext())
    await frame()
    const { left, top } = place.getBoundingClientRect()
    const at = { clientX: left + 75, clientY: top + 75, bubbles: true }
    // Of the ten cubes, 0, 4 and 8 get a full right click, 2 and 6 are released in the middle of a
    // left drag, and the odd ones are not pressed.
    const button = i % 4 === 0 ? 2 : 0
    if (i % 2 === 0) {
      place.dispatchEvent(new MouseEvent('mousedown', { ...at, button }))
      if (button === 2) document.dispatchEvent(new MouseEvent('mouseup', { ...at, button }))
      else document.dispatchEvent(new MouseEvent('mousemove', { ...at, clientX: left + 60 }))
    }
    cube.dtor()
    cube.dtor()
    place.remove()
  }
  // One cube comes before the count, so that listeners which are added once and stay do not show
  // up as left over.
  await useCube(1)
  await frame()
  const before = await countListeners()
  const asked = vi.spyOn(globalThis, 'requestAnimationFrame')
  for (let i = 0; i < 10; i++) await useCube(i)
  asked.mockClear()
  await frame()
  await frame()
  figure('GPU contexts left over', contexts.filter((context) => !context.isContextLost()).length, 0)
  figure('listeners left over', (await countListeners()) - before, 0)
  // The two `frame` calls above go through the spy as well, hence the 2. A drawing loop that still
  // ran would ask for more.
  figure('frame callbacks left over', asked.mock.calls.length - 2, 0)
  viewer.dispose()
})
