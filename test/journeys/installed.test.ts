import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, chromium, type Page } from 'playwright'
import { build, createServer } from 'vite'
import { afterAll, beforeAll, expect, inject, onTestFinished, test, vi } from 'vitest'
import { APP, appFile } from '../../outside/staticFiles'
import { findChromium } from '../../tools/chromium.mjs'
import { version } from '../../www/manifest.json'
import { Front } from '../fixtures/Front'
import { answer, ask, choose, enterProject, openPhone, servers } from './phone'

const LIST = '/view/cyPage.html?type=%E8%BF%9B%E5%BA%A6'

/** Folder of a build that calls itself version 9.9.9, with other files for the viewer. */
const newerBuild = mkdtempSync(join(tmpdir(), 'build-'))
/** Of one whose launch page stays empty. */
const brokenBuild = mkdtempSync(join(tmpdir(), 'build-'))
/** Its folder `app` holds a build for this path. */
const buildBelow = mkdtempSync(join(tmpdir(), 'build-'))

beforeAll(async () => {
  vi.stubEnv('NODE_ENV', 'production')
  const newer = {
    'manifest.json': [version.name, '9.9.9'],
    'Model/index.vue': ['import.meta.env.VIEWER_ROOT', '"/assets/newer/"'],
  } as const
  await buildChanged(newer, { outDir: newerBuild })
  const setup = '<script setup lang="ts">'
  await buildChanged({ 'slip.vue': [setup, `${setup} throw new Error("Broken")\n`] }, { outDir: brokenBuild })
  await buildChanged({}, { outDir: join(buildBelow, 'app'), base: '/app/' })
  vi.unstubAllEnvs()
})
afterAll(() => {
  for (const folder of [newerBuild, brokenBuild, buildBelow]) rmSync(folder, { recursive: true })
})

/** Builds the app with other words in some files. */
async function buildChanged(
  changes: Record<string, readonly [from: string, to: string]>,
  { outDir, base }: { outDir: string; base?: string },
): Promise<void> {
  await build({
    configFile: 'vite.config.ts',
    logLevel: 'warn',
    // No setting of the environment begins like this: tests never talk to real servers.
    envPrefix: 'TEST_ONLY_',
    plugins: [
      {
        name: 'changed',
        enforce: 'pre',
        transform: (code, id) => {
          const file = Object.keys(changes).find((file) => id.endsWith(file))
          return file && code.replace(...changes[file])
        },
      },
    ],
    base,
    build: { outDir },
  })
}

async function openFront(): Promise<Front> {
  const front = new Front(inject('site'))
  await front.open()
  onTestFinished(() => front.close())
  return front
}

/** A phone that has kept the app, whose user works in a project with one task. */
async function phoneWithApp(headers: Front['headers'] = {}, standIn?: Front['standIn']) {
  const front = await openFront()
  Object.assign(front, { headers, standIn })
  const { projectNo: projectno, members } = await servers.addProject({
    projectName: '地下室',
    members: [{ name: '高峰' }, { name: '孙丽' }],
    tasks: [{ title: '旧任务', content: '早已完成' }],
  })
  const phone = await openPhone(front.address)
  await enterProject(phone, members[0])
  await phone.evaluate(() => navigator.serviceWorker.ready)
  // Browsers throw away what they keep on their own account.
  const browser = await phone.context().newCDPSession(phone)
  await browser.send('Network.clearBrowserCache')
  return { phone, front, projectno, members }
}

/**
 * One whose browser can be closed. Answers what opens the app from its icon, and waits until so many pages have come one
 * after the other. To look into one would count as using it, and then it stays.
 */
async function phoneWithIcon(front: Front): Promise<(pages?: number) => Promise<Page>> {
  const folder = mkdtempSync(join(tmpdir(), 'phone-'))
  let browser: BrowserContext | undefined
  const openBrowser = async () => {
    await browser?.close()
    browser = await chromium.launchPersistentContext(folder, {
      executablePath: findChromium(),
      baseURL: front.address,
    })
    browser.setDefaultTimeout(15_000)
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
  return async (pages = 1) => {
    const phone = await openBrowser()
    let loads = 0
    phone.on('domcontentloaded', () => {
      loads += 1
    })
    await phone.goto('/slip.html?x=4', { waitUntil: 'commit' })
    await expect.poll(() => loads, { timeout: 15_000 }).toBeGreaterThanOrEqual(pages)
    return phone
  }
}

/** Waits for the launch page of a build. */
async function expectStart(phone: Page, build: string): Promise<void> {
  const [script] = /assets\/slip-[^"]+js/.exec(readFileSync(join(build, 'slip.html'), 'utf8')) ?? []
  await phone.locator(`script[src$="${script}"]`).waitFor({ state: 'attached' })
  await phone.getByText('您好，').waitFor()
}

async function sendTask(phone: Page): Promise<void> {
  await phone.getByRole('button', { name: '进度任务上传' }).tap()
}

async function tasksOf(projectno: string): Promise<{ title: string; content: string }[]> {
  const query = { projectno, type: '进度', pageindex: 1, pagesize: 9 }
  const reply = await ask<{ dataList: { content: { title: string; content: string }[] } }>(
    'getTaskList',
    query,
  )
  return reply.dataList.content
}

test('Chromium finds nothing that keeps the app from being installed', async () => {
  // It installs nothing from a window that forgets all.
  const phone = await chromium.launchPersistentContext('', { executablePath: findChromium() })
  onTestFinished(() => phone.close())
  const [page] = phone.pages()
  await page.goto(`${inject('site')}/slip.html`)
  const browser = await phone.newCDPSession(page)
  expect(await browser.send('Page.getInstallabilityErrors')).toEqual({ installabilityErrors: [] })
  const { data = '', errors } = await browser.send('Page.getAppManifest')
  expect(errors).toEqual([])
  expect(JSON.parse(data)).toMatchObject({
    name: '栖砚H5版',
    start_url: 'slip.html',
    display: 'standalone',
    orientation: 'portrait-primary',
  })
})

test.each<[what: string, disturb: (front: Front) => void]>([
  ['has gone', (front) => front.close()],
  [
    'says nothing',
    (front) => {
      front.latency = 60_000
    },
  ],
  [
    'answers with errors',
    (front) => {
      front.status = 502
    },
  ],
])('the app opens when the server %s', async (_, disturb) => {
  const { phone, front } = await phoneWithApp()
  disturb(front)
  await phone.goto('/slip.html')
  await phone.getByRole('button', { name: '进度' }).tap()
  await phone.getByRole('button', { name: '进度任务上传' }).waitFor()
})

test('the app opens whatever page the server has in its place', async () => {
  const { phone, front } = await phoneWithApp()
  const page = readFileSync(join(APP, 'slip.html'), 'utf8')
  const answers: Record<string, (response: ServerResponse) => unknown> = {
    'an upload that broke off at once': (response) => response.end(),
    'half a page': (response) => response.end(page.slice(0, -20)),
    'a failure': (response) => response.end('<!doctype html><title>Service unavailable</title></html>'),
    'another app': (response) =>
      response.end('<script type="module" src="/assets/login.js"></script><div id="app"></div></html>'),
    'a way to the login of a network': (response) =>
      response.writeHead(302, { location: `${inject('site')}/rc.html` }).end(),
    'a page without its parts': (response) => response.end(page.replaceAll('/assets/', '/assets/no-')),
  }
  for (const [what, answer] of Object.entries(answers)) {
    front.standIn = (path, response) => {
      if (path !== '/slip.html' && !/assets.(login|no-)/.test(path)) return false
      response.setHeader('content-type', 'text/html')
      answer(response)
      return true
    }
    front.asked.length = 0
    await phone.goto('/slip.html')
    await expect.poll(() => front.asked, { message: what }).toContain('/slip.html')
    // Time to be taken in by it.
    await phone.waitForTimeout(200)
    await phone.goto('/slip.html')
    await phone.getByRole('button', { name: '进度' }).waitFor()
  }

  // That is where the app has moved.
  const moved = `${inject('site')}/slip.html`
  front.standIn = (path, response) =>
    path === '/slip.html' && response.writeHead(301, { location: moved }).end()
  await phone.goto('/slip.html')
  await phone.waitForURL(`${inject('site')}/**`)
})

test('what is typed without a network is saved when it is back', async () => {
  const { phone, front, projectno } = await phoneWithApp()
  front.close()
  await phone.goto(LIST)
  await phone.getByText('网络连接失败').waitFor()
  await sendTask(phone)
  await phone.getByPlaceholder('进度名称').fill('六层柱')
  await phone.getByPlaceholder('进度内容').fill('浇筑完成')
  await choose(phone, '选择开始日期', '选择开始时刻', '选择结束日期', '选择结束时刻')
  await sendTask(phone)
  await phone.getByText('没有收到回复').waitFor()
  await front.open()
  await phone.getByText('上次没有提交成功').waitFor({ timeout: 40_000 })
  await sendTask(phone)
  await answer(phone, '成功')
  expect(await tasksOf(projectno)).toMatchObject([{ title: '六层柱' }, { title: '旧任务' }])
})

test('the first building on a site asks for nothing but its own files', async () => {
  const { phone, front } = await phoneWithApp()
  front.asked.length = 0
  await phone.goto('/Model/index.html?modelid=1&modelname=x&modelpath=models/house.vkt')
  await expect.poll(() => front.asked.some((path) => path.startsWith('/models/house/'))).toBe(true)
  await phone.waitForLoadState('networkidle')
  const others = front.asked.filter((path) => !path.startsWith('/models/'))
  expect(others).toEqual(['/Model/index.html'])
})

test('an installation that broke off goes on at the next start', async () => {
  const front = await openFront()
  const { members } = await servers.addProject({ projectName: '工地', members: [{ name: '高峰' }] })
  const phone = await openPhone(front.address)
  // Time enough to break it off.
  front.latency = 50
  await enterProject(phone, members[0])
  const [first, later] = ['/Model/index.html', '/view/aboutUs.html']
  await expect.poll(() => front.asked).toContain(later)
  expect(front.asked).toContain(first)
  front.close()
  const isInstalling = async () => !!(await navigator.serviceWorker.getRegistration())
  await expect.poll(() => phone.evaluate(isInstalling)).toBe(false)

  front.asked.length = 0
  front.latency = 0
  await front.open()
  await phone.goto('/slip.html')
  await phone.evaluate(() => navigator.serviceWorker.ready)
  expect(front.asked).toContain('/view/supplierDets.html')
  expect(front.asked).not.toContain(first)
})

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
  await next.goto('/slip.html?x=4')
  await expectStart(next, newerBuild)
})

test('a new model page has its own files, also while the phone still keeps the build before', async () => {
  const { phone, front } = await phoneWithApp()
  front.build = newerBuild
  front.standIn = (path, response) => path === '/serviceWorker.js' && response.writeHead(404).end()
  const visit = async () => {
    await phone.goto('/Model/index.html?modelid=1&modelname=x&modelpath=models/house.vkt')
    await phone.waitForLoadState('networkidle')
    return front.asked.join()
  }
  // The first time it comes from the phone.
  await expect.poll(visit).toContain('/assets/newer/res/environments/')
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
  await expectStart(await start(3), APP)
  front.standIn = undefined
  front.latency = 200
  await expectStart(await start(2), newerBuild)

  // Each visit brings the new build on, however short it is.
  front.latency = 50
  const [, name] = /data-build="(\w+)/.exec(readFileSync(join(newerBuild, 'slip.html'), 'utf8')) ?? []
  const visit = async () => {
    const phone = await start()
    await phone.waitForTimeout(1000)
    return phone.evaluate(async () => (await navigator.serviceWorker.ready).active?.scriptURL)
  }
  await expect.poll(visit, { timeout: 30_000 }).toContain(name)

  front.latency = 0
  front.build = brokenBuild
  await expectStart(await start(3), newerBuild)
  await expectStart(await start(), newerBuild)
  front.build = undefined
  await expectStart(await start(2), APP)
})

test.each<[what: string, headers: Front['headers'], standIn?: Front['standIn']]>([
  [
    'refuses a file of the viewer',
    {},
    (path, response) => path.startsWith('/assets/viewer-') && response.writeHead(403).end(),
  ],
  ['has answers that vary with everything', { vary: '*' }],
])('a phone keeps the pages also when the server %s', async (_, headers, standIn) => {
  const { phone, front } = await phoneWithApp(headers, standIn)
  front.close()
  await phone.goto('/slip.html')
  await phone.getByRole('button', { name: '进度' }).waitFor()
})

test('a site below a path is kept, too', async () => {
  const front = await openFront()
  front.build = buildBelow
  const phone = await openPhone(front.address)
  await phone.addInitScript(() => {
    localStorage.setItem('myData', '{}')
    localStorage.setItem('item', '{}')
  })
  await phone.goto('/app/slip.html')
  await phone.evaluate(() => navigator.serviceWorker.ready)
  front.close()
  await phone.goto('/app/slip.html')
  await phone.getByRole('button', { name: '进度' }).waitFor()
})

test('what the browser has thrown away comes back with the next start', async () => {
  const { phone, front } = await phoneWithApp()
  const kept = async () => {
    const [name] = await caches.keys()
    return name ? (await (await caches.open(name)).keys()).length : 0
  }
  const all = await phone.evaluate(kept)
  await phone.evaluate(async () => caches.delete((await caches.keys())[0]))
  await phone.goto('/slip.html')
  await expect.poll(() => phone.evaluate(kept)).toBe(all)
  front.close()
  await phone.goto('/slip.html')
  await phone.getByRole('button', { name: '进度' }).tap()
  await phone.getByRole('button', { name: '进度任务上传' }).waitFor()
})

test('a server of sources takes the place of the kept app', async () => {
  const { phone, front } = await phoneWithApp()
  front.close()
  const sources = await createServer({
    configFile: 'vite.config.ts',
    logLevel: 'error',
    envPrefix: 'TEST_ONLY_',
    server: { host: '127.0.0.1', port: Number(new URL(front.address).port), strictPort: true },
  })
  onTestFinished(() => sources.close())
  await sources.listen()
  // The page that comes from the phone is replaced, perhaps before it is there.
  await phone.goto('/slip.html', { waitUntil: 'commit' })
  const kept = async () => [!!(await navigator.serviceWorker.getRegistration()), await caches.keys()]
  await expect.poll(() => phone.evaluate(kept)).toEqual([false, []])
  await phone.locator('script[src*="@vite"]').waitFor({ state: 'attached' })
})

async function expectVersion(phone: Page, version: string): Promise<void> {
  await phone.getByRole('button', { name: '检查更新' }).tap()
  await phone.getByText(`当前应用版本：${version}是最新版本`).waitFor()
}

test('without a network nothing shows of a user who has signed out', async () => {
  const { phone, front, members } = await phoneWithApp()
  await phone.goto(LIST)
  await phone.getByRole('link', { name: '旧任务' }).waitFor()
  await phone.goto('/slip.html?x=4')
  await phone.getByRole('button', { name: '切换用户' }).tap()
  await answer(phone, '确认要切换用户？')
  await phone.getByPlaceholder('请输入用户名').waitFor()
  await enterProject(phone, members[1])
  front.close()
  for (const page of ['/slip.html?x=4', '/slip.html?x=2', LIST]) {
    await phone.goto(page)
    await phone.getByText('加载失败，点击重试').first().waitFor()
    expect(await phone.locator('body').innerText()).not.toMatch(/高峰|旧任务/)
  }
})
