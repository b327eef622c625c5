/*
 * Cuts the line at the moment an entry is sent, and checks that it ends up stored once, or still
 * waits in its form if it never arrived. The `fill…` helpers walk to a form, fill it and return
 * the send button untapped, so that a test can arrange the failure in between. `killLine` does so
 * inside the phone's browser and hands back two switches, while the last test uses a line that
 * breaks outside it. The proof is what the servers heard for the project, together with what the
 * phone shows and keeps.
 */
import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import { layBreakingLine } from './breakingLine'
import { answer, choose, openPhone, pickPhotos, pressBack, servers, signIn } from './phone'

/**
 * Each call makes a project of its own, so requests counted by its number belong to one test. An
 * address sends the phone through another line.
 */
async function phoneOfMember(address?: string) {
  const { projectNo, members } = await servers.addProject({
    projectName: '断线测试',
    members: [{ name: '孙丽' }],
    tasks: [{ title: '放线' }],
    suppliers: [{ name: '东源' }],
  })
  const phone = await openPhone(address)
  await signIn(phone, members[0])
  return { phone, projectno: projectNo }
}

/**
 * After `breakOff` the line remains dead for further requests; only `revive` lets them through
 * again. `revive` also fails the held request if that hasn't happened yet.
 */
interface Line {
  /** The request that the phone waits for fails. */
  breakOff(): void
  revive(): void
}

/** From the next request of this action on nothing reaches the phone. */
async function killLine(phone: Page, action: string, { isStored = true } = {}): Promise<Line> {
  let breakOff = () => {}
  // The function given to a promise runs at once, so `breakOff` is already the real switch when it
  // is returned below.
  const isBroken = new Promise<void>((resolve) => {
    breakOff = resolve
  })
  // Goes from well to dead to revived and never back to well, so the same action sent again after
  // the revival is not caught a second time.
  let line: 'well' | 'dead' | 'revived' = 'well'
  await phone.route(/\/functions\?/, async (route) => {
    if (line === 'well' && route.request().url().includes(`action=${action}&`)) {
      // Set before the first `await`, so that requests made meanwhile already meet a dead line.
      line = 'dead'
      // The server gets the request and stores the entry, but its response is dropped. With
      // `isStored` false the server never hears of it.
      if (isStored) await route.fetch()
      await isBroken
      // After a reload the request may no longer exist, and aborting it then throws.
      return route.abort().catch(() => {})
    }
    return line === 'dead' ? route.abort() : route.continue()
  })
  return {
    breakOff,
    revive() {
      // Changed before the held request fails, so that whatever the page asks in response gets
      // through.
      line = 'revived'
      breakOff()
    },
  }
}

const FINDING_OUT = '正在确认是否已提交'
const TITLE = '六层柱'

async function fillTask(phone: Page): Promise<Locator> {
  await phone.goto('/view/cyPage.html?type=%E8%BF%9B%E5%BA%A6')
  await phone.getByRole('button', { name: '进度任务上传' }).tap()
  await phone.getByPlaceholder('进度名称').fill(TITLE)
  await phone.getByPlaceholder('进度内容').fill('浇筑完成\n明日拆模')
  await pickPhotos(phone, phone.getByRole('button', { name: '选择图片' }), '拍照', ['www/icon.png'])
  // The picture has to be uploaded before the form is sent.
  await phone.locator('#Loading_addimg').waitFor({ state: 'detached' })
  await choose(phone, '选择开始日期', '选择开始时刻', '选择结束日期', '选择结束时刻')
  // Has the same name as the button that opened the form. A locator looks for its element only
  // when used, so by then it finds the one on the form.
  return phone.getByRole('button', { name: '进度任务上传' })
}

async function fillCapital(phone: Page): Promise<Locator> {
  await phone.goto('/view/capital.html')
  await phone.getByRole('button', { name: '上传资金事项' }).tap()
  await phone.getByPlaceholder('资金任务名称').fill(TITLE)
  await phone.getByPlaceholder('资金往来公司名称').fill('安固')
  await phone.getByPlaceholder('金额').fill('186400')
  await choose(phone, '选择日期', '选择时刻')
  return phone.getByRole('button', { name: '上传资金任务' })
}

async function fillCommitment(phone: Page): Promise<Locator> {
  await phone.goto('/view/supplier.html')
  await phone.getByRole('link', { name: '东源' }).tap()
  await phone.getByRole('button', { name: '添加履约情况' }).tap()
  await phone.getByPlaceholder('填写供货名称').fill(TITLE)
  await phone.getByPlaceholder('填写进货评价').fill('准时')
  await choose(phone, '选择开始日期', '选择开始时刻')
  return phone.getByRole('button', { name: /^提\s+交$/ })
}

type Walk = (phone: Page, line: Line) => Promise<unknown>

test.each<[kind: string, way: string, action: string, fill: (phone: Page) => Promise<Locator>, go: Walk]>([
  [
    'commitment',
    'waits',
    'addPromise',
    fillCommitment,
    async (phone, line) => {
      line.breakOff()
      await phone.getByText(FINDING_OUT).waitFor()
    },
  ],
  [
    'capital entry',
    'presses back',
    'addCapitalTask',
    fillCapital,
    async (phone, line) => {
      await phone.getByText('正在提交...').waitFor()
      // As during an upload, this leads nowhere.
      await pressBack(phone)
      line.breakOff()
      await phone.getByText(FINDING_OUT).waitFor()
      await pressBack(phone)
    },
  ],
  [
    'task with a photo',
    'comes back to a page that was thrown away',
    'addTask',
    fillTask,
    async (phone) => {
      // The request is still hanging when the page is reloaded, so the new page can know of the
      // entry only from what the old one had kept.
      await phone.getByText('正在提交...').waitFor()
      await phone.reload()
    },
  ],
])('a %s is stored once when the reply is lost and the user %s', async (_, way, action, fill, go) => {
  const { phone, projectno } = await phoneOfMember()
  const send = await fill(phone)
  // Only after the form is filled, because filling may itself need the server, as the photo does.
  const line = await killLine(phone, action)
  await send.tap()
  await go(phone, line)
  line.revive()
  // Whoever is still at the form hears of it there.
  if (way !== 'presses back') await answer(phone, '成功')
  await phone.getByRole('link', { name: TITLE }).waitFor()
  // One request means that the phone found out by asking whether the entry was there, not by
  // sending it again.
  expect(await servers.heard(action, { projectno })).toHaveLength(1)
  // Nothing of it waits for the next form.
  const kept = () => phone.evaluate(() => JSON.stringify({ ...localStorage, ...sessionStorage }))
  await expect.poll(kept).not.toContain(TITLE)
  if (way !== 'presses back') return
  // Going forward leads to the form that was left, which must not offer the stored entry again.
  await phone.goForward({ waitUntil: 'commit' })
  await expect.poll(() => phone.getByPlaceholder('资金任务名称').inputValue()).toBe('')
})

test('an entry that never arrived is sent again, also when it is like one that stands there', async () => {
  const { phone, projectno } = await phoneOfMember()
  const entries = phone.getByRole('link', { name: TITLE })
  // Stores an entry with the same values first. A search by content alone would take it for the
  // lost one.
  await (await fillCapital(phone)).tap()
  await answer(phone, '修改成功')
  await entries.waitFor()

  const send = await fillCapital(phone)
  const line = await killLine(phone, 'addCapitalTask', { isStored: false })
  await send.tap()
  line.breakOff()
  await phone.getByText(FINDING_OUT).waitFor()
  await phone.getByLabel('返回').tap()
  line.revive()
  await answer(phone, `没有查到“${TITLE}”`)
  expect(await entries.count()).toBe(1)

  const add = phone.getByRole('button', { name: '上传资金事项' })
  await add.tap()
  // The lost entry is back in the form, so the user needs only one tap to send it again.
  await expect.poll(() => phone.getByPlaceholder('资金任务名称').inputValue()).toBe(TITLE)
  await send.tap()
  await answer(phone, '修改成功')
  await expect.poll(() => entries.count()).toBe(2)
  await add.tap()
  await expect.poll(() => phone.getByPlaceholder('资金任务名称').inputValue()).toBe('')
  // The first entry and the repeated one; the lost attempt never reached the server.
  expect(await servers.heard('addCapitalTask', { projectno })).toHaveLength(2)
})

test('an entry that never arrived is told and still in its form after a weekend', async () => {
  const { phone } = await phoneOfMember()
  // One like it stands there.
  await (await fillCapital(phone)).tap()
  await answer(phone, '修改成功')
  await phone.getByRole('link', { name: TITLE }).waitFor()
  const send = await fillCapital(phone)
  const line = await killLine(phone, 'addCapitalTask', { isStored: false })
  await send.tap()
  line.breakOff()
  await phone.getByText(FINDING_OUT).waitFor()
  await phone.goto('about:blank')
  // Moves the clock on by three days while no page of the app is open, so the app starts afresh at
  // the later time.
  await phone.clock.setFixedTime(Date.now() + 3 * 24 * 60 * 60 * 1000)
  line.revive()
  // Opens the start page and not the form, since the user must be told wherever the app begins.
  await phone.goto('/slip.html')
  await answer(phone, `没有查到“${TITLE}”`)
  await phone.goto('/view/addCapital.html')
  await expect.poll(() => phone.getByPlaceholder('资金任务名称').inputValue()).toBe(TITLE)
})

test('a connection that breaks with the reply makes one entry of one', async () => {
  const line = await layBreakingLine()
  const { phone, projectno } = await phoneOfMember(line.address)
  const send = await fillCapital(phone)
  // Armed only now, when the form is filled, so that the break hits the sending.
  line.breakAt('addCapitalTask')
  await send.tap()
  await answer(phone, '修改成功')
  await phone.getByRole('link', { name: TITLE }).waitFor()
  expect(await servers.heard('addCapitalTask', { projectno })).toHaveLength(1)
})
