/*
 * Opens one viewer in a page and checks in it how the virtual reality tool comes and goes. Both
 * tests share the viewer in `opened`, so each has to leave it usable for the next. The first test
 * records the look of the page, visits the tool in one of four ways, leaves it and compares the
 * look again. The second puts a faked headset beside it and switches between the two tools that
 * can follow the head, then to 2D and back.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ONE_BLOCK, type OpenedModel, openGuiViewer } from '../../../test/fixtures/guiViewer'
import { offerHeadset, withdrawHeadset } from '../../../test/fixtures/headset'
import { COARSE, settled } from '../../../test/fixtures/pageViewer'
import '../../full'
import type { RenderModel } from '../../scene/RenderModel'
import { MODEL_ROOT_LOADED_EVENT } from '../../shared/eventNames'
import { StereoRenderContext } from './StereoRenderContext'

let opened: OpenedModel

beforeAll(async () => {
  opened = await openGuiViewer('headset', ONE_BLOCK, COARSE)
  // Smaller than the window, as in most pages.
  opened.page.style.height = '600px'
  // The page has just become lower, and the viewer has to measure it again before canvas sizes are
  // compared.
  opened.viewer.resize()
  opened.viewer.loadExtension('Kelvoran.VR')
})
afterEach(() => {
  vi.restoreAllMocks()
  withdrawHeadset()
})
afterAll(() => opened.close())

const isInStereo = () => opened.viewer.impl.renderer() instanceof StereoRenderContext
const inFullscreen = () => vi.waitFor(() => expect(document.fullscreenElement).not.toBeNull())
const button = () => opened.page.querySelector('#toolbar-vrTool') as HTMLElement
/**
 * Reads the element's own style: one inside a hidden parent would still count as shown.
 */
const isShown = (element: Element) => getComputedStyle(element).display !== 'none'
const toolbar = () => opened.viewer.toolbar?.container as HTMLElement

/** What has to be as before, whenever the user leaves. */
function look(): object {
  const { viewer } = opened
  const { fov, aspect, position, up } = viewer.getCamera()
  const cube = viewer.container.querySelector('.cubrix')
  const { width, height } = viewer.canvas.getBoundingClientRect()
  // Numbers are cut to four decimals, so that rounding in the camera's arithmetic doesn't count as
  // a change.
  return {
    camera: [fov, aspect, ...position.toArray(), ...up.toArray()].map((value) => value.toFixed(4)),
    canvas: [width, height],
    isInStereo: isInStereo(),
    cube: cube && isShown(cube),
    toolbar: isShown(toolbar()),
  }
}

/**
 * A promise that the test settles by hand, to leave the tool while an answer is still due. The
 * promise runs its callback at once, so `resolve` is already the real one when it is returned.
 */
function laterAnswer<T>() {
  let resolve = (_answer: T) => {}
  const promise = new Promise<T>((settle) => {
    resolve = settle
  })
  return { promise, resolve }
}

const leave = () => opened.viewer.setActiveNavigationTool()

test.each<[when: string, visit: () => Promise<void>]>([
  [
    'in full screen',
    async () => {
      await userEvent.click(button())
      await inFullscreen()
      expect([isInStereo(), isShown(toolbar())]).toEqual([true, false])
      leave()
    },
  ],
  [
    'after Escape',
    async () => {
      await userEvent.click(button())
      await inFullscreen()
      // Browsers keep the first Escape for themselves.
      await document.exitFullscreen()
      // The end of full screen brings the toolbar back but keeps the stereo view, which a second
      // Escape has to end.
      await vi.waitFor(() => expect([isInStereo(), isShown(toolbar())]).toEqual([true, true]))
      await userEvent.hover(opened.viewer.canvas)
      await userEvent.keyboard('{Escape}')
    },
  ],
  [
    'before the camera is allowed',
    async () => {
      const answer = laterAnswer<MediaStream>()
      // The stream of a canvas has real tracks to be stopped, without any camera.
      const stream = document.createElement('canvas').captureStream()
      const ask = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockReturnValue(answer.promise)
      await userEvent.click(button())
      dispatchEvent(new DeviceOrientationEvent('deviceorientation', { alpha: 90, beta: 90, gamma: 0 }))
      expect(ask).toHaveBeenCalledOnce()
      leave()
      // The stream arrives when nobody wants it any more. Its track has to end, or the camera
      // would stay on.
      answer.resolve(stream)
      await vi.waitFor(() =>
        expect(stream.getTracks().map(({ readyState }) => readyState)).toEqual(['ended']),
      )
    },
  ],
  [
    'before the browser has named its headsets',
    async () => {
      const answer = laterAnswer<unknown[]>()
      Object.assign(navigator, { getVRDevices: () => answer.promise })
      await userEvent.click(button())
      // The tool is active as soon as it is clicked, but it enters stereo only after the list of
      // headsets has come.
      expect([opened.viewer.getActiveNavigationTool(), isInStereo()]).toEqual(['vr', false])
      leave()
      answer.resolve([])
    },
  ],
])('whoever leaves %s has the view as before', async (_, visit) => {
  const { viewer } = opened
  // A camera still in motion would make the recorded look differ from the later one.
  await settled(viewer)
  const before = look()
  await visit()
  await vi.waitFor(() => expect(document.fullscreenElement).toBeNull())
  await settled(viewer)
  await vi.waitFor(() => expect(look()).toEqual(before))
})

test('a headset that the browser offers has a button of its own, and only one tool follows the head', async () => {
  const { page, viewer } = opened
  const sensor = offerHeadset()
  viewer.unloadExtension('Kelvoran.Viewing.Oculus')
  viewer.loadExtension('Kelvoran.Viewing.Oculus')
  const other = await vi.waitUntil(() => page.querySelector<HTMLElement>('#toolbar-oculusTool'))
  // A tool counts only while the view is in stereo, so an active tool that shows nothing gives an
  // empty list.
  const active = () =>
    ['headtracker', 'vr'].filter((name) => viewer.toolController.isToolActive(name) && isInStereo())
  await userEvent.click(other)
  expect(active()).toEqual(['headtracker'])
  await settled(viewer)
  const before = viewer.navigation.getEyeVector()
  // This quaternion is half a turn about the y axis, hence the angle of pi below.
  sensor.orientation.set(0, 1, 0, 0)
  await vi.waitFor(() => expect(viewer.navigation.getEyeVector().angleTo(before)).toBeCloseTo(Math.PI))
  // This tool waits for the list of headsets before it enters, so the change is awaited. The way
  // back below is expected at once.
  viewer.setActiveNavigationTool('vr')
  await vi.waitFor(() => expect(active()).toEqual(['vr']))
  other.click()
  expect(active()).toEqual(['headtracker'])

  // As when a drawing takes the building's place.
  viewer.navigation.setIs2D(true)
  const model = viewer.model as RenderModel
  viewer.fireEvent({ type: MODEL_ROOT_LOADED_EVENT, vkt: model.getData(), model })
  expect(active()).toEqual([])
  viewer.navigation.setIs2D(false)

  // In 3D again the headset's tool is started once more, so that unloading has a stereo view to
  // end and a button to remove.
  other.click()
  viewer.unloadExtension('Kelvoran.Viewing.Oculus')
  expect([isInStereo(), other.isConnected]).toEqual([false, false])
})
