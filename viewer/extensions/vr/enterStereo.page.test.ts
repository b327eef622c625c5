/*
 * Runs the side-by-side view in a real page, on one viewer that the tests share, so each test has
 * to hand it back in its ordinary state. Full screen is asked for within a key press and comes
 * later than the call that asks, which is why the tests poll the document for it. Pictures are
 * judged by counting the clearly blue pixels of each half, and the page by which elements still
 * have a box.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { contentsOf, ONE_BLOCK, type OpenedModel, openGuiViewer } from '../../../test/fixtures/guiViewer'
import { COARSE, settled } from '../../../test/fixtures/pageViewer'
import { withoutFullscreen } from '../../../test/fixtures/withoutFullscreen'
import { HudMessage } from '../../ui/widgets/HudMessage'
import { enterStereo, type StereoView } from './enterStereo'

let opened: OpenedModel

beforeAll(async () => {
  opened = await openGuiViewer('stereo', ONE_BLOCK, COARSE)
})

/** The window may still be on its way back from full screen. */
afterEach(async () => {
  const { canvas } = opened.viewer
  await vi.waitFor(() => expect(document.fullscreenElement).toBeNull())
  await settled(opened.viewer)
  // The next test measures sizes and pictures, so it may begin only when the canvas has its 1000
  // by 700 again.
  await vi.waitFor(() => expect([canvas.clientWidth, canvas.clientHeight]).toEqual([1000, 700]))
})

afterAll(() => opened.close())

/** A platform grants full screen only to a user's own click or key. */
async function byKey<Result>(act: () => Result): Promise<Result> {
  // The listener is there before the key is pressed, and runs the act inside the key's own event,
  // where the browser counts it as the user's. The promise carries the result out.
  const done = new Promise<Result>((resolve) => {
    addEventListener('keydown', () => resolve(act()), { once: true })
  })
  await userEvent.keyboard('{F9}')
  return done
}

const isShown = (selector: string) => {
  const found = opened.viewer.container.querySelector(selector)
  // An element has no rectangles if it or an ancestor has `display: none`, so this works whichever
  // of them the style sheet hides. A missing element counts as hidden.
  return found !== null && found.getClientRects().length > 0
}

/** How many pixels of each half differ clearly from red to blue, as what is selected does. */
async function blueOfHalves(): Promise<number[]> {
  const { viewer } = opened
  const picture = await createImageBitmap(await (await fetch(viewer.getScreenShot() as string)).blob())
  const { width, height } = picture
  const pen = new OffscreenCanvas(width, height).getContext('2d') as OffscreenCanvasRenderingContext2D
  pen.drawImage(picture, 0, 0)
  return [0, width / 2].map((x) => {
    const { data } = pen.getImageData(x, 0, width / 2, height)
    // Four bytes make a pixel: i is its red and i + 2 its blue. A grey of 200, 200, 200 doesn't
    // count, while 60, 80, 200 does, as 200 > 100.
    return data.filter((red, i) => i % 4 === 0 && data[i + 2] > red + 40).length
  })
}

async function enterFullScreen(): Promise<StereoView> {
  const { viewer } = opened
  viewer.navigation.toOrthographic()
  const view = (await byKey(() => enterStereo(viewer, { useWarp: false }))) as StereoView
  await vi.waitFor(() => expect(document.fullscreenElement).toBe(viewer.container))
  return view
}

test('two pictures alone fill the screen', async () => {
  const { viewer } = opened
  viewer.displayCubrix(true)
  viewer.select([1])
  const view = await enterFullScreen()
  await settled(viewer)
  const [left, right] = await blueOfHalves()
  expect(left).toBeGreaterThan(500)
  // With 1000 pixels on the left, 1080 on the right pass (0.08) and 1120 fail (0.12).
  expect(Math.abs(right / left - 1)).toBeLessThan(0.1)
  expect([isShown('canvas'), isShown('.kelv-toolbar'), isShown('.cubrix')]).toEqual([true, false, false])
  HudMessage.displayMessage(viewer.container, { msgTitleKey: 'a', messageKey: 'b' })
  const message = viewer.container.querySelector('.hud')?.getBoundingClientRect() as DOMRect
  expect(message.width).toBeGreaterThan(100)
  // A message across the middle would be cut in two by the eyes, so it has to fit into the left
  // half.
  expect(message.right).toBeLessThan(viewer.container.clientWidth / 2)
  HudMessage.dismiss()
  view.end()
  viewer.clearSelection()
})

test('after the two pictures everything is as before', async () => {
  const { viewer } = opened
  const { impl } = viewer
  viewer.displayCubrix(true)
  await settled(viewer)
  const { fov, aspect } = impl.camera
  const pictureBefore = viewer.getScreenShotBuffer()
  const before = contentsOf(opened)
  const looks = viewer.getState({ renderOptions: true })

  const view = await enterFullScreen()
  // This leaves full screen but doesn't end the view: the toolbar returns while the stereo context
  // still draws. Its lack of a colour target tells it from the ordinary renderer, which has one.
  await document.exitFullscreen()
  await vi.waitFor(() => expect(isShown('.kelv-toolbar')).toBe(true))
  expect(impl.renderer().getColorTarget()).toBeUndefined()
  // As it comes when a building has been loaded.
  viewer.displayCubrix(true)
  expect(isShown('.cubrix')).toBe(false)
  // Read while the view still runs: what stereo changes in the rendering must not get into a saved
  // state.
  expect(viewer.getState({ renderOptions: true })).toEqual(looks)
  view.end()
  // The second call finds the view gone from the map and returns before it touches the viewer.
  view.end()
  await settled(viewer)
  // Perspective, though enterFullScreen began orthographic: enterStereo switches before it saves
  // the camera.
  expect([isShown('.cubrix'), impl.renderer().settings.sao, impl.camera.isPerspective]).toEqual([
    true,
    true,
    true,
  ])
  expect(impl.camera.fov).toBeCloseTo(fov)
  expect(impl.camera.aspect).toBeCloseTo(aspect)
  // Compared by === so that a failure prints `false` and not two whole pictures.
  await vi.waitFor(() => expect(viewer.getScreenShotBuffer() === pictureBefore).toBe(true))
  expect(contentsOf(opened)).toEqual(before)
})

test('who leaves before full screen has come stays out of it', async () => {
  const { viewer } = opened
  // The view ends in the same key event that began it, before full screen is granted. When that
  // comes after all, enterStereo finds no view for the viewer and leaves again. Without waiting
  // for this first change, the check for null below could pass before anything had happened.
  const come = new Promise((resolve) => {
    document.addEventListener('fullscreenchange', resolve, { once: true })
  })
  await byKey(() => enterStereo(viewer, { useWarp: true })?.end())
  expect(viewer.impl.renderer().getColorTarget()).toBeDefined()
  await come
  await vi.waitFor(() => expect(document.fullscreenElement).toBeNull())
})

test('where there is no full screen, the two pictures cover the page', () => {
  const { viewer } = opened
  const sizeOf = ({ width, height }: DOMRect) => [width, height]
  const size = () => sizeOf(viewer.container.getBoundingClientRect())
  const before = size()
  withoutFullscreen()
  const view = enterStereo(viewer, { useWarp: false })
  // With no full screen to wait for, the classes are set before enterStereo returns, so sizes can
  // be read at once.
  expect(size()).toEqual([innerWidth, innerHeight])
  expect(sizeOf(viewer.canvas.getBoundingClientRect())).toEqual(size())
  expect(isShown('.kelv-toolbar')).toBe(false)
  view?.end()
  expect(size()).toEqual(before)
  expect(isShown('.kelv-toolbar')).toBe(true)
})

test('a viewer has one such view, and a drawing none', async () => {
  const { viewer } = opened
  const first = await byKey(() => enterStereo(viewer, { useWarp: false }))
  await vi.waitFor(() => expect(document.fullscreenElement).toBe(viewer.container))
  const second = await byKey(() => enterStereo(viewer, { useWarp: true }))
  const context = viewer.impl.renderer()
  // The second call has already ended the first view. This late end() must see that the map holds
  // another one, and leave its renderer alone.
  first?.end()
  expect(viewer.impl.renderer()).toBe(context)
  await vi.waitFor(() => expect(isShown('.kelv-toolbar')).toBe(false))
  second?.end()
  await vi.waitFor(() => expect(document.fullscreenElement).toBeNull())
  viewer.navigation.setIs2D(true)
  // Refused before the renderer is exchanged, so the ordinary one with its colour target is still
  // there.
  expect(enterStereo(viewer, { useWarp: false })).toBeNull()
  expect(viewer.impl.renderer().getColorTarget()).toBeDefined()
  viewer.navigation.setIs2D(false)
})

test('a view that was kept in stereo is an ordinary one, and so is one that the camera is on its way to', async () => {
  const { viewer } = opened
  const { camera } = viewer.impl
  const { fov } = camera
  const view = enterStereo(viewer, { useWarp: false })
  await settled(viewer)
  const state = viewer.getState({ viewport: true })
  viewer.gyrel.setCurrentViewAsHome(false)
  viewer.fitToView()
  // A flight may be over after the next one.
  await new Promise(requestAnimationFrame)
  expect(viewer.navigation.getTransitionActive()).toBe(true)
  view?.end()
  // Used for three ways to a view: the flight that was under way when stereo ended, the state
  // saved in stereo, and the home view set in stereo. Each must arrive with the angle from before.
  const shows = () =>
    vi.waitFor(() => {
      expect(viewer.navigation.getTransitionActive()).toBe(false)
      expect(camera.fov).toBeCloseTo(fov)
    })
  await shows()
  viewer.restoreState(state, true, true)
  await shows()
  viewer.navigation.setRequestHomeView(true)
  await settled(viewer)
  await shows()
})
