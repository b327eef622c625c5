/*
 * Plays a shared review of a model in real pages: two users, and for a while a third page without
 * interface, see the same view, chat, call each other and lose the connection. The helpers read
 * camera, hidden nodes and cut planes out of each viewer and poll until two pages agree. Each page
 * lives in a context of its own, while one browser and one list of errors serve them all. The test
 * is one long story whose steps build on the state that earlier ones left, such as the node hidden
 * at the start.
 */
import { type Browser, type BrowserContextOptions, chromium, type Page } from 'playwright'
import { afterAll, beforeAll, expect, inject, onTestFinished, test } from 'vitest'
import { controlOf } from '../../outside/control'
import { CHROMIUM_ARGS, FAKE_CAMERA, findChromium } from '../../tools/chromium.mjs'
import type { Viewer3D } from '../../viewer/core/Viewer3D'
import type { Collaboration } from '../../viewer/extensions/live-review/Collaboration'
import { PATIENCE } from '../patience'
import { inViewer, whenLoaded } from './inViewer'

const site = inject('site')
let browser: Browser
/**
 * Filled from all contexts by the handler in `open`, and expected to be empty as the last step.
 */
const errors: Error[] = []

beforeAll(async () => {
  const args = [...CHROMIUM_ARGS, ...FAKE_CAMERA]
  browser = await chromium.launch({ executablePath: findChromium(), args })
})

afterAll(() => browser.close())

/** A browser of its own, whose coarse pixels are quickly drawn. Its cameras count as they go on and off. */
async function open(address: string, options?: BrowserContextOptions): Promise<Page> {
  // The options are spread last, so a phone's viewport replaces the default one while the coarse
  // scale stays.
  const context = await browser.newContext({
    viewport: { width: 640, height: 480 },
    deviceScaleFactor: 0.25,
    ...options,
  })
  context.setDefaultTimeout(PATIENCE)
  onTestFinished(() => context.close())
  // Listens before the page exists, so errors during loading count too.
  context.on('weberror', (error) => errors.push(error.error()))
  // Runs before the page's own scripts, so no camera can be asked for past the wrapper. The tracks
  // are kept on the global object, where `liveTracks` finds them later.
  await context.addInitScript(() => {
    const tracks: MediaStreamTrack[] = []
    Object.assign(globalThis, { tracks })
    // An empty page has no cameras.
    const media = navigator.mediaDevices as MediaDevices | undefined
    if (!media) return
    // Bound to its owner, because browsers refuse this method when it is called detached from
    // `mediaDevices`.
    const ask = media.getUserMedia.bind(media)
    media.getUserMedia = async (wish) => {
      const stream = await ask(wish)
      tracks.push(...stream.getTracks())
      return stream
    }
  })
  const page = await context.newPage()
  await page.goto(address)
  return page
}

/**
 * Stopped tracks stay in the list but are no longer `live`, so 0 means that each camera and
 * microphone handed out has been released.
 */
const liveTracks = (page: Page) =>
  page.evaluate(
    () =>
      (globalThis as unknown as { tracks: MediaStreamTrack[] }).tracks.filter(
        ({ readyState }) => readyState === 'live',
      ).length,
  )

const viewOf = (page: Page) =>
  inViewer(page, (viewer) => ({
    camera: viewer.getCamera().position.toArray(),
    hidden: viewer.getHiddenNodes().sort(),
    cuts: viewer.getCutPlanes().length,
  }))

const usersOf = (page: Page) => page.locator('.userName').allTextContents()

/** Of their connections. */
const idsOf = (page: Page) =>
  page.locator('.userListTable tr').evaluateAll((rows) => rows.map(({ id }) => id))

/** Cameras travel with three decimals. */
async function expectSame(...pages: [Page, Page]): Promise<void> {
  await expect
    .poll(async () => {
      const [one, other] = await Promise.all(pages.map(viewOf))
      // A coordinate of 12.3456 may arrive as 12.346, which is off by 0.0004 and well within 0.01.
      // If there is no camera to compare, the result is undefined and the poll goes on.
      const isNear = one?.camera.every((value, i) => Math.abs(value - (other?.camera[i] ?? 0)) < 0.01)
      // The lists were sorted in `viewOf`, so the order of hiding doesn't matter: 55 and 212 give
      // "212,55" on both sides.
      return [isNear, String(one?.hidden) === String(other?.hidden), one?.cuts === other?.cuts]
    })
    .toEqual([true, true, true])
}

async function turn(page: Page, by: number): Promise<void> {
  // The view is remembered so that the helper returns only after it has changed. Otherwise a
  // following `expectSame` could pass on the old view, which both pages still share.
  const before = await viewOf(page)
  await page.mouse.move(320, 300)
  await page.mouse.down()
  await page.mouse.move(320 + by, 310, { steps: 4 })
  await page.mouse.up()
  await expect.poll(() => viewOf(page)).not.toEqual(before)
}

async function say(from: Page, to: Page, text: string): Promise<void> {
  await from.locator('.chatPanel input').fill(text)
  // Without a connection the text stays, for the next try.
  await expect
    .poll(async () => {
      await from.locator('.chatPanel input').press('Enter')
      return from.locator('.chatPanel input').inputValue()
    })
    .toBe('')
  await to.locator('.messageText').getByText(text, { exact: true }).waitFor()
}

test('two users look at a house together, talk, and lose their connection', async () => {
  const ann = await open(`${site}/demo/`)
  await whenLoaded(ann)
  // Hidden before the review starts, so Bob can know of it only if a newcomer is given the state
  // that is already there.
  await inViewer(ann, (viewer) => viewer.hide(212))
  await ann.locator('#toolbar-collaborateTool').click()
  await ann.locator('.collabBoxInputText').fill('Ann')
  await ann.getByText('Start Review').click()
  await ann.getByText('Invite', { exact: true }).click()
  const invitation = await ann.locator('.collabBoxInputText').inputValue()
  await ann.locator('.collabBoxClose').click()

  // A phone, whose user answers before the model is there.
  const phone = { viewport: { width: 390, height: 780 }, hasTouch: true }
  const bob = await open(invitation, phone)
  await bob.locator('.collabBoxInputText').fill('Bob')
  await bob.locator('.collabBoxInputText').press('Enter')
  await expect.poll(() => usersOf(bob)).toEqual(['Ann', 'Bob (you)'])
  await expect.poll(() => usersOf(ann)).toEqual(['Ann (you)', 'Bob'])
  await expectSame(ann, bob)
  expect((await viewOf(bob)).hidden).toEqual([212])

  await turn(ann, 60)
  await expectSame(ann, bob)
  // Moves without a pressed button, so the view stays and only Ann's pointer has to reach Bob.
  await ann.mouse.move(340, 320)
  await bob.locator('.collabPointer').waitFor()
  // The letters of the tag must show in the message; as markup they would vanish, and `say` would
  // wait in vain.
  await say(ann, bob, '<b>墙</b>')
  await say(bob, ann, '好')
  await bob.locator('.collabPanel .dockingPanelTitle').tap()
  const heightOfPanel = async () => (await bob.locator('.collabPanel').boundingBox())?.height
  // 40 is the height of the folded panel, of which only the title is left. A tap on the title
  // folds it and another unfolds it.
  await expect.poll(heightOfPanel).toBe(40)
  await bob.locator('.collabPanel .dockingPanelTitle').tap()
  // On its side, too, the cross only makes room.
  await bob.setViewportSize({ width: 780, height: 390 })
  await expect.poll(heightOfPanel).toBeGreaterThan(200)
  await bob.locator('.collabPanel > .dockingPanelClose').tap()
  await expect.poll(heightOfPanel).toBe(40)
  await bob.locator('.collabPanel .dockingPanelTitle').tap()
  await bob.setViewportSize(phone.viewport)
  // Now the changes start from Bob, to show that the guest steers the view as well as the host.
  await inViewer(bob, (viewer) => {
    viewer.hide(55)
    viewer.setCutPlanes([{ x: 0, y: 0, z: 1, w: -3 }])
  })
  await expect.poll(async () => (await viewOf(ann)).cuts).toBe(1)
  await expectSame(bob, ann)

  // A host page without any interface joins by the folder's address.
  const host = await open(`${site}/demo/?sample=house`, { viewport: { width: 300, height: 300 } })
  await whenLoaded(host)
  // The function runs inside the page and can't see variables of the test, so the channel is
  // handed over as an argument.
  await host.evaluate((channel) => {
    const canvas = document.querySelector('.canvas-wrap canvas') as unknown as { viewer: Viewer3D }
    canvas.viewer.joinLiveReview(channel)
  }, `${site}/models/`)
  await expectSame(ann, host)
  await host.context().close()

  // Only after a yes does a camera go on, and none stays on.
  const bobsId = await ann.locator('.userListTable tr', { hasText: 'Bob' }).getAttribute('id')
  // The call is started through the extension, with the id that Bob's row in Ann's user list
  // carries.
  await ann.evaluate((id) => {
    const { viewer } = document.querySelector('.canvas-wrap canvas') as unknown as { viewer: Viewer3D }
    const { p2p } = viewer.getExtension('Kelvoran.Viewing.Collaboration') as Collaboration
    p2p?.callUser(id as string)
  }, bobsId)
  await bob.getByText('Video call with Ann?').waitFor()
  expect(await liveTracks(bob)).toBe(0)
  await bob.getByText('Yes', { exact: true }).tap()
  // A video has a width only once it knows its stream's picture size, so this proves more than an
  // open panel.
  await expect
    .poll(() => ann.locator('.videoMain').evaluate((video: HTMLVideoElement) => video.videoWidth))
    .toBeGreaterThan(0)
  await ann.locator('.videoPanel .dockingPanelClose').click()
  // Ann hung up; the wait for Bob's panel to go comes before the count, since the news needs time
  // to reach him.
  await bob.locator('.videoPanel').waitFor({ state: 'detached' })
  expect([await liveTracks(ann), await liveTracks(bob)]).toEqual([0, 0])

  // Connection ids from before the cut. Afterwards both lists must hold exactly two ids that are
  // not among them, so a leftover row of an old connection would fail as well.
  const before = [...(await idsOf(ann)), ...(await idsOf(bob))]
  await controlOf(site).dropReviews(await idsOf(ann))
  for (const page of [ann, bob]) {
    const areNew = async () => (await idsOf(page)).map((id) => !before.includes(id))
    await expect.poll(areNew).toEqual([true, true])
  }
  await say(ann, bob, 'there again')
  await turn(ann, -60)
  await expectSame(ann, bob)

  // With the second argument the review doesn't come back: Ann gets a single alert and her panel
  // disappears.
  await controlOf(site).dropReviews(await idsOf(ann), true)
  await ann.locator('.alertBox').waitFor()
  await expect.poll(() => ann.locator('.collabPanel').isVisible()).toBe(false)
  expect(await ann.locator('.alertBox').count()).toBe(1)
  expect(errors).toEqual([])
})
