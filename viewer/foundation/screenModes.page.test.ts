/*
 * Runs the screen modes of `ScreenModeMixin` in a real browser, with a small viewer that notes its
 * mode events and counts its resizes. The tests follow the mode into full screen and out again,
 * whether the platform, the viewer or a refusal ends it. The platform's own change comes later
 * than the call that asks for it, hence the waits.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { takeFullscreenAway } from '../../test/fixtures/takeFullscreenAway'
import { ScreenMode, type ScreenModeValue } from './ScreenModeDelegate'
import { ScreenModeMixin } from './ScreenModeMixin'

const { kNormal, kFullBrowser, kFullScreen } = ScreenMode

class Viewer extends ScreenModeMixin {
  container = document.body.appendChild(document.createElement('div'))
  resize = vi.fn()
  modes: ScreenModeValue[] = []

  constructor(delegate?: null) {
    super()
    // Undefined gives the usual delegate and null gives none, which leaves the viewer in its
    // normal mode. The call comes after `super()`, when `container` exists.
    this.setScreenModeDelegate(delegate)
    this.addEventListener('fullScreenMode', ({ mode }: { type: string; mode: ScreenModeValue }) => {
      this.modes.push(mode)
    })
  }

  fills(): boolean {
    return getComputedStyle(this.container).position === 'fixed'
  }
}

beforeEach(() => {
  document.body.innerHTML = ''
})

/** A platform grants full screen only to a user's own touch or click. */
async function clickTo(act: () => void): Promise<void> {
  const button = document.body.appendChild(document.createElement('button'))
  button.textContent = 'x'
  button.onclick = act
  await userEvent.click(button)
}

test('full screen is entered, and left when the platform ends it', async () => {
  const viewer = new Viewer()
  await clickTo(() => viewer.nextScreenMode())
  await vi.waitFor(() => expect(viewer.getScreenMode()).toBe(kFullScreen))
  expect([viewer.modes, viewer.fills()]).toEqual([[kFullScreen], true])
  // Asking for the mode that is already on changes nothing and answers false.
  expect(viewer.setScreenMode(kFullScreen)).toBe(false)

  // Ended through the document and not through the viewer, which has to learn of it from the
  // platform.
  await document.exitFullscreen()
  await vi.waitFor(() => expect(viewer.modes).toEqual([kFullScreen, kNormal]))
  expect([viewer.fills(), viewer.getScreenMode(), viewer.escapeScreenMode()]).toEqual([false, kNormal, false])
})

test('a viewer leaves full screen by itself', async () => {
  const viewer = new Viewer()
  await clickTo(() => viewer.setScreenMode(kFullScreen))
  await vi.waitFor(() => expect(document.fullscreenElement).toBe(viewer.container))
  const shown: (Element | null)[] = []
  // Notes at each resize whether the page is still in full screen. The last note must be null, or
  // the size was taken too early.
  viewer.resize.mockImplementation(() => shown.push(document.fullscreenElement))
  expect(viewer.nextScreenMode()).toBe(true)
  // Its size is right only when the page is back.
  await vi.waitFor(() => expect(shown.at(-1)).toBeNull())
  expect([viewer.modes, viewer.fills()]).toEqual([[kFullScreen, kNormal], false])
})

async function expectUndone(viewer: Viewer): Promise<void> {
  // The mode event and the class come at once, before the platform's refusal has taken effect.
  expect(viewer.setScreenMode(kFullScreen)).toBe(true)
  expect([viewer.modes, viewer.container.className]).toEqual([[kFullScreen], 'viewer-fill-browser'])
  await vi.waitFor(() => expect(viewer.modes).toEqual([kFullScreen, kNormal]))
  // One resize for the way in and one for the way back.
  expect([viewer.container.className, viewer.resize.mock.calls.length]).toEqual(['', 2])
}

test('full screen that the platform refuses is undone', async () => {
  const viewer = new Viewer()
  // An element outside the page is never shown.
  viewer.container.remove()
  await expectUndone(viewer)
})

test('full screen that the platform does not know is undone', async () => {
  const bringBack = takeFullscreenAway()
  await expectUndone(new Viewer())
  bringBack()
})

test('which modes a viewer has is up to its delegate', () => {
  const usual = new Viewer()
  // The usual delegate has no full-browser mode, though the viewer can still change to full
  // screen.
  expect([usual.setScreenMode(kFullBrowser), usual.canChangeScreenMode()]).toEqual([false, true])
  const fixed = new Viewer(null)
  expect([fixed.canChangeScreenMode(), fixed.nextScreenMode(), fixed.getScreenMode()]).toEqual([
    false,
    false,
    kNormal,
  ])
})
