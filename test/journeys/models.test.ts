/*
 * Drives the pages that list and show models in a real browser. Tests that need a project get one
 * from phoneWith, which leaves the phone on the model list; openModel then opens an entry, and
 * look reads the state of the viewer object found on the canvas. Loading and drawing take their
 * own time, so states are polled with expect.poll. slowDown keeps files half sent so that a test
 * can act during loading, and on the floor plan placeOf and inkAt tie places of the sheet to
 * pixels drawn on the page.
 */
import { readFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout } from 'node:timers/promises'
import type { Page } from 'playwright'
import { expect, inject, onTestFinished, test } from 'vitest'
import type { Viewer3D } from '../../viewer/core/Viewer3D'
import { drawFingers, flick, openPhone, servers, signIn, swipe } from './phone'

/**
 * The markup in the first name has to appear as plain text: the list is compared with the name
 * including its tags. Names also go unescaped into a regular expression there, so one with
 * brackets or a plus sign would not match itself.
 */
const BUILDINGS = [
  { path: 'models/house.vkt', modelname: '样板<b>别墅</b>' },
  { path: 'models/office.vkt', modelname: '配套办公楼' },
  { path: 'models/tower.vkt', modelname: '3号楼' },
]

const PLAN = { path: 'models/officePlan/floor.q2d', modelname: '办公楼标准层平面图' }

/** On a building in the middle of the page, and on the background beside it. */
const ON: [number, number] = [187, 400]
const BESIDE: [number, number] = [20, 90]

/** A phone that shows the list of these models. Coarse pixels draw a building many times faster than a phone's own. */
async function phoneWith(models: { path: string; modelname: string }[], sharpness = 0.25): Promise<Page> {
  const { members } = await servers.addProject({
    projectName: '模型测试',
    members: [{ nickname: '王工' }],
    models,
  })
  const phone = await openPhone(undefined, sharpness)
  await signIn(phone, members[0])
  await phone.goto('/view/blueprint.html')
  await phone.getByRole('button', { name: '显示3D模型' }).tap()
  return phone
}

async function openModel(phone: Page, { modelname: name }: { modelname: string }): Promise<void> {
  await phone.getByRole('button', { name }).tap()
  // A page that has just come takes no taps yet.
  await phone.getByRole('heading', { name, exact: true }).tap({ trial: true })
}

/** What the viewer on the page knows of itself; fails before it has a model. */
function look(phone: Page) {
  // Runs inside the page, so only plain values come back. Before there is a canvas or a model this
  // throws, which expect.poll takes as a reason to try again; a bare look is for after such a
  // poll.
  return phone.evaluate(() => {
    const { viewer } = document.querySelector('canvas') as HTMLCanvasElement & { viewer: Viewer3D }
    if (!viewer.model) throw new Error('No model yet')
    const { position, target } = viewer.impl.camera
    // Loading and drawing end separately, and a screenshot needs the second. The bearing is the
    // angle of the camera around its target in radians: from straight along x to straight along y
    // it changes by about 1.57.
    return {
      isLoaded: viewer.model.isLoadDone(),
      isDrawn: viewer.impl.modelQueue().isDone(),
      selected: viewer.getSelection().length,
      // The buildings stand around the origin.
      distance: position.length(),
      bearing: Math.atan2(position.y - target.y, position.x - target.x),
    }
  })
}

test('a model of the list is turned, enlarged and tapped, fills the page, and back leads to the list', async () => {
  const phone = await phoneWith(BUILDINGS)
  const rows = phone.locator('main li')
  // Sizes start with a digit from 1 to 9, so 12.3M passes and 0.4M fails.
  await expect
    .poll(() => rows.allInnerTexts())
    .toEqual(
      BUILDINGS.map(({ modelname }) =>
        expect.stringMatching(`^${modelname}\\s+模型大小：[1-9]\\d*\\.\\dM\\s+发布者：王工`),
      ),
    )
  await openModel(phone, BUILDINGS[0])
  await expect.poll(() => look(phone)).toMatchObject({ isLoaded: true, isDrawn: true })
  const first = await look(phone)

  await swipe(phone, ON, [287, 400])
  await expect.poll(async () => Math.abs((await look(phone)).bearing - first.bearing)).toBeGreaterThan(0.3)
  // The swipe must only turn: closeTo with 0 digits lets the distance differ by less than 0.5, and
  // nothing may be selected as if it had been a tap.
  expect(await look(phone)).toMatchObject({ distance: expect.closeTo(first.distance, 0), selected: 0 })

  // Without this wait the picture could still be changing from the turn, and the comparison below
  // would pass without any highlight.
  await expect.poll(() => look(phone)).toMatchObject({ isDrawn: true })
  const canvas = phone.locator('canvas')
  const plain = await canvas.screenshot()
  await phone.touchscreen.tap(...ON)
  await expect.poll(() => look(phone)).toMatchObject({ selected: 1 })
  await expect.poll(async () => plain.equals(await canvas.screenshot())).toBe(false)
  await phone.touchscreen.tap(...BESIDE)
  await expect.poll(() => look(phone)).toMatchObject({ selected: 0 })

  // Each list is the path of one finger. They start 34 pixels apart and end 114 apart, around the
  // middle of the page, which has to bring the camera more than a fifth nearer.
  await drawFingers(
    phone,
    [
      [170, 400],
      [130, 400],
    ],
    [
      [204, 400],
      [244, 400],
    ],
  )
  await expect.poll(async () => (await look(phone)).distance).toBeLessThan(first.distance * 0.8)

  for (const [width, height] of [
    [700, 375],
    [375, 700],
  ]) {
    await phone.setViewportSize({ width, height })
    const place = { x: 0, y: 50, width, height: height - 50 }
    await expect.poll(() => canvas.boundingBox()).toEqual(place)
  }

  await phone.evaluate(() => {
    // Heard after the page has heard it. The browser keeps the page, so the viewer has to go.
    addEventListener('pagehide', () =>
      localStorage.setItem('left', `${document.querySelectorAll('canvas').length}`),
    )
  })
  await phone.getByRole('button', { name: '返回' }).tap()
  await expect.poll(() => rows.count()).toBe(3)
  // Local storage outlives the page, so the count can be read here. It would be null if pagehide
  // had not come, and that fails too.
  expect(await phone.evaluate(() => localStorage.getItem('left'))).toBe('0')
})

test('dots tell that a building is on its way', async () => {
  const phone = await phoneWith(BUILDINGS)
  // Two holds, so that parts 0 to 4 can be let go while part 5 still waits. The dots have to
  // vanish in between, before loading has ended.
  const endLoad = await slowDown(phone, '**/house/5.pf')
  const goOn = await slowDown(phone, '**/house/{0,1,2,3,4}.pf')
  await openModel(phone, BUILDINGS[0])
  await expect.poll(() => look(phone)).toMatchObject({ isLoaded: false })
  const dots = phone.locator('.spinner')
  await expect.poll(() => dots.isVisible()).toBe(true)
  goOn()
  await expect.poll(() => dots.isVisible()).toBe(false)
  expect(await look(phone)).toMatchObject({ isLoaded: false })
  endLoad()
})

test('the tower answers touches while it loads', async () => {
  const phone = await phoneWith(BUILDINGS, 1)
  // The last parts wait until the fingers are done.
  const goOn = await slowDown(phone, '**/tower/{7,8,9}.pf')
  await openModel(phone, BUILDINGS[2])
  await expect.poll(() => look(phone)).toMatchObject({ isLoaded: false })
  const first = await look(phone)
  await flick(phone, ON, [287, 400])
  await expect.poll(async () => Math.abs((await look(phone)).bearing - first.bearing)).toBeGreaterThan(0.3)
  await phone.touchscreen.tap(...ON)
  await expect.poll(() => look(phone)).toMatchObject({ selected: 1, isLoaded: false })
  goOn()
  await expect.poll(() => look(phone)).toMatchObject({ isLoaded: true })
})

/**
 * Lets only the first half of these files through at once. Then come single bytes, for the app gives up a server that is
 * silent, until they are let go on.
 */
async function slowDown(phone: Page, addresses: string): Promise<() => void> {
  let isHeld = true
  const goOn = () => {
    isHeld = false
  }
  const server = createServer(async ({ url }, response) => {
    const bytes = await readFile(`data${url}`)
    let sent = Math.floor(bytes.length / 2)
    response.write(bytes.subarray(0, sent))
    while (isHeld) {
      // Arguments are evaluated from left to right, so with sent at 500 this sends byte 500 and
      // leaves sent at 501. Past the end the slice is empty, and the answer stays open until goOn.
      response.write(bytes.subarray(sent, ++sent))
      await setTimeout(500)
    }
    response.end(bytes.subarray(sent))
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  // Also for a test that fails before it calls goOn: a held answer would loop on, and close lets
  // open connections finish first.
  onTestFinished(() => {
    goOn()
    server.close()
  })
  const { port } = server.address() as AddressInfo
  // Has to be set before the model is opened. The page does not notice the other address, as
  // continue changes only where the request goes.
  await phone.context().route(addresses, (route) => {
    const { pathname } = new URL(route.request().url())
    return route.continue({ url: `http://127.0.0.1:${port}${pathname}` })
  })
  return goOn
}

/** Where a place of the sheet lies on the page; in millimetres from its lower left corner. */
function placeOf(phone: Page, x: number, y: number): Promise<[number, number]> {
  return phone.evaluate(
    (point) => {
      const { viewer } = document.querySelector('canvas') as HTMLCanvasElement & { viewer: Viewer3D }
      const place = viewer.worldToClient(point)
      return [place.x, place.y] as [number, number]
    },
    { x, y, z: 0 },
  )
}

/** How many columns of a square of 40 pixels hold any ink, around a place of the page. */
function inkAt(phone: Page, place: [number, number]): Promise<number> {
  return phone.evaluate(([x, y]) => {
    const { viewer } = document.querySelector('canvas') as HTMLCanvasElement & { viewer: Viewer3D }
    // Presented and read in one go, because a browser may clear the WebGL buffer once it has shown
    // it.
    viewer.impl.renderer().presentBuffer()
    const gl = viewer.impl.glrenderer().context
    const [left, top] = [x, y].map((side) => Math.round(side * devicePixelRatio))
    // Pixels outside the drawing stay 0 and would count as ink, so a place has to be at least 20
    // device pixels from each edge.
    const pixels = new Uint8Array(4 * 40 * 40)
    // WebGL counts rows from the bottom. With a buffer 1400 high and top at 800, reading starts at
    // row 580, which puts the place in the middle of the square.
    gl.readPixels(left - 20, gl.drawingBufferHeight - top - 20, 40, 40, gl.RGBA, gl.UNSIGNED_BYTE, pixels)
    const columns = new Set<number>()
    // Ink is where green is below 200. Pixel 85 lies in column 5, and a column counts once however
    // many of its pixels are dark.
    for (let i = 0; i < 40 * 40; i++) if (pixels[4 * i + 1] < 200) columns.add(i % 40)
    return columns.size
  }, place)
}

test('a floor plan shows itself while it comes; it is tapped, moved and enlarged', async () => {
  const phone = await phoneWith([...BUILDINGS, PLAN], 2)
  await expect.poll(() => phone.locator('main li').count()).toBe(4)
  const goOn = await slowDown(phone, `**/${PLAN.path}`)
  await openModel(phone, PLAN)
  await expect.poll(() => look(phone)).toMatchObject({ isLoaded: false })
  const title = await placeOf(phone, 314, 232)
  await expect.poll(() => inkAt(phone, title)).toBeGreaterThan(5)
  expect(await look(phone)).toMatchObject({ isLoaded: false })
  goOn()
  await expect.poll(() => look(phone)).toMatchObject({ isLoaded: true, isDrawn: true })

  const plain = await phone.locator('canvas').screenshot()
  await phone.touchscreen.tap(...(await placeOf(phone, 631, 300)))
  await expect.poll(() => look(phone)).toMatchObject({ selected: 1 })
  const name = await phone.evaluate(() => {
    const { viewer } = document.querySelector('canvas') as HTMLCanvasElement & { viewer: Viewer3D }
    const [wall] = viewer.getSelection()
    return new Promise((resolve) => viewer.getProperties(wall, (properties) => resolve(properties?.name)))
  })
  expect(name).toContain('墙')
  await expect.poll(async () => plain.equals(await phone.locator('canvas').screenshot())).toBe(false)
  await phone.touchscreen.tap(...(await placeOf(phone, 370, 60)))
  await expect.poll(() => look(phone)).toMatchObject({ selected: 0 })

  const axis = await placeOf(phone, 458, 400)
  expect([1, 2]).toContain(await inkAt(phone, axis))
  await swipe(phone, [200, 500], [150, 450])
  const [x, y] = await placeOf(phone, 458, 400)
  // The larger difference has to be below -30, so both count: -48 and -45 pass, -48 and 0 do not.
  expect(Math.max(x - axis[0], y - axis[1])).toBeLessThan(-30)
  await drawFingers(
    phone,
    [
      [x - 20, y],
      [x - 100, y],
    ],
    [
      [x + 20, y],
      [x + 100, y],
    ],
  )
  await expect
    .poll(async () => (await placeOf(phone, 472, 400))[0] - (await placeOf(phone, 458, 400))[0])
    .toBeGreaterThan(15)
  await expect.poll(() => look(phone)).toMatchObject({ isDrawn: true })
  expect([1, 2]).toContain(await inkAt(phone, await placeOf(phone, 458, 400)))
})

const NOT_LOADED = '加载失败，点击重试'
/**
 * The first entry serves as the model's name in the list, and spoil runs before the model is
 * opened. What it spoils stays so for the later cases, as they share one phone, so each case must
 * still reach its own message after those above it.
 */
const FAILURES: [what: string, path: string, message: string, spoil?: (phone: Page) => Promise<unknown>][] = [
  ['文件不存在', 'models/none.vkt', NOT_LOADED],
  ['文件无法识别', 'models/house.ifc', NOT_LOADED],
  [
    '缺少部分文件',
    'models/house.vkt',
    NOT_LOADED,
    (phone) => phone.context().route('**/house/0.pf', (route) => route.abort()),
  ],
  [
    '设备不支持三维',
    'models/house.vkt',
    '此设备不支持三维显示',
    (phone) =>
      phone.addInitScript(() => {
        HTMLCanvasElement.prototype.getContext = () => null
      }),
  ],
  [
    '查看器未到达',
    'models/house.vkt',
    NOT_LOADED,
    (phone) => phone.route('**/assets/viewer-*.js', (route) => route.abort()),
  ],
]

test('a model page says so when a model, the viewer or WebGL is missing', async () => {
  const phone = await phoneWith(FAILURES.map(([modelname, path]) => ({ path, modelname })))
  for (const [modelname, , message, spoil] of FAILURES) {
    await spoil?.(phone)
    await openModel(phone, { modelname })
    // With its name in whatever the wait would say.
    await phone.locator('body', { hasText: modelname }).getByText(message).waitFor()
    expect(await phone.locator('.van-loading, .spinner:visible').count(), modelname).toBe(0)
    await phone.getByRole('button', { name: '返回' }).tap()
  }
})

test('a model page without a model says where to choose one', async () => {
  const phone = await openPhone()
  await phone.goto('/Model/index.html')
  await phone.getByText('请先在模型列表选择模型').waitFor()
  expect(await phone.getByRole('heading').innerText()).toBe('栖砚BIM')
  expect(await phone.locator('canvas, .van-loading').count()).toBe(0)
})

test('the list tells failures from a project without models', async () => {
  const phone = await phoneWith([])
  const noModels = phone.getByText('暂无模型')
  await noModels.waitFor()
  const projectno = await phone.evaluate(() => JSON.parse(localStorage.getItem('item') ?? '').projectNo)
  const fields = { projectno }
  for (const [disturbance, message] of [
    [{ status: 500 }, '获取模型列表失败,请重试'],
    [{ reply: { success: false, message: '项目已归档' } }, '项目已归档'],
  ] as const) {
    await servers.disturb({ name: 'getModelList', fields, ...disturbance })
    await phone.reload()
    await phone.getByText(message).waitFor()
    expect(await noModels.count()).toBe(0)
  }
})

test('phones that have no static blocks can read the scripts of a building', async () => {
  const read = async (path: string) => (await fetch(inject('site') + path)).text()
  const scripts = (await read('/Model/index.html')).match(/\/assets\/[^"]+\.js/g) ?? []
  // Without any scripts found the loop below would check nothing; this line fails then.
  expect(scripts.some((path) => path.includes('viewer'))).toBe(true)
  for (const path of scripts) expect(/\bstatic\s*\{/.test(await read(path)), path).toBe(false)
})
