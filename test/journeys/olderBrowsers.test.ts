/*
 * Walks through the app in the oldest Chromium at hand, and searches the built app for what old
 * browsers lack. What the fixture yields goes into the CHROMIUM variable, by which openBrowser in
 * phone.ts tells its browsers apart, so the first two tests run in the old one, or skip themselves
 * without it. The third needs no browser: it runs the pages' inline scripts in Node. The last two
 * read dist/app, so the app must have been built before.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { runInNewContext } from 'node:vm'
import type { Page } from 'playwright'
import { beforeAll, expect, test, vi } from 'vitest'
import type { Viewer3D } from '../../viewer/core/Viewer3D'
import { helpPlaywright, oldestChromium } from '../fixtures/oldestChromium'
import { choose, enterProject, openPhone, servers } from './phone'

const oldest = oldestChromium()
const NO_OLDEST = 'the oldest browser can’t be fetched'
// Has to come before the first openPhone, since openBrowser looks its browser up by this variable.
// Vitest runs the returned function after the last test of the file.
beforeAll(() => {
  vi.stubEnv('CHROMIUM', oldest)
  return () => vi.unstubAllEnvs()
})

async function phoneOfMember(): Promise<Page> {
  const { members } = await servers.addProject({
    projectName: '旧手机',
    members: [{ name: '孙丽' }],
    models: [{ path: 'models/house.vkt', modelname: '样板别墅' }],
  })
  const phone = await openPhone(undefined, 1)
  await helpPlaywright(phone)
  await enterProject(phone, members[0])
  return phone
}

test('lists, forms and a building work in the oldest browser', async ({ skip }) => {
  skip(!oldest, NO_OLDEST)
  const phone = await phoneOfMember()
  const back = phone.getByRole('button', { name: '返回' })
  await phone.goto('/slip.html?x=1')
  const pages = await phone.evaluate(() => history.length)

  await phone.getByRole('button', { name: '成本' }).tap()
  await phone.getByRole('button', { name: '添加成本项目' }).tap()
  await phone.getByPlaceholder('成本项目名称').fill('土方')
  for (const hint of ['已完成合同金额（元）', '已完成成本（元）', '未完成成本（元）']) {
    await phone.getByPlaceholder(hint).fill('300')
  }
  const moments = phone.locator('fieldset').first().getByRole('button')
  const [date, time] = await Promise.all([0, 1].map((place) => moments.nth(place).boundingBox()))
  expect(time).toMatchObject({ y: date?.y, height: date?.height })
  await choose(phone, '选择开始日期', '选择开始时刻')
  await phone.getByRole('button', { name: '上传成本任务' }).tap()
  await phone.getByRole('link', { name: '土方' }).waitFor()
  await back.tap()

  await phone.getByRole('button', { name: '图纸' }).tap()
  await phone.getByRole('button', { name: '显示3D模型' }).tap()
  await phone.getByRole('button', { name: '样板别墅' }).tap()
  // Gives no number until the building has loaded, so polling for 0 waits for the loading too, and
  // the tap comes after it.
  const selected = () =>
    phone.evaluate(() => {
      const { viewer } = document.querySelector('canvas') as HTMLCanvasElement & { viewer: Viewer3D }
      return viewer.model?.isLoadDone() && viewer.getSelection().length
    })
  await expect.poll(selected).toBe(0)
  await phone.touchscreen.tap(187, 400)
  await expect.poll(selected).toBe(1)

  // Way back and way forth are as long as in the newest ones.
  for (const page of ['view/tab', 'view/blueprint', 'slip']) {
    await back.tap()
    await phone.waitForURL(`**/${page}*`)
  }
  // Going back leaves the entries ahead in the count. Opening the drawings from slip.html dropped
  // those of the costs, so three remain beyond the start: the drawings, the tab and the building.
  expect(await phone.evaluate(() => history.length)).toBe(pages + 3)
})

/** The page is as good without these. */
const SPARED = [
  '-webkit-overflow-scrolling',
  'accent-color',
  'contain-intrinsic-size',
  'field-sizing',
  'overflow-x:clip',
  // For other browsers.
  'constant(',
]

test('the styles of the app hold nothing that the oldest browser lacks', async ({ skip }) => {
  skip(!oldest, NO_OLDEST)
  const folder = 'dist/app/assets'
  const styles = readdirSync(folder).filter((file) => file.endsWith('.css'))
  const rules = styles.flatMap((file) => [
    ...readFileSync(`${folder}/${file}`, 'utf8').matchAll(/([^{}]+){([^{}]*)}/g),
  ])
  const phone = await openPhone()
  const unknown = await phone.evaluate(
    (rules) =>
      rules.flatMap(([selector, body]) => {
        const { style } = document.createElement('p')
        // A browser drops a declaration that it can't parse, which leaves the style empty. The
        // split spares semicolons inside parentheses, as in `url(data:image/png;base64,...)`.
        const lost = body.split(/;(?![^(]*\))/).filter((line) => {
          style.cssText = line
          return line !== '' && style.length === 0
        })
        const isSelector = !/^(@|from|to|[\d.]+%)/.test(selector)
        return isSelector && !CSS.supports(`selector(${selector.split(',')[0]})`) ? [...lost, selector] : lost
      }),
    rules.map(([, selector, body]) => [selector, body]),
  )
  // With no styles found, the list of unknown ones would be empty too, and the test would prove
  // nothing.
  expect(rules.length).toBeGreaterThan(100)
  expect(unknown.filter((line) => !SPARED.some((part) => line.includes(part)))).toEqual([])
})

test('every page tells a browser that is older still what to update', () => {
  const pages = readdirSync('dist/app', { recursive: true, encoding: 'utf8' }).filter((file) =>
    file.endsWith('.html'),
  )
  expect(pages).toContain('slip.html')
  for (const page of pages) {
    const scripts = [...readFileSync(`dist/app/${page}`, 'utf8').matchAll(/<script>(.*?)<\/script>/g)]
    // Runs the scripts in one and the same window, so that the second sees what the first has set,
    // and returns what they wrote into the page.
    const shown = (...run: string[]) => {
      const app = { innerHTML: '' }
      const window = { document: { getElementById: () => app } }
      for (const script of run) runInNewContext(script, Object.assign(window, { window }))
      return app.innerHTML
    }
    const [probe, tell] = scripts.map(([, script]) => script)
    expect(shown(tell), page).toContain('请更新浏览器')
    expect(shown(probe, tell), page).toBe('')
  }
})
