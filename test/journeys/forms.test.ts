/*
 * Plays what can go wrong between typing into a form and having it stored: impatient taps, the
 * back key, lost networks, refusals, reloads, second tabs, other users and other phones. Most
 * walks set up a project of their own, sign a phone in, disturb the line or the browser at a
 * chosen moment, and then check both sides. The page tells what the user sees, while the requests
 * and lists of the server tell what was really stored.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import {
  answer,
  ask,
  choose,
  enterProject,
  holdUp,
  openPhone,
  openTab,
  pickPhotos,
  pressBack,
  servers,
  signIn,
  tapTwice,
} from './phone'

const TASK_FORM = '/view/addMatter.html?type=%E8%BF%9B%E5%BA%A6'
const TASK = '/view/cyPageDet.html?type=%E8%BF%9B%E5%BA%A6&pageindex=1&id=0'

/**
 * The given records are spread last, so a list of members among them replaces the single default
 * one. The phone that comes back is signed in as the first member.
 */
async function phoneOfMember(records: object = {}) {
  const { projectNo, members } = await servers.addProject({
    projectName: '表单测试',
    members: [{ name: '孙丽' }],
    ...records,
  })
  const phone = await openPhone()
  await signIn(phone, members[0])
  return { phone, projectno: projectNo, members }
}

/**
 * Asks the server itself and not the phone, so a stale or hopeful page cannot hide a missing or
 * doubled record. The titles stay in the order of the server, which matters to callers that
 * compare whole lists.
 */
async function titlesOf(action: string, query: Record<string, string>): Promise<string[]> {
  const { dataList } = await ask<{ dataList: { content: { title: string }[] } }>(action, {
    pageindex: 1,
    pagesize: 99,
    ...query,
  })
  return dataList.content.map(({ title }) => title)
}

test.each([150, 1000])('on a line of %i ms ten quick taps store one record', async (delay) => {
  const { phone, projectno } = await phoneOfMember()
  await phone.goto('/view/addCost.html')
  await phone.getByPlaceholder('成本项目名称').fill('土方')
  // The name field matches this pattern too, since its hint also contains 成. Skipping fields that
  // are already filled keeps 土方 from being overwritten with 300.
  for (const amount of await phone.getByPlaceholder(/成|本（元）/).all()) {
    if ((await amount.inputValue()) === '') await amount.fill('300')
  }
  await choose(phone, '选择开始日期', '选择开始时刻')
  // The delay is asked for as many times as there are taps, so that a second request, if one were
  // sent, would be slowed like the first.
  await servers.disturb({ name: 'addCostTask', fields: { projectno }, delay, times: 10 })
  const openList = await holdUp(phone, '**/cost.html')
  // The place is measured once. Later taps hit the same spot of the screen, whatever lies there by
  // then, as an impatient finger does.
  const { x, y } = (await phone.getByRole('button', { name: '上传成本任务' }).boundingBox()) ?? { x: 0, y: 0 }
  // Some before the answer, and some while the next page is on its way.
  for (let tap = 0; tap < 10; tap++) {
    await phone.touchscreen.tap(x + 20, y + 20)
    // Ten pauses of a fifth of the delay last about twice as long as the answer takes. At 150 ms a
    // pause is 30 ms and the taps spread over at least 270 ms; at 1000 ms it is 200 ms and they
    // spread over at least 1800 ms.
    await sleep(delay / 5)
  }
  openList()
  await phone.getByRole('link', { name: '土方' }).first().waitFor()
  expect(await titlesOf('getCostListByProjectNo', { projectno })).toEqual(['土方'])
})

test('a form outlives the back key, a picker, an upload, a lost network and a refusal', async () => {
  const { phone, projectno } = await phoneOfMember()
  await phone.goto('/view/cyPage.html?type=%E8%BF%9B%E5%BA%A6')
  const send = phone.getByRole('button', { name: '进度任务上传' })
  await send.tap()
  await phone.getByPlaceholder('进度名称').fill('六层柱')
  // Inserted text goes to whatever has the focus, so the field has to be tapped first.
  await phone.getByPlaceholder('进度内容').tap()
  for (let line = 0; line < 30; line++) await phone.keyboard.insertText('浇筑完成\n')
  const day = phone.getByRole('button', { name: '选择开始日期' })
  await day.tap()
  await phone.locator('.van-picker').waitFor()
  // The back key has to close the picker alone. The form stays open beneath it, and the steps
  // below go on filling it in.
  await pressBack(phone)
  await phone.locator('.van-picker').waitFor({ state: 'detached' })

  // The upload is held before the photo is picked, so that it is surely still under way during the
  // three presses of the back key. None of them may leave the page or hide the upload.
  const goOn = await holdUp(phone, '**/uploadFile')
  await pickPhotos(phone, phone.getByRole('button', { name: '选择图片' }), '从手机相册选择', ['www/icon.png'])
  const upload = phone.getByRole('status', { name: '正在上传' })
  await upload.waitFor()
  for (let press = 0; press < 3; press++) await pressBack(phone)
  expect(await upload.isVisible()).toBe(true)
  goOn()
  await upload.waitFor({ state: 'detached' })
  await choose(phone, '选择开始日期', '选择开始时刻', '选择结束日期', '选择结束时刻')

  // Three attempts follow with the same form: one without a network, one that the server refuses
  // and one that succeeds. Nothing is typed again in between, so each failure must leave the
  // contents and the button usable.
  await phone.context().setOffline(true)
  await send.tap()
  await phone.getByText('网络连接失败').waitFor()
  await phone.context().setOffline(false)
  await servers.disturb({ name: 'addTask', fields: { projectno }, reply: { success: false } })
  await send.tap()
  await answer(phone, '操作失败')
  await send.tap()
  await answer(phone, '成功')

  await phone.getByRole('link', { name: '六层柱' }).waitFor()
  expect(await titlesOf('getTaskList', { projectno, type: '进度' })).toEqual(['六层柱'])
  // The attempt without a network never reached the server. The refused request is therefore the
  // first one heard, and the stored one is the second.
  const [, { fields }] = await servers.heard('addTask', { projectno })
  expect(fields).toMatchObject({ content: '浇筑完成\n'.repeat(30), images: expect.stringMatching(/\.jpg$/) })
})

test('a second tap does not reach what the first one has put under the finger', async () => {
  // No other walk changes a task of this name.
  const title = '双击复测'
  const { phone } = await phoneOfMember({ tasks: [{ title }] })
  await phone.goto(TASK)
  await tapTwice(phone, phone.getByRole('button', { name: '编辑' }))
  await phone.getByLabel('进度名称').fill('放线')
  await tapTwice(phone, phone.getByLabel('开始时间'))
  await phone.locator('.van-picker__confirm').tap()
  // Had the second tap on the edit button or on the time saved the record, an editTask would show
  // up here.
  expect(await servers.heard('editTask', { title })).toEqual([])

  await phone.goto('/view/supplier.html')
  await tapTwice(phone, phone.getByRole('button', { name: '添加供应商' }))
  await phone.getByPlaceholder('填写供应商名称').fill('江北')

  await phone.goto('/slip.html?x=4')
  await tapTwice(phone, phone.getByRole('button', { name: '切换项目' }))
  // The question must still be open at this point. A second tap that reached one of its buttons
  // would have answered it already.
  await answer(phone, '确认退出项目？', '取消')
  await openTab(phone, '首页')
  const task = phone.getByRole('link', { name: title })
  const tile = phone.getByRole('button', { name: '进度' })
  await tapTwice(phone, tile, task)
  // This works only while the list is still shown. If the second tap had gone through to the link,
  // the record would be open by now.
  await task.tap()
  // The page before comes back as it was left.
  const back = phone.getByLabel('返回')
  await phone.getByRole('button', { name: '编辑' }).waitFor()
  await tapTwice(phone, back, task)
  // One step back leads from the record to the list, and this one from the list to the tile. Had
  // the second tap opened the record again, this step would end at the list, and the wait for the
  // tile would fail.
  await back.tap()
  await tile.waitFor()
})

test('what was typed is there again after the back key, and when the phone has thrown the page away', async () => {
  const { phone, projectno } = await phoneOfMember()
  await phone.goto('/view/addCapital.html')
  await phone.getByPlaceholder('资金任务名称').fill('脚手架')
  await phone.getByPlaceholder('资金往来公司名称').fill('安固')
  await phone.getByText('支出').tap()
  await phone.getByPlaceholder('金额').fill('120')
  await pressBack(phone)
  await phone.goto('/view/addCapital.html')
  // The day is chosen before the reload and the time after it, so the form can be sent only if the
  // day was kept.
  await choose(phone, '选择日期')
  await phone.reload()
  await choose(phone, '选择时刻')
  // Both tabs now hold the same unsent form. Once one of them has sent it, the other must say so,
  // or the entry could be stored twice.
  const other = await phone.context().newPage()
  await other.goto('/view/addCapital.html')
  const send = phone.getByRole('button', { name: '上传资金任务' })
  await send.tap()
  await answer(phone, '修改成功')
  await other.getByText('这份内容已在其他窗口提交').waitFor()
  const [{ fields }] = await servers.heard('addCapitalTask', { projectno })
  // The amount was typed as 120, and choosing 支出 turns it into -120. The choice was made before
  // the back key, so this also proves that it was kept along with the text.
  expect(fields).toMatchObject({ title: '脚手架', content: '安固', money: '-120' })
})

test('a half-filled form with its photo outlives the browser, for its own user and a day', async () => {
  const { phone, members } = await phoneOfMember({ members: [{ name: '孙丽' }, { name: '李雷' }] })
  const title = (page: Page) => page.getByPlaceholder('进度名称')
  await phone.goto(TASK_FORM)
  // Every upload of this tab fails, which leaves the photo on the phone with a button to try
  // again. That unsent photo is what has to outlive the page.
  await phone.route('**/uploadFile', (route) => route.abort())
  await pickPhotos(phone, phone.getByRole('button', { name: '选择图片' }), '拍照', ['www/icon.png'])
  await answer(phone, '图片上传失败')
  const again = (page: Page) => page.getByRole('button', { name: '重试' })
  await phone.goto('/slip.html')
  await phone.goto(TASK_FORM)
  await again(phone).waitFor()
  // Another tab knows no more than a browser that was opened anew.
  const open = async (milliseconds = 0) => {
    const page = await phone.context().newPage()
    // The clock is set before the page is opened, so its code sees the shifted time from the very
    // start.
    await page.clock.setFixedTime(Date.now() + milliseconds)
    await page.goto(TASK_FORM)
    await title(page).waitFor()
    return page
  }
  const next = await open()
  await again(next).waitFor()
  await title(next).fill('七层柱')
  await next.goto('/slip.html')
  await next.goto(TASK_FORM)
  expect(await title(next).inputValue()).toBe('七层柱')
  expect(await title(await open()).inputValue()).toBe('七层柱')

  // Counts how often the second tab loads a page from here on. When another user signs in, it has
  // to drop the text by loading once, and must not fall into a loop of reloads.
  let loads = 0
  next.on('request', (request) => {
    if (request.isNavigationRequest()) loads++
  })
  await enterProject(phone, members[1])
  await expect.poll(() => title(next).inputValue()).toBe('')
  expect(loads).toBe(1)
  expect(await title(await open()).inputValue()).toBe('')
  await enterProject(phone, members[0])
  // This tab lives 25 hours ahead, one hour past the day for which the text is kept, so even its
  // own user finds the form empty.
  expect(await title(await open(25 * 60 * 60 * 1000)).inputValue()).toBe('')
})

test('changes to a record that were given up never come back', async () => {
  const { phone } = await phoneOfMember({ tasks: [{ title: '放线', content: '轴线' }] })
  const list = '/view/cyPage.html?type=%E8%BF%9B%E5%BA%A6'
  // The way leads through the list, so the back key has a page to return to when the change is
  // given up.
  const open = async (page: Page) => {
    await page.goto(list)
    await page.getByRole('link', { name: '放线' }).tap()
    await page.getByText('上传人').waitFor()
  }
  const text = (page: Page) => page.getByLabel('进度内容')
  await open(phone)
  await phone.getByRole('button', { name: '编辑' }).tap()
  await text(phone).fill('柱网')
  // Another tab knows no more than a browser that was opened anew.
  const next = await phone.context().newPage()
  await open(next)
  expect(await text(next).inputValue()).toBe('柱网')
  await pressBack(next)
  await open(next)
  await next.getByText('轴线').waitFor()
  // The record must open for reading, with its stored text. A field here would mean that the
  // abandoned change had been taken up again.
  expect(await text(next).count()).toBe(0)
})

test('what was begun for a supplier waits for that one alone, and a change of it that was given up is gone', async () => {
  const { phone, projectno, members } = await phoneOfMember({ suppliers: [{ name: '东源' }] })
  const open = async (supplier: string) => {
    await phone.goto('/view/supplier.html')
    await phone.getByRole('link', { name: supplier }).tap()
  }
  // Opens a form by its button and returns one of its fields. The hint must match exactly, because
  // Playwright otherwise accepts any hint that merely contains the words.
  const field = async (button: string, hint: string) => {
    await phone.getByRole('button', { name: button }).tap()
    return phone.getByPlaceholder(hint, { exact: true })
  }
  const commitment = () => field('添加履约情况', '填写供货名称')
  const change = () => field('修改供应商信息', '联系人')
  await open('东源')
  for (const [form, text] of [
    [commitment, '螺纹钢'],
    [change, '许经理'],
  ] as const) {
    await (await form()).fill(text)
    await pressBack(phone)
    // The next button lies beneath the overlay until that has gone, so the loop waits before it
    // opens the second form.
    await phone.locator('.van-overlay').last().waitFor({ state: 'hidden' })
  }
  // It moves the other one on in the list.
  await ask('addSupplier', { projectno, userid: members[0].id, name: '江北', linkman: '-', mobile: '1' })
  await open('江北')
  // If the text were kept by the place in the list, 江北 would now show 螺纹钢, which was typed for 东源.
  expect(await (await commitment()).inputValue()).toBe('')
  await open('东源')
  expect(await (await change()).inputValue()).toBe('')
  await pressBack(phone)
  expect(await (await commitment()).inputValue()).toBe('螺纹钢')
})

test('changes from two phones to different fields of a record both hold', async () => {
  // No other walk changes a task of this name.
  const title = '两机复测'
  const { phone, members } = await phoneOfMember({ tasks: [{ title, content: '轴线' }] })
  const other = await openPhone()
  await signIn(other, members[0])
  // Both phones begin to edit before either one saves, so each starts from the same old record.
  // Only then can the later save overwrite the earlier one.
  for (const each of [phone, other]) {
    await each.goto(TASK)
    await each.getByRole('button', { name: '编辑' }).tap()
  }
  await phone.getByLabel('进度内容').fill('柱网')
  await other.getByLabel('备注').fill('已复核')
  await other.getByRole('button', { name: '保存' }).tap()
  await answer(other, '修改成功')
  // Somebody comes back from another app.
  await phone.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  // The untouched field takes over the other phone's value, while the one being edited keeps 柱网.
  // Without this step the second save could send the old remark back.
  await expect.poll(() => phone.getByLabel('备注').inputValue()).toBe('已复核')
  await phone.getByRole('button', { name: '保存' }).tap()
  await answer(phone, '修改成功')
  const [, { fields }] = await servers.heard('editTask', { title })
  expect(fields).toMatchObject({ content: '柱网', remark: '已复核' })
})

/**
 * The new tab belongs to the same browser context and shares its storage, so signing out there
 * also ends the session of the page with the form.
 */
async function signOutInAnotherTab(phone: Page): Promise<void> {
  const other = await phone.context().newPage()
  await other.goto('/slip.html?x=4')
  await other.getByRole('button', { name: '切换用户' }).tap()
  await answer(other, '确认要切换用户？')
}

test.each<[what: string, end: (phone: Page) => Promise<unknown>]>([
  ['another tab signs out', signOutInAnotherTab],
  [
    'the browser empties its storage',
    (phone) =>
      phone.evaluate(() => {
        localStorage.clear()
        location.reload()
      }),
  ],
])('when %s, a form leads to the login, and has its text afterwards', async (_, end) => {
  const { phone, members } = await phoneOfMember()
  await phone.goto(TASK_FORM)
  await phone.getByPlaceholder('进度名称').fill('六层柱')
  await end(phone)
  await phone.getByPlaceholder('请输入用户名').fill(members[0].mobile)
  await phone.getByPlaceholder('请输入密码').fill(members[0].password)
  await phone.getByRole('button', { name: '登录' }).tap()
  await phone.getByRole('button', { name: '进入项目' }).tap()
  // The greeting shows that the project has been entered. Opening the form earlier could cut the
  // login short.
  await phone.getByText('您好，').waitFor()
  await phone.goto(TASK_FORM)
  // In the second case localStorage was emptied, so the text must not live there alone.
  await expect.poll(() => phone.getByPlaceholder('进度名称').inputValue()).toBe('六层柱')
})

test("a task's end is looked for from its start on", async () => {
  const { phone } = await phoneOfMember()
  await phone.goto(TASK_FORM)
  await phone.getByRole('button', { name: '选择开始日期' }).tap()
  const nextYear = String(new Date().getFullYear() + 1)
  await phone.getByRole('button', { name: nextYear }).tap()
  await phone.locator('.van-picker__confirm').tap()
  await phone.locator('.van-picker').waitFor({ state: 'detached' })
  await choose(phone, '选择开始时刻', '选择结束日期')
  // If the walk runs in 2025, the start is moved to 2026 by hand and the end is confirmed as
  // offered. Two buttons beginning with 2026- mean that the second picker opened at the start and
  // not at today.
  expect(await phone.getByRole('button', { name: new RegExp(`^${nextYear}-`) }).count()).toBe(2)
})

test('a day brings its time, and the next morning the form asks for another one', async () => {
  const { phone } = await phoneOfMember()
  const title = phone.getByPlaceholder('资金任务名称')
  const day = phone.getByRole('button', { name: '2030-01-02' })
  const fillIn = async () => {
    await phone.clock.setFixedTime('2030-01-02T17:05')
    await phone.goto('/view/addCapital.html')
    await title.fill('脚手架')
    await choose(phone, '选择日期')
    await day.waitFor()
  }
  await fillIn()
  // A button with this name exists only if choosing the day has also filled in the time of the
  // fixed clock. Nobody has picked a time before.
  await choose(phone, '17:05')
  await phone.clock.setFixedTime('2030-01-03T07:00')
  // Somebody comes back from another app.
  await phone.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await day.waitFor({ state: 'detached' })

  // The same night passes once more, now with a reload in place of a return. The outdated day has
  // to go, but the title must stay.
  await fillIn()
  await phone.clock.setFixedTime('2030-01-03T07:00')
  await phone.reload()
  await phone.getByRole('button', { name: '选择日期' }).waitFor()
  expect(await title.inputValue()).toBe('脚手架')
})

test('a picker that a dead line holds back is told, and opens when the line is back', async () => {
  const { phone } = await phoneOfMember()
  const picker = '**/pickMoment-*.js'
  await phone.route(picker, (route) => route.abort())
  await phone.goto('/view/addCapital.html')
  const day = phone.getByRole('button', { name: '选择日期' })
  await day.tap()
  await phone.getByText('网络连接失败').waitFor()
  await phone.unroute(picker)
  // The code of the picker is fetched when it is needed, and the first attempt was cut off. This
  // tap succeeds only if that failure was not remembered.
  await day.tap()
  await phone.locator('.van-picker').waitFor()
})

test('a change that did not reach the server can be saved again', async () => {
  const { phone, projectno } = await phoneOfMember({ tasks: [{ title: '放线', content: '轴线' }] })
  await phone.goto(TASK)
  await phone.getByRole('button', { name: '编辑' }).tap()
  await phone.getByLabel('进度名称').fill('二次放线')
  await phone.context().setOffline(true)
  const save = phone.getByRole('button', { name: '保存' })
  await save.tap()
  await phone.getByText('网络连接失败').waitFor()
  await phone.context().setOffline(false)
  // The title changes again after the failed attempt, so the second save must send what the form
  // holds now, and not repeat the request that was lost.
  await phone.getByLabel('进度名称').fill('三次放线')
  await save.tap()
  await answer(phone, '修改成功')
  expect(await titlesOf('getTaskList', { projectno, type: '进度' })).toEqual(['三次放线'])
})

test('an entry passes a gateway that knows the phone by a cookie, and is stored once', async () => {
  const { phone, projectno } = await phoneOfMember()
  // Requests of the page itself pass, while those of any other frame are sent to the login, as a
  // gateway does that misses its cookie.
  const page = phone.mainFrame()
  // Entries leave from a frame, which has none.
  await phone.route(/action=addSupplier/, (route) =>
    route.request().frame() === page
      ? route.continue()
      : route.fulfill({ status: 302, headers: { location: '/view/login.html' } }),
  )
  await phone.goto('/view/supplier.html')
  await phone.getByRole('button', { name: '添加供应商' }).tap()
  for (const hint of ['供应商名称', '联系人姓名', '联系人电话'])
    await phone.getByPlaceholder(`填写${hint}`).fill('1')
  await phone.getByRole('button', { name: /^提/ }).tap()
  await answer(phone, '添加成功')
  // The redirected attempt is answered inside the browser and never reaches the server. The one
  // request heard here is therefore the one the page sent itself.
  expect(await servers.heard('addSupplier', { projectno })).toHaveLength(1)
})
