/*
 * Plays both sides of a remote control session: a desk page shows a model, and a phone page opens
 * the address in the desk's code and steers it. Helpers fetch plain numbers from the viewer
 * through `inViewer`, and `pushWalk` holds a finger down until its answer is called. The one test
 * is a single sequence in which later steps need the state that earlier ones left, such as the
 * kept view that is brought back at the end. Commands take time to get from page to page, so their
 * effects are polled for.
 */
import jsQR from 'jsqr'
import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import type { RemoteControl } from '../../viewer/extensions/remote/RemoteControl'
import { inViewer, whenLoaded } from './inViewer'
import { openPhone, servers } from './phone'

/** The address in the code that a screenshot shows. */
async function readCode(shown: Locator): Promise<string | undefined> {
  const picture = (await shown.screenshot()).toString('base64')
  // The page itself decodes the PNG, as `jsQR` takes bare pixels: four numbers for each, so a
  // picture of 100 by 50 gives 20000.
  const { width, height, pixels } = await shown.evaluate(async (_, base64) => {
    const image = await createImageBitmap(await (await fetch(`data:image/png;base64,${base64}`)).blob())
    const context = new OffscreenCanvas(image.width, image.height).getContext('2d')!
    context.drawImage(image, 0, 0)
    const { data } = context.getImageData(0, 0, image.width, image.height)
    return { width: image.width, height: image.height, pixels: [...data] }
  }, picture)
  // `jsQR` answers null where it finds no code, which becomes undefined here.
  return jsQR(Uint8ClampedArray.from(pixels), width, height)?.data
}

/** Puts a thumb on the upper rim of the left stick. The answer lifts it. */
async function pushWalk(phone: Page): Promise<() => Promise<void>> {
  const { x, y, width } = (await phone.locator('#walk').boundingBox())!
  // A tap lifts at once. A raw touch event leaves the finger down until the matching end is sent.
  const session = await phone.context().newCDPSession(phone)
  const touch = (type: 'touchStart' | 'touchEnd', touchPoints: { x: number; y: number }[]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints })
  // Halfway across and 10 pixels below the top, so the push has no sideways part: a stick at x 20,
  // y 500 and 120 wide is touched at 80, 510.
  await touch('touchStart', [{ x: x + width / 2, y: y + 10 }])
  return () => touch('touchEnd', []).then(() => {})
}

const viewOf = (page: Page) =>
  inViewer(page, (viewer) => {
    // `sub` changes the vector it is called on, hence the clone. `ahead` has length 1, so it can
    // be compared with a direction of travel.
    const { position, target } = viewer.getCamera()
    return { position: position.toArray(), ahead: target.clone().sub(position).normalize().toArray() }
  })

/** Whatever steers the viewer moves it in every frame, however long a busy machine takes for one. */
function isMoving(page: Page): Promise<boolean> {
  return inViewer(page, async (viewer) => {
    // Text is a snapshot: a position object that is changed in place would otherwise equal itself.
    const view = () => JSON.stringify(viewer.getCamera().position)
    const before = view()
    for (let frames = 0; frames < 3; frames += 1) await new Promise(requestAnimationFrame)
    return view() !== before
  })
}

test('a phone that has scanned the code steers the viewer until it is put away', async () => {
  const desk = await openPhone(undefined, 0.5)
  await desk.setViewportSize({ width: 600, height: 510 })
  await desk.goto('/demo/?sample=house')
  await whenLoaded(desk)
  await desk.locator('#toolbar-remoteControlTool').tap()
  const panel = desk.locator('#remote-panel')
  await panel.waitFor()
  const address = await panel.locator('.url').getAttribute('href')
  expect(await readCode(panel)).toBe(address)

  const phone = await openPhone()
  await phone.goto(address!)
  await panel.waitFor({ state: 'hidden' })
  const [cross, canvas] = await Promise.all([
    desk.locator('#remote-crosshair').boundingBox(),
    desk.locator('.canvas-wrap').boundingBox(),
  ])
  // With 0 digits the two centres may lie less than half a pixel apart.
  expect(cross!.x + cross!.width / 2).toBeCloseTo(canvas!.x + canvas!.width / 2, 0)
  expect(cross!.y + cross!.height / 2).toBeCloseTo(canvas!.y + canvas!.height / 2, 0)

  const press = (name: string) => phone.getByRole('button', { name }).tap()
  await press('Keep view')
  await desk.locator('.hudMessage').waitFor()
  // Read after the view was kept and before the walk, as it serves twice: as the start of the way,
  // and as the place that the kept view must restore.
  const before = await viewOf(desk)
  const letGo = await pushWalk(phone)
  await expect.poll(async () => (await viewOf(desk)).position).not.toEqual(before.position)
  await letGo()
  // The way is measured only once the camera rests, or the two ends would not belong to one
  // finished walk.
  await expect.poll(() => isMoving(desk)).toBe(false)
  const { position, ahead } = await viewOf(desk)
  // The walk must follow the line of sight. From 0, 0, 0 to 3, 0, 4 the length is 5 and the
  // direction 0.6, 0, 0.8; each part may differ from `ahead` by less than 0.05.
  const way = position.map((value, axis) => value - before.position[axis]!)
  const length = Math.hypot(...way)
  for (const [axis, value] of ahead.entries()) expect(way[axis]! / length).toBeCloseTo(value, 1)

  await press('Select')
  await expect.poll(() => inViewer(desk, (viewer) => viewer.getSelection().length)).toBe(1)
  const selected = await inViewer(desk, (viewer) => viewer.getSelection())
  await press('Hide')
  await expect.poll(() => inViewer(desk, (viewer) => viewer.getHiddenNodes())).toEqual(selected)
  await press('Next view')
  await expect
    .poll(async () => (await viewOf(desk)).position.map(Math.round))
    .toEqual(before.position.map(Math.round))
  await expect.poll(() => inViewer(desk, (viewer) => viewer.getHiddenNodes())).toEqual([])

  // A page that is loaded again takes over. Both find each other when the network fails, and the thumb still counts.
  await phone.reload()
  await phone.getByText('Connected').waitFor()
  // The answer is dropped on purpose: the thumb stays down while the connection is lost and until
  // the phone closes.
  await pushWalk(phone)
  await expect.poll(() => isMoving(desk)).toBe(true)
  const idOf = () =>
    inViewer(desk, (viewer) => {
      const { client } = viewer.getExtension('Kelvoran.Viewing.RemoteControl') as RemoteControl
      return client.getLocalId()
    })
  const id = await idOf()
  await servers.dropReviews([id!])
  // A new id proves that the desk has connected afresh, so the movement checked next cannot come
  // from the old connection.
  await expect.poll(idOf).not.toBe(id)
  await phone.getByText('Connected').waitFor()
  await expect.poll(() => isMoving(desk)).toBe(true)
  await phone.close()
  // No touch end was sent, so the desk has to stop because the phone is gone.
  await expect.poll(() => isMoving(desk)).toBe(false)
})
