import { setTimeout } from 'node:timers/promises'
import { type Browser, chromium, type Locator, type Page } from 'playwright'
import { expect, inject, onTestFinished, vi } from 'vitest'
import { controlOf, type Heard } from '../../outside/control'
import type { SketchedProject } from '../../outside/sketch'
import { CHROMIUM_ARGS, findChromium } from '../../tools/chromium.mjs'
import { PATIENCE } from '../patience'
import { checkRequests } from './wire'

type Account = SketchedProject['members'][number]

/** Looks into the servers, disturbs them, and makes projects with their people. */
export const servers = controlOf(inject('site'))

/** By the program that the environment names. They go with the worker: one for each file takes longer than many walks. */
const browsers = new Map<string | undefined, Browser>()

/**
 * A phone of its own, until the test ends: nothing stored, no device id yet. An error in a page fails the test, and
 * so does a request that the API server would not know. It keeps the app when that is at an `address` of the test's own.
 * Where sharpness proves nothing, a building is drawn far quicker with a `deviceScaleFactor` of 1, or even of 0.25.
 */
export async function openPhone(address?: string, deviceScaleFactor = 2): Promise<Page> {
  const browser = await openBrowser()
  const context = await browser.newContext({
    baseURL: address ?? inject('site'),
    viewport: { width: 375, height: 700 },
    deviceScaleFactor,
    hasTouch: true,
    isMobile: true,
    locale: 'zh-CN',
    // What passes through one is out of reach for tests that disturb requests.
    serviceWorkers: address ? 'allow' : 'block',
  })
  // After a second without an answer the app asks again. A busy machine can need that long for itself, and tests count.
  await context.addInitScript(() => {
    const { setTimeout } = window
    const patient = (run: TimerHandler, pause?: number, ...values: unknown[]) =>
      setTimeout(run, pause === 1000 ? 5000 : pause, ...values)
    Object.assign(window, { setTimeout: patient })
  })
  const errors: Error[] = []
  context.on('weberror', (error) => errors.push(error.error()))
  const requests: URL[] = []
  context.on('request', (request) => requests.push(new URL(request.url())))
  onTestFinished(async () => {
    // Chromium can lose this while a page gives way to the next one. Then it stays open until the worker ends.
    await Promise.race([context.close(), setTimeout(5000, undefined, { ref: false })])
    expect(errors).toEqual([])
    checkRequests(requests)
  })
  context.setDefaultTimeout(PATIENCE)
  return context.newPage()
}

/** The browser of this worker. Whoever opens a page in it closes that page again. */
export async function openBrowser(): Promise<Browser> {
  const { CHROMIUM } = process.env
  const open = browsers.get(CHROMIUM)
  if (open?.isConnected()) return open
  const browser = await chromium.launch({
    executablePath: findChromium(),
    args: CHROMIUM_ARGS,
    // As on a phone, where a page can come back as it was left.
    ignoreDefaultArgs: ['--disable-back-forward-cache'],
  })
  browsers.set(CHROMIUM, browser)
  return browser
}

export async function logIn(phone: Page, account: { mobile: string; password: string }): Promise<void> {
  await phone.goto('/view/login.html')
  await phone.getByPlaceholder('请输入用户名').fill(account.mobile)
  await phone.getByPlaceholder('请输入密码').fill(account.password)
  await phone.getByRole('button', { name: '登录' }).tap()
}

/** Logs in and enters the account's newest project, tap by tap; the phone then shows the Me tab. */
export async function walkIntoProject(phone: Page, account: Account): Promise<void> {
  await logIn(phone, account)
  await phone.getByRole('button', { name: '进入项目' }).first().tap()
  await phone.getByText('您好，').waitFor()
}

/** Leads to the same place with what those pages store, for walks that are about something else. */
export async function enterProject(phone: Page, account: Account): Promise<void> {
  await signIn(phone, account)
  await phone.goto('/slip.html?x=4')
  await phone.getByText('您好，').waitFor()
}

/** Stores what those pages do, for walks that begin at another page of the project. */
export async function signIn(phone: Page, { id, mobile, password }: Account): Promise<void> {
  const [myData, { listProject, listVUserRole }] = await Promise.all([
    ask<object>('login', { mobile, password, cid: '', imei: '' }, 'user'),
    ask<Record<'listProject' | 'listVUserRole', object[]>>('getProjectListByUserId', { userid: id }),
  ])
  // Any address of the site gives access to its storage, and a picture is quick.
  await phone.goto('/icon.png')
  await phone.evaluate(
    (records) => {
      for (const [key, record] of Object.entries(records)) localStorage.setItem(key, JSON.stringify(record))
    },
    { myData, item: listProject.at(-1), myMessage: listVUserRole.at(-1) },
  )
}

/** Taps a tab of the launch page, and waits until its pane has slid in: what slides is not yet where a tap would hit. */
export async function openTab(phone: Page, name: string): Promise<void> {
  await phone.getByRole('tab', { name, exact: true }).tap()
  await phone.locator('.van-nav-bar__title', { hasText: name }).waitFor()
  await phone.evaluate(async () => {
    const slides = document.getAnimations().filter((animation) => animation instanceof CSSTransition)
    await Promise.allSettled(slides.map(({ finished }) => finished))
  })
}

/** Waits for an alert or a question with this text and taps one of its buttons. */
export async function answer(phone: Page, text: string, button = '确认'): Promise<void> {
  const dialog = phone.getByRole('dialog').filter({ hasText: text })
  await dialog.waitFor()
  await dialog.getByRole('button', { name: button, exact: true }).tap()
}

/** The newest request of that name and with those fields, as soon as the servers have heard one. */
export async function heard(name: string, fields: Record<string, string> = {}): Promise<Heard> {
  return vi.waitFor(
    async () => {
      const last = (await servers.heard(name, fields)).at(-1)
      if (!last) throw new Error(`The servers have heard no ${name} with ${JSON.stringify(fields)}`)
      return last
    },
    { timeout: PATIENCE, interval: 50 },
  )
}

/** Taps what leads to a photo, chooses "拍照" or "从手机相册选择", and picks these files. */
export async function pickPhotos(
  phone: Page,
  opener: Locator,
  source: string,
  files: string[],
): Promise<void> {
  await opener.tap()
  const chooser = phone.waitForEvent('filechooser')
  await phone.getByRole('button', { name: source }).tap()
  await (await chooser).setFiles(files)
}

/** Presses the phone's back key, which takes a browser one step back in its history. */
export async function pressBack(phone: Page): Promise<void> {
  // A page that the browser has kept comes back without being loaded.
  await phone.goBack({ waitUntil: 'commit' })
}

/**
 * Taps the place of a button twice, while what comes with the first tap is still coming however busy the machine is. On the
 * quickest line the second tap finds what comes `next`.
 */
export async function tapTwice(phone: Page, button: Locator, next?: Locator): Promise<void> {
  // A page that has just come takes no taps yet.
  await button.tap({ trial: true })
  const { x, y, width, height } = (await button.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
  const session = await phone.context().newCDPSession(phone)
  const finger = [{ x: x + width / 2, y: y + height / 2 }]
  await session.send('Animation.enable')
  await session.send('Animation.setPlaybackRate', { playbackRate: 0.001 })
  await phone.clock.pauseAt(Date.now() + 1000)
  for (const awaited of [next, undefined]) {
    await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: finger })
    await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
    await awaited?.waitFor()
  }
  await phone.clock.resume()
  await session.send('Animation.setPlaybackRate', { playbackRate: 1 })
  await session.detach()
}

type Stroke = [from: [number, number], to: [number, number]]

/** Draws a finger over the page, from one point to the other in CSS pixels. */
export async function swipe(phone: Page, ...stroke: Stroke): Promise<void> {
  await drawFingers(phone, stroke)
}

/** A finger so quick that the phone reports only two places on its way. */
export async function flick(phone: Page, ...stroke: Stroke): Promise<void> {
  await moveFingers(phone, [stroke], [0.5, 1])
}

/** Draws several fingers at once. */
export async function drawFingers(phone: Page, ...strokes: Stroke[]): Promise<void> {
  await moveFingers(phone, strokes, [0.2, 0.4, 0.6, 0.8, 1])
}

async function moveFingers(phone: Page, strokes: Stroke[], parts: number[]): Promise<void> {
  const session = await phone.context().newCDPSession(phone)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', part?: number) =>
    session.send('Input.dispatchTouchEvent', {
      type,
      touchPoints:
        part === undefined
          ? []
          : strokes.map(([from, to], id) => ({
              id,
              x: from[0] + (to[0] - from[0]) * part,
              y: from[1] + (to[1] - from[1]) * part,
            })),
    })
  await touch('touchStart', 0)
  for (const part of parts) await touch('touchMove', part)
  await touch('touchEnd')
  await session.detach()
}

/** What is asked for at these addresses waits until the answer is called. */
export async function holdUp(phone: Page, addresses: string): Promise<() => void> {
  let goOn = () => {}
  const isOver = new Promise<void>((resolve) => {
    goOn = resolve
  })
  await phone.context().route(addresses, async (route) => {
    await isOver
    await route.continue()
  })
  return goOn
}

/** Asks the API server as the app would, and so tells what it really holds. */
export async function ask<Reply>(
  action: string,
  fields: Record<string, string | number>,
  path: 'functions' | 'user' = 'functions',
): Promise<Reply> {
  const query = new URLSearchParams({ action, ...fields } as Record<string, string>)
  return (await fetch(`${inject('site')}/${path}?${query}`)).json()
}

/** Chooses what the wheels of a picker show at first: today, or this minute. */
export async function choose(phone: Page, ...hints: string[]): Promise<void> {
  for (const hint of hints) {
    const field = phone.getByRole('button', { name: hint })
    // A day brings its time along.
    if (hint.endsWith('时刻') && (await field.count()) === 0) continue
    await field.tap()
    await phone.locator('.van-picker__confirm').tap()
    await phone.locator('.van-picker').waitFor({ state: 'detached' })
  }
}

/** The first bytes of a file, in hex; every JPEG begins with "ffd8ff". */
export async function startOf(address: string): Promise<string> {
  const response = await fetch(address)
  return Buffer.from(await response.arrayBuffer()).toString('hex', 0, 3)
}
