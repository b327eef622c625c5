/*
 * Checks what somebody finds on coming back to a page: the same place in a list, fresh content,
 * and no failure that belongs to an earlier visit. Each test fills a new project on the server,
 * signs a phone in, and then holds up, breaks off or counts the page's requests. Changes made
 * meanwhile go to the server through `ask`, so the open page has to learn of them by asking again.
 * Where the place matters, the height of one card on the screen is measured before and after.
 */
import { expect, test } from 'vitest'
import { answer, ask, openPhone, pressBack, servers, signIn } from './phone'

/**
 * A search for 第5项。 does not find 第15项。, because the sign before the number is part of the text.
 */
const TASKS = Array.from({ length: 30 }, (_, index) => ({ title: `第${index + 1}项。` }))

test.each([
  ['keeps', true],
  ['does not keep', false],
])('a list comes back as it was, with what has changed, when the browser %s its pages', async (_, keeps) => {
  const { projectNo: projectno, members } = await servers.addProject({
    projectName: '返回测试',
    members: [{ name: '高峰' }],
    tasks: TASKS,
  })
  const phone = await openPhone()
  // No browser keeps a page that wants to hear of its end.
  if (!keeps) await phone.addInitScript(() => addEventListener('unload', () => {}))
  await signIn(phone, members[0])
  await phone.goto('/slip.html?x=1')
  await phone.getByRole('button', { name: '进度' }).tap()

  const main = phone.locator('main')
  const cards = phone.locator('a.card')
  const card = cards.filter({ hasText: '第5项。' })
  // All of them: where a list ends too early, nothing can stay in its place until the rest has come.
  await expect
    .poll(async () => {
      // Every try scrolls to the end as it is then, which moves on when more rows have come, until
      // all thirty are there.
      await main.evaluate((list) => list.scrollTo(0, list.scrollHeight))
      return cards.count()
    })
    .toBe(TASKS.length)
  // A page that has just come takes no taps yet, and who waits for that scrolls on.
  await card.tap({ trial: true })
  // Whole pixels, so that fractions from the layout do not count as a move. A card without a box
  // gives 0.
  const place = async () => Math.round((await card.boundingBox())?.y ?? 0)
  const before = await place()
  await card.tap()
  await phone.getByRole('button', { name: '编辑' }).tap()
  await phone.getByLabel('进度内容').fill('改过')
  await phone.getByRole('button', { name: '保存' }).tap()
  await answer(phone, '修改成功')
  const added = { title: '新的', content: '-', starttime: '', endtime: '', remark: '', images: '' }
  await ask('addTask', { projectno, mobile: members[0].mobile, type: '进度', ...added })

  const asked = () => servers.heard('getTaskList', { projectno })
  // Taken just before the way back, so the later comparison counts only what the return itself
  // causes: one request, however many pages of rows had been loaded.
  const { length } = await asked()
  await pressBack(phone)
  await card.waitFor()
  // Measured twice. This one is for the list as it first reappears, the later one for when the
  // fresh rows are in and a new card has been put above.
  expect(await place()).toBe(before)
  // The changed text is the sign that the fresh answer is on the screen; the checks that follow do
  // not wait by themselves.
  await card.getByText('改过').waitFor()
  expect(await asked()).toHaveLength(length + 1)
  expect(await place()).toBe(before)
  expect(await cards.first().innerText()).toContain('新的')

  // One more step back must reach the start page, so the visit to the task has left no extra entry
  // in the history.
  await pressBack(phone)
  await phone.getByRole('button', { name: '进度' }).waitFor()
  expect(await phone.locator('.van-nav-bar__title').innerText()).toBe('首页')
})

test.each([
  ['came', true],
  ['could come', false],
])('a list that was left before its rows %s shows what was added meanwhile', async (_, arrive) => {
  const { projectNo: projectno, members } = await servers.addProject({
    projectName: '返回测试',
    members: [{ name: '高峰' }],
    tasks: TASKS.slice(0, 1),
  })
  const phone = await openPhone()
  await signIn(phone, members[0])
  // The function given to a promise runs at once, so `release` is already the real one when the
  // first request comes.
  let release = () => {}
  const comeBack = new Promise<void>((resolve) => {
    release = resolve
  })
  const asked = new Promise<void>((resolve) =>
    phone.route(
      /action=getTaskList/,
      async (route) => {
        // The server answers now, before the second task exists. Handed over later, this answer is
        // out of date and holds one task only.
        const response = await route.fetch()
        resolve()
        await comeBack
        // Either the old answer arrives after all or the request fails. In both cases the list
        // must end up with two cards.
        await (arrive ? route.fulfill({ response }) : route.abort())
      },
      { times: 1 },
    ),
  )
  await phone.goto('/view/cyPage.html?type=%E8%BF%9B%E5%BA%A6')
  // Leaving earlier could mean that no request was on its way, and then there would be nothing to
  // hold up.
  await asked
  await phone.getByRole('button', { name: '进度任务上传' }).tap()
  await phone.getByPlaceholder('进度名称').waitFor()
  const added = { title: '新的', content: '-', starttime: '', endtime: '', remark: '', images: '' }
  await ask('addTask', { projectno, mobile: members[0].mobile, type: '进度', ...added })
  await pressBack(phone)
  await phone.getByRole('button', { name: '进度任务上传' }).waitFor()
  // Let go only after the return, so the late result meets a page that is in use again.
  release()
  await expect.poll(() => phone.locator('a.card').count()).toBe(2)
  // The broken request belongs to the earlier visit, and the user is not to be told of it.
  expect(await phone.locator('.van-toast').count()).toBe(0)
})

test('a page that was left while it was loading goes on loading, and shows no failure', async () => {
  const { members } = await servers.addProject({ projectName: '返回测试', members: [{ name: '高峰' }] })
  const phone = await openPhone()
  await signIn(phone, members[0])
  // One entry for each request that is waiting. Its length is thus also the number of requests so
  // far: entry 0 is from the first visit, entry 1 from after the return.
  const release: (() => void)[] = []
  await phone.route(/action=getContract/, async (route) => {
    // Must be read before the push below, which makes the length 1 even for the first request.
    const isFirst = release.length === 0
    await new Promise<void>((resolve) => release.push(resolve))
    // Some browsers break off what was on its way.
    await (isFirst ? route.abort() : route.continue())
  })
  await phone.goto('/view/contract.html')
  await expect.poll(() => release.length).toBe(1)
  await phone.evaluate(() => location.assign('/view/aboutUs.html'))
  await phone.getByText('版本').waitFor()
  await pressBack(phone)
  release[0]()
  // Nobody taps anything here: the second request has to come from the page itself after the first
  // was broken off.
  await expect.poll(() => release.length).toBe(2)
  await phone.getByText('正在加载...').waitFor()
  // The second request is still held, so the page must show that it is loading, not the failure of
  // the first.
  expect(await phone.getByText('加载失败').count()).toBe(0)
  release[1]()
  await phone.getByText('暂无记录').waitFor()
})

test.each([
  ['keep what is read in place', true],
  ['cannot', false],
])('an old list says so, and is new again by itself, on browsers that %s', async (_, can) => {
  const { projectNo: projectno, members } = await servers.addProject({
    projectName: '返回测试',
    members: [{ name: '高峰' }],
    tasks: TASKS,
  })
  const phone = await openPhone()
  if (!can) {
    await phone.addInitScript(() => {
      const { supports } = CSS
      // Only the question about scroll anchoring is answered with no; others go to the browser's
      // own function. As that answer alone would not stop the browser from anchoring, the style
      // set on load turns it off too.
      CSS.supports = (rule: string) => rule !== 'overflow-anchor: auto' && supports.call(CSS, rule)
      addEventListener('load', () => {
        for (const main of document.querySelectorAll('main')) main.style.overflowAnchor = 'none'
      })
    })
  }
  await signIn(phone, members[0])
  await phone.goto('/view/cyPage.html?type=%E8%BF%9B%E5%BA%A6')
  // The newest come first, so 26 of 30 is the fifth card, and a card that is added later pushes it
  // down unless the list makes up for it.
  const card = phone.locator('a.card').filter({ hasText: '第26项。' })
  await card.waitFor()
  const scroll = () => phone.locator('main').evaluate((list) => list.scrollTo(0, 300))
  await scroll()
  // The next rows come now. Without them there is nothing to scroll by.
  await phone.getByText('第20项。').waitFor()
  await scroll()
  const place = async () => Math.round((await card.boundingBox())?.y ?? 0)
  const before = await place()

  // The user takes the phone out of the pocket where there is no line.
  await phone.route(/action=getTaskList/, (route) => route.abort())
  // The page is never really hidden, so the event is sent by hand.
  await phone.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  const notice = phone.getByText('内容可能已过时，点击重试')
  await notice.waitFor()
  // The notice must not push the rows away from where they are being read.
  expect(await place()).toBe(before)
  const added = { title: '新的', content: '-', starttime: '', endtime: '', remark: '', images: '' }
  await ask('addTask', { projectno, mobile: members[0].mobile, type: '进度', ...added })
  await phone.unroute(/action=getTaskList/)
  // The notice is not tapped. It has to go by itself once requests get through again.
  await notice.waitFor({ state: 'detached' })
  expect(await phone.locator('a.card').first().innerText()).toContain('新的')
  // The new card now stands above this one, which must not have moved on the screen.
  expect(await place()).toBe(before)
})

/** Pages that show what a server sent, one for each way in which they do. */
const PAGES = [
  'slip.html?x=1',
  'slip.html?x=2',
  'view/item.html',
  'view/role.html',
  'view/apply.html',
  'view/aboutUs.html',
  'view/contract.html',
  'view/supplierDet.html?pageindex=1&id=0',
  'view/costDet.html?pageindex=1&id=0',
  'view/tab-webview-subpage-modellist.html',
]

test('after a failure every page offers to ask again', async () => {
  const { members } = await servers.addProject({
    projectName: '重试测试',
    members: [{ name: '高峰' }],
    suppliers: [{ name: '东源' }],
    costs: [{ title: '土方' }],
  })
  const phone = await openPhone()
  await signIn(phone, members[0])
  const again = phone.getByText('加载失败，点击重试')
  for (const page of PAGES) {
    await phone.route(/\?action=get/, (route) => route.abort())
    await phone.goto(`/${page}`)
    await expect.poll(() => again.count(), { message: page }).toBeGreaterThan(0)
    // Lifted before the buttons are pressed, or the new attempts would fail as well.
    await phone.unroute(/\?action=get/)
    // Some of them stand on another tab.
    await again.evaluateAll((buttons) => {
      // A click from inside the page also reaches a button that is hidden, where a tap would wait
      // for it to be seen.
      for (const button of buttons as HTMLElement[]) button.click()
    })
    await expect.poll(() => again.count(), { message: page }).toBe(0)
  }
})
