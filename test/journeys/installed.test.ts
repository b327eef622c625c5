/*
 * Checks that the app can be installed, works without its server, and survives broken
 * installations, lost caches and a change of server. Most walks put a front between phone and
 * site, which records the paths asked for and can hold back answers or be closed. Closing it is
 * the proof: whatever still opens afterwards comes from what the phone has kept. Hence each walk
 * waits for the service worker to be ready before it cuts the line.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { createServer } from 'vite'
import { expect, inject, onTestFinished, test } from 'vitest'
import { CHROMIUM_ARGS, findChromium } from '../../tools/chromium.mjs'
import { buildChanged, endWorkers, openFront, phoneWithApp } from './keptApp'
import { enterProject, openPhone, servers } from './phone'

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

test('the first building on a site asks for nothing but its own files', async () => {
  const { phone, front } = await phoneWithApp()
  // The installation has asked for every kept file by now. Emptying the record leaves only what
  // opening the building adds.
  front.asked.length = 0
  await phone.goto('/Model/index.html?modelid=1&modelname=x&modelpath=models/house.vkt')
  await expect.poll(() => front.asked.some((path) => path.startsWith('/models/house/'))).toBe(true)
  await phone.waitForLoadState('networkidle')
  // The browser looks for an update of its own accord.
  const others = front.asked.filter((path) => !path.startsWith('/models/') && path !== '/serviceWorker.js')
  expect(others).toEqual(['/Model/index.html'])
})

test('an installation that broke off goes on at the next start', async () => {
  const front = await openFront()
  const { members } = await servers.addProject({ projectName: '工地', members: [{ name: '高峰' }] })
  const phone = await openPhone(front.address)
  // The first of these is fetched before the second, so holding up the second breaks the
  // installation off with the first already stored.
  const [first, later] = ['/Model/index.html', '/view/aboutUs.html']
  // It waits for this one until it is broken off.
  front.standIn = (path) => path === later
  await enterProject(phone, members[0])
  await expect.poll(() => front.asked).toContain(later)
  expect(front.asked).toContain(first)
  front.close()
  const isInstalling = async () => !!(await navigator.serviceWorker.getRegistration())
  // A worker whose installation fails loses its registration, so this tells that the attempt is
  // really over before the front opens again.
  await expect.poll(() => phone.evaluate(isInstalling)).toBe(false)

  front.asked.length = 0
  front.standIn = undefined
  await front.open()
  await phone.goto('/slip.html')
  await phone.evaluate(() => navigator.serviceWorker.ready)
  // A page that was still missing is fetched now, while the one stored before the break is not
  // asked for again.
  expect(front.asked).toContain('/view/supplierDets.html')
  expect(front.asked).not.toContain(first)
})

test('a site below a path is kept, too', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'build-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  // The build goes into a folder named like its base, so serving the parent folder puts it at
  // /app/.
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

// The Cache API refuses to store an answer whose Vary header is a star, so the worker cannot
// simply put such answers away as they came.
test('answers that vary with everything are kept, and come back when the browser has thrown them away', async () => {
  const { phone, front } = await phoneWithApp({ vary: '*' })
  const kept = async () => {
    const [name] = await caches.keys()
    return name ? (await (await caches.open(name)).keys()).length : 0
  }
  const all = await phone.evaluate(kept)
  // The cache goes while the worker stays registered, so no new installation will fill it. Opening
  // a page has to bring back all entries, which the count below compares.
  await phone.evaluate(async () => caches.delete((await caches.keys())[0]))
  await phone.goto('/slip.html')
  await expect.poll(() => phone.evaluate(kept)).toBe(all)
  front.close()
  await phone.goto('/slip.html')
  await phone.getByRole('button', { name: '进度' }).tap()
  await phone.getByRole('button', { name: '进度任务上传' }).waitFor()
})

test('the pages are kept without a refused file of the viewer, until a server of sources takes their place', async () => {
  const { phone, front } = await phoneWithApp(
    {},
    (path, response) => path.startsWith('/assets/viewer-') && response.writeHead(403).end(),
  )
  front.close()
  await phone.goto('/slip.html')
  await phone.getByRole('button', { name: '进度' }).waitFor()
  // The port must be the same, because a worker and its caches belong to one origin. With a strict
  // port, Vite fails if it is taken and does not move to another.
  const sources = await createServer({
    configFile: 'vite.config.ts',
    logLevel: 'error',
    envPrefix: 'TEST_ONLY_',
    server: { host: '127.0.0.1', port: Number(new URL(front.address).port), strictPort: true },
  })
  onTestFinished(() => sources.close())
  await sources.listen()
  // Browsers look for a newer worker when a page is opened. The open page can wake the old one, and then that one waits.
  const kept = async () => [!!(await navigator.serviceWorker.getRegistration()), await caches.keys()]
  const update = async () => (await navigator.serviceWorker.getRegistration())?.update()
  // Returns what it saw before it stopped the workers and asked for an update. The effect of one
  // round thus shows in the next, five seconds later, and the poll ends when registration and
  // caches are both gone.
  const replaced = async () => {
    const before = await phone.evaluate(kept)
    if (before[0]) {
      await endWorkers(phone)
      await phone.evaluate(update)
    }
    return before
  }
  await expect.poll(replaced, { interval: 5000 }).toEqual([false, []])
  // Vite adds this script to the pages of its development server, so the page now comes from there
  // and not from what was kept.
  await phone.locator('script[src*="@vite"]').waitFor({ state: 'attached' })
})
