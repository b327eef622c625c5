/*
 * Goes through the start page as a member of a fresh project: its menu, contacts, role gates,
 * swipes, user switch, update check and layout on small screens. The helpers add a project whose
 * first member has the wanted role, and bring a new phone into it. Role 8 stands for a member with
 * limits, role 14 for the administrator. Where a test must know what was sent, it asks the test
 * servers which requests they heard.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { answer, enterProject, heard, openPhone, openTab, servers, swipe, walkIntoProject } from './phone'

async function phoneOf(roleId: number): Promise<Page> {
  const phone = await openPhone()
  await enterProject(phone, await addMember(roleId))
  return phone
}

/**
 * Only the first member is returned; the second is there to be found in the contacts. His number
 * is 139 plus the last eight digits of the clock, so 1700000012345 gives 13900012345.
 */
async function addMember(roleId: number) {
  const { members } = await servers.addProject({
    projectName: '首页测试',
    members: [
      { name: '王芳', roleId },
      { name: '刘洋', mobile: `139${String(Date.now()).slice(-8)}` },
    ],
  })
  return members[0]
}

const rows = (phone: Page) => phone.locator('[data-pane=user] li').allInnerTexts()

test('the Me menu has three rows more for the administrator', async () => {
  expect(await rows(await phoneOf(8))).toEqual([
    '切换项目',
    '切换用户',
    '个人信息',
    '关于我们',
    '分享软件',
    '检查更新',
    '意见反馈',
    '退出',
  ])
  const phone = await phoneOf(14)
  const all = await rows(phone)
  // The eight rows of the other role plus three. The next check looks for the three by name,
  // wherever they stand in the menu.
  expect(all).toHaveLength(11)
  expect(all).toEqual(expect.arrayContaining(['修改项目名称', '角色分配', '申请消息']))
  // What moves out of sight would keep the phone busy.
  await expect.poll(() => phone.evaluate(() => document.getAnimations().length)).toBe(0)
})

test('contacts are asked for once, and a tap offers to call', async () => {
  const phone = await phoneOf(14)
  const tab = (name: string) => openTab(phone, name)
  // The project number is known only to the page here, and the count of requests at the end needs
  // it to leave out other projects.
  const { projectNo } = await phone.evaluate(() => JSON.parse(localStorage.getItem('item') ?? ''))
  await tab('通讯录')
  // Leaving the contacts and coming back is what could cause a second request. The wait makes sure
  // that the other tab has really shown its content in between.
  await tab('建材市场')
  await phone.getByText('扁钢作为成材').waitFor()
  await tab('通讯录')
  await phone.getByRole('button', { name: '刘洋' }).tap()
  await answer(phone, '是否拨打139', '取消')
  expect(await phone.locator('header, .van-nav-bar').first().innerText()).toBe('通讯录')
  expect(await servers.heard('getPhoneListByProjectNo', { projectno: projectNo })).toHaveLength(1)
})

test('a role opens what its gates allow', async () => {
  const phone = await phoneOf(8)
  await phone.goto('/slip.html?x=1')
  await phone.getByRole('button', { name: '资金' }).tap()
  await answer(phone, '您没有权限访问此内容')
  await phone.getByRole('button', { name: '合同' }).tap()
  await phone.waitForURL('**/view/contract.html?type=%E5%90%88%E5%90%8C')
})

test('a swipe turns the panes, and on the banner only the banner', async () => {
  const phone = await phoneOf(14)
  await phone.goto('/slip.html?x=1')
  const title = () => phone.locator('.van-nav-bar__title').innerText()
  const picture = () => phone.locator('.flicking_con .on').getAttribute('aria-label')
  await expect.poll(picture).toBe('第1张')
  // The same movement is made twice, at height 140 on the banner and at 400 below it, so only the
  // starting place decides what turns.
  await swipe(phone, [300, 140], [60, 140])
  await expect.poll(picture).toBe('第2张')
  // The banner moved on, and the pane under it must not have turned along with it.
  expect(await title()).toBe('首页')
  await swipe(phone, [300, 400], [60, 400])
  await expect.poll(title).toBe('通讯录')
})

test('a long swipe to the right leaves the about page', async () => {
  const phone = await phoneOf(14)
  await phone.getByRole('button', { name: '关于我们' }).tap()
  await phone.getByText('版本：1.1.0').waitFor()
  // The first swipe covers 100 pixels, the second 260 with a slight drift downwards.
  await swipe(phone, [40, 300], [140, 300])
  await swipe(phone, [40, 300], [300, 310])
  await phone.getByText('您好，').waitFor()
})

test('switching the user empties the storage, and the phone stays the same device', async () => {
  const phone = await openPhone()
  const user = await addMember(14)
  await walkIntoProject(phone, user)
  // Taken before the switch, because the later login is compared with it field by field.
  const first = await heard('login', { mobile: user.mobile })
  await phone.getByRole('button', { name: '切换用户' }).tap()
  await answer(phone, '确认要切换用户？')
  await phone.waitForURL('**/view/login.html')
  expect(await phone.evaluate(() => localStorage.length)).toBe(0)
  await walkIntoProject(phone, user)
  expect((await heard('login', { mobile: user.mobile })).fields).toEqual(first.fields)
})

test('the update check tells the installed version, or opens the download page', async () => {
  const phone = await phoneOf(14)
  await phone.getByRole('button', { name: '检查更新' }).tap()
  await phone.getByText('当前应用版本：1.0.3是最新版本').waitFor()

  const android = { version: '2.0', descriptions: '<b>新</b>' }
  // The first address is a script, which `new URL` leaves as it is; the second becomes a full
  // address on the phone's own site. The loop needs the button again after the first answer, so
  // the script address must not have led away from the page. The `<b>` in the description has to
  // appear in the dialog as plain letters.
  for (const url of ['javascript:document.title="run"', '/view/login.html']) {
    const reply = { success: true, android: { ...android, url: new URL(url, phone.url()).href } }
    await servers.disturb({ name: 'checkUpdate', reply })
    await phone.getByRole('button', { name: '检查更新' }).tap()
    await answer(phone, '更新版本为:2.0\n更新内容：<b>新</b>\n点击确定转到下载页')
  }
  await phone.waitForURL('**/view/login.html')
})

test.each([
  ['turned', 640, 360],
  ['unfolded', 600, 700],
])('a small phone that is %s shows one tab, and much of it', async (_, width, height) => {
  const phone = await phoneOf(14)
  await phone.setViewportSize({ width, height })
  const widthOf = async (element: string) => (await phone.locator(element).last().boundingBox())?.width
  // A pane as wide as `main` leaves no room for a second one beside it.
  await expect.poll(async () => (await widthOf('.pane')) === (await widthOf('main'))).toBe(true)
  // Without a box `y` is undefined and the comparison fails. At a height of 360 the row has to
  // begin above 260, at 700 above 600.
  const { y } = (await phone.getByText('修改项目名称').boundingBox()) ?? {}
  expect(y).toBeLessThan(height - 100)
})
