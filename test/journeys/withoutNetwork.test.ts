/*
 * Tests how the app behaves when its server is away or answers wrongly. `front` stands between the
 * phone and the site: a test sets its status, latency or answers, or closes it, and then looks at
 * what the page shows. The app must have been opened with a network first, which `phoneWithApp`
 * sees to.
 */
import { readFileSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { expect, inject, test } from 'vitest'
import { APP } from '../../outside/staticFiles'
import { LIST, phoneWithApp, tasksOf } from './keptApp'
import { answer, choose, enterProject } from './phone'

async function sendTask(phone: Page): Promise<void> {
  await phone.getByRole('button', { name: '进度任务上传' }).tap()
}

test('the app opens when the server fails, says nothing, has gone, or has any other page in its place', async () => {
  const { phone, front } = await phoneWithApp()
  // These pile up, as nothing is reset between them: the silence still has the status 502. Closing
  // comes last, because `front` is opened again only after the loop.
  const disturbances: Record<string, () => void> = {
    errors: () => {
      front.status = 502
    },
    silence: () => {
      // A minute, so the page can't come from a late answer.
      front.latency = 60_000
    },
    'no server': () => front.close(),
  }
  const list = phone.getByRole('button', { name: '进度任务上传' })
  for (const [what, disturb] of Object.entries(disturbances)) {
    disturb()
    await phone.goto('/slip.html')
    await phone.getByRole('button', { name: '进度' }).tap()
    await expect.poll(() => list.isVisible(), { message: what }).toBe(true)
  }

  Object.assign(front, { status: undefined, latency: 0 })
  await front.open()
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
      // Besides the page itself, the parts that the wrong pages name are answered wrongly. For
      // other paths, false says that nothing was answered here.
      if (path !== '/slip.html' && !/assets.(login|no-)/.test(path)) return false
      response.setHeader('content-type', 'text/html')
      answer(response)
      return true
    }
    // Emptied in place, so that the poll below can't be content with a request from an earlier
    // round.
    front.asked.length = 0
    await phone.goto('/slip.html')
    await expect.poll(() => front.asked, { message: what }).toContain('/slip.html')
    // Time to be taken in by it.
    await phone.waitForTimeout(200)
    // The first opening gives the wrong page its chance to be kept. This second one would show it.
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
  // Before the page is loaded, so that its timers run by the clock that the test moves.
  await phone.clock.install()
  await phone.goto(LIST)
  await phone.getByText('网络连接失败').waitFor()
  await sendTask(phone)
  await phone.getByPlaceholder('进度名称').fill('六层柱')
  await phone.getByPlaceholder('进度内容').fill('浇筑完成')
  await choose(phone, '选择开始日期', '选择开始时刻', '选择结束日期', '选择结束时刻')
  await sendTask(phone)
  await phone.getByText('没有收到回复').waitFor()
  await front.open()
  // The list lacks it at first, and is proof only later.
  const list = phone.waitForResponse(/action=getTaskList/)
  // The wait for the list was set up before this jump; a reply that came during it would otherwise
  // be missed.
  await phone.clock.fastForward(12_000)
  await list
  await phone.clock.fastForward(120_000)
  await answer(phone, '没有查到“六层柱”')
  await sendTask(phone)
  await answer(phone, '成功')
  // An array must match in length too, so an entry saved twice would fail.
  expect(await tasksOf(projectno)).toMatchObject([{ title: '六层柱' }, { title: '旧任务' }])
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
    // Until this text is there, an empty page would pass the check below.
    await phone.getByText('加载失败，点击重试').first().waitFor()
    expect(await phone.locator('body').innerText()).not.toMatch(/高峰|旧任务/)
  }
})
