import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright'
import { createServer } from 'vite'
import { expect, inject, onTestFinished, test } from 'vitest'
import { APP } from '../../outside/staticFiles'
import { CHROMIUM_ARGS, findChromium } from '../../tools/chromium.mjs'
import type { Front } from '../fixtures/Front'
import { buildChanged, LIST, openFront, phoneWithApp, tasksOf } from './keptApp'
import { answer, choose, enterProject, openPhone, servers } from './phone'

async function sendTask(phone: Page): Promise<void> {
  await phone.getByRole('button', { name: '进度任务上传' }).tap()
}

test('Chromium finds nothing that keeps the app from being installed', async () => {
  // It installs nothing from a window that forgets all.
  const phone = await chromium.launchPersistentContext('', {
    executablePath: findChromium(),
    args: CHROMIUM_ARGS,
  })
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
  await phone.getByText('没有查到上次提交的内容').waitFor()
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
  const folder = mkdtempSync(join(tmpdir(), 'build-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  await buildChanged({}, { outDir: join(folder, 'app'), base: '/app/' })
  const front = await openFront()
  front.build = folder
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
