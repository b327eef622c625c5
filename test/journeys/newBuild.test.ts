import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, chromium, type Page } from 'playwright'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { APP, appFile } from '../../outside/staticFiles'
import { CHROMIUM_ARGS, findChromium } from '../../tools/chromium.mjs'
import { version } from '../../www/manifest.json'
import type { Front } from '../fixtures/Front'
import { PATIENCE } from '../patience'
import { buildChanged, endWorkers, LIST, openFront, phoneWithApp, tasksOf } from './keptApp'
import { answer, enterProject, servers } from './phone'

/** Folder of a build that calls itself version 9.9.9, with other files for the viewer. */
const newerBuild = mkdtempSync(join(tmpdir(), 'build-'))
/** Of one whose launch page stays empty. */
const brokenBuild = mkdtempSync(join(tmpdir(), 'build-'))

beforeAll(async () => {
  const newer = {
    'manifest.json': [version.name, '9.9.9'],
    'Model/index.vue': ['import.meta.env.VIEWER_ROOT', '"/assets/newer/"'],
  } as const
  await buildChanged(newer, { outDir: newerBuild })
  const setup = '<script setup lang="ts">'
  await buildChanged({ 'slip.vue': [setup, `${setup} throw new Error("Broken")\n`] }, { outDir: brokenBuild })
})
afterAll(() => {
  for (const folder of [newerBuild, brokenBuild]) rmSync(folder, { recursive: true })
})

/** Milliseconds after which a start goes on with the page that it has. What came too late is there at the next one. */
const LATE = 15_000

/**
 * One whose browser can be closed. Answers what opens the app from its icon, until a page of a build has come, whether at
 * once or after another. To look into that one would count as using it, and then it stays.
 */
async function phoneWithIcon(front: Front): Promise<(build?: string) => Promise<Page>> {
  const folder = mkdtempSync(join(tmpdir(), 'phone-'))
  let browser: BrowserContext | undefined
  const openBrowser = async () => {
    await browser?.close()
    browser = await chromium.launchPersistentContext(folder, {
      executablePath: findChromium(),
      args: CHROMIUM_ARGS,
      baseURL: front.address,
    })
    browser.setDefaultTimeout(PATIENCE)
    return browser.pages()[0]
  }
  onTestFinished(async () => {
    await browser?.close()
    rmSync(folder, { recursive: true })
  })
  const { members } = await servers.addProject({ projectName: '地下室', members: [{ name: '高峰' }] })
  const phone = await openBrowser()
  await enterProject(phone, members[0])
  await phone.evaluate(() => navigator.serviceWorker.ready)
  return async (build) => {
    for (;;) {
      const phone = await openBrowser()
      const hasCome =
        !build ||
        phone.waitForRequest(`**/${startScript(build)}`, { timeout: LATE }).then(Boolean, () => false)
      await phone.goto('/slip.html?x=4', { waitUntil: 'commit' })
      if (await hasCome) return phone
    }
  }
}

function startScript(build: string): string | undefined {
  return /assets\/slip-[^"]+js/.exec(readFileSync(join(build, 'slip.html'), 'utf8'))?.[0]
}

/** Waits for the launch page of a build. */
async function expectStart(phone: Page, build: string): Promise<void> {
  await phone.locator(`script[src$="${startScript(build)}"]`).waitFor({ state: 'attached' })
  await phone.getByText('您好，').waitFor()
}

async function expectVersion(phone: Page, version: string): Promise<void> {
  await phone.getByRole('button', { name: '检查更新' }).tap()
  await phone.getByText(`当前应用版本：${version}是最新版本`).waitFor()
}

test('a new build takes over while pages are open, and changes nothing on them', async () => {
  const { phone, front, projectno } = await phoneWithApp()
  await phone.goto(`${LIST.replace('cyPage', 'cyPageDet')}&pageindex=1&id=0`)
  await phone.getByRole('button', { name: '编辑' }).tap()
  await phone.getByLabel('进度内容').fill('二次放线')
  front.asked.length = 0
  front.build = newerBuild
  // Browsers look for a new build when a page is opened.
  await phone.evaluate(async () => {
    const { serviceWorker } = navigator
    const takingOver = new Promise((resolve) => {
      serviceWorker.oncontrollerchange = resolve
    })
    await (await serviceWorker.ready).update()
    await takingOver
  })
  const next = await phone.context().newPage()
  await next.goto('/slip.html?x=4')
  await expectVersion(next, '9.9.9')
  // The picker's script comes only now, and the server has another one.
  await phone.getByLabel('开始时间').tap()
  await phone.locator('.van-picker__confirm').tap()
  await phone.getByRole('button', { name: '保存' }).tap()
  await answer(phone, '修改成功')
  expect(await tasksOf(projectno)).toMatchObject([{ content: '二次放线' }])
  const inBothBuilds = front.asked.filter((path) => path.startsWith('/assets/') && appFile(path))
  expect(inBothBuilds).toEqual([])

  front.close()
  await phone.close()
  await endWorkers(next)
  await next.goto('/slip.html?x=4')
  await expectStart(next, newerBuild)
})

test('a new model page has its own files, also while the phone still keeps the build before', async () => {
  const { phone, front } = await phoneWithApp()
  front.build = newerBuild
  front.standIn = (path, response) => path === '/serviceWorker.js' && response.writeHead(404).end()
  const visit = async () => {
    const environment = phone.waitForRequest(/\/res\/environments\//)
    await phone.goto('/Model/index.html?modelid=1&modelname=x&modelpath=models/house.vkt')
    return (await environment).url()
  }
  // The first time it comes from the phone.
  await expect.poll(visit).toContain('/assets/newer/')
  await expect.poll(() => front.asked.join()).toContain('/assets/newer/res/environments/')
})

test('a start on a slow line ends with the build that the server has', async () => {
  const { phone, front } = await phoneWithApp()
  front.asked.length = 0
  front.build = newerBuild
  front.latency = 500
  let loads = 0
  phone.on('load', () => {
    loads += 1
  })
  await phone.goto('/slip.html?x=4')
  await expect.poll(() => loads).toBe(2)
  // The old page shows until the new one has its script.
  const newScript = front.asked.findIndex((path) => path.startsWith('/assets/slip-'))
  expect(newScript).toBeGreaterThan(-1)
  expect(newScript).toBeLessThan(front.asked.lastIndexOf('/slip.html'))
  await expectVersion(phone, '9.9.9')
})

test('a start from the icon never ends with a build that is old, broken or only half there', async () => {
  const front = await openFront()
  const start = await phoneWithIcon(front)
  // Its pages are there before their scripts.
  front.build = newerBuild
  front.standIn = (path, response) => path.startsWith('/assets/') && response.writeHead(404).end()
  const phone = await start()
  await phone.waitForLoadState('networkidle')
  await expectStart(phone, APP)
  await phone.goto('/view/aboutUs.html')
  await phone.getByText('关于我们').first().waitFor()

  // Browsers keep a script for good, also one whose upload broke off.
  front.standIn = (path, response) => {
    if (!/slip-.*js$/.test(path)) return false
    const headers = { 'content-type': 'text/javascript', 'cache-control': 'max-age=31536000' }
    return response.writeHead(200, headers).end('{')
  }
  await expectStart(await start(newerBuild), APP)
  const [first, last] = ['/Model/index.html', '/view/supplierDets.html']
  front.standIn = (path) => path === last
  front.latency = 200
  front.asked.length = 0
  await expectStart(await start(newerBuild), newerBuild)
  front.latency = 0

  // This visit ends before the phone has all of the new build. The next one goes on there.
  await expect.poll(() => front.asked).toContain(last)
  expect(front.asked).toContain(first)
  front.standIn = undefined
  front.asked.length = 0
  const [, name] = /data-build="(\w+)/.exec(readFileSync(join(newerBuild, 'slip.html'), 'utf8')) ?? []
  const next = await start()
  const worker = async () => (await navigator.serviceWorker.ready).active?.scriptURL
  await expect.poll(() => next.evaluate(worker)).toContain(name)
  expect(front.asked).not.toContain(first)

  front.build = brokenBuild
  await expectStart(await start(brokenBuild), newerBuild)
  await expectStart(await start(), newerBuild)
  front.build = undefined
  await expectStart(await start(APP), APP)
})
