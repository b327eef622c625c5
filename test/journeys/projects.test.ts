/*
 * Follows projects and their members from creation to removal, with the owner and a guest on
 * separate phones where one has to notice what the other did. Within a test the steps build on one
 * another, so their order matters. The first two tests go through the login page; the later ones
 * store its results with signIn and begin at the page in question. Lost and late replies are made
 * by intercepting requests, and what the server holds then decides what the page should show.
 */
import { expect, test } from 'vitest'
import { answer, ask, enterProject, heard, holdUp, logIn, openPhone, openTab, servers, signIn } from './phone'

test('a project is created, renamed and left again', async () => {
  const { members } = await servers.addProject({ projectName: '旧项目', members: [{ name: '周敏' }] })
  const phone = await openPhone()
  await logIn(phone, members[0])
  await phone.getByRole('button', { name: '新建项目' }).tap()
  const name = phone.getByRole('dialog').getByRole('textbox')
  await expect.poll(() => name.evaluate((field) => field === document.activeElement)).toBe(true)
  // The ampersand and the spaces would cut or change the name if it went into an address
  // unescaped.
  await name.fill('新 & 大楼')
  await phone.getByRole('button', { name: '确定' }).tap()
  await answer(phone, '创建成功')
  // The newest project stands first. The taps below rely on it: `first()` enters the new project
  // and `nth(1)` the old one.
  await expect.poll(() => phone.locator('article .name').allInnerTexts()).toEqual(['新 & 大楼', '旧项目'])

  await phone.getByRole('button', { name: '进入项目' }).first().tap()
  await phone.getByRole('button', { name: '修改项目名称' }).tap()
  await phone.getByPlaceholder('新 & 大楼').fill('更新的名字')
  await phone.getByRole('button', { name: '确定' }).tap()
  await answer(phone, '修改成功')
  await expect.poll(() => phone.evaluate(() => localStorage.getItem('projectName'))).toBe('更新的名字')

  await phone.goto('/slip.html?x=4')
  await phone.getByRole('button', { name: '切换项目' }).tap()
  await answer(phone, '确认退出项目？')
  await phone.getByRole('button', { name: '进入项目' }).nth(1).tap()
  await phone.getByText('您好，周敏').waitFor()
  // The name stored by the renaming belongs to the project just left, and must not follow the user
  // into this one.
  expect(await phone.evaluate(() => localStorage.getItem('projectName'))).toBeNull()
})

test('a user asks to join, is let in with a role, gets another one and is removed', async () => {
  const project = await servers.addProject({ projectName: '滨河大厦', members: [{ name: '吴总' }] })
  // The guest has a project from the start. It is the one that remains in the list after the
  // removal at the end.
  const { members: guests } = await servers.addProject({ projectName: '别处', members: [{ name: '郑新' }] })
  const { projectNo, members } = project

  const guest = await openPhone()
  await logIn(guest, guests[0])
  // The full number is enough to bring up the question, without a button to search.
  await guest.getByPlaceholder('输入项目编号').fill(projectNo)
  await answer(guest, `项目编号：${projectNo}项目名称：滨河大厦`)
  await answer(guest, '申请已提交')

  const phone = await openPhone()
  await enterProject(phone, members[0])
  await phone.getByRole('button', { name: '申请消息' }).tap()
  const agree = phone.getByRole('row', { name: '郑新' }).getByRole('button', { name: '同意' })
  // By mistake, on a phone without a back key.
  await agree.tap()
  const roles = phone.getByRole('dialog', { name: '分配职位' })
  await roles.waitFor()
  // The point is near the top edge of the overlay, outside the dialog, so the tap closes the
  // dialog without assigning a role. The request must then still be there to agree to.
  await phone.locator('.van-overlay').tap({ position: { x: 180, y: 20 } })
  await roles.waitFor({ state: 'hidden' })
  await agree.tap()
  await phone.getByLabel('分配职位：').selectOption('预算员')
  await phone.getByRole('button', { name: '确认分配' }).tap()
  await phone.waitForURL('**/view/role.html')
  // A locator searches anew at each use, so this one still fits after the role changes below, and
  // counts 0 once the member is gone.
  const row = phone.getByRole('row', { name: '郑新' })
  await row.getByText('预算员').waitFor()

  const tile = (name: string) => guest.getByRole('button', { name, exact: true }).tap()
  // Whoever asks again is told, and finds the project.
  await guest.getByPlaceholder('输入项目编号').fill('')
  await guest.getByPlaceholder('输入项目编号').fill(projectNo)
  await answer(guest, `项目编号：${projectNo}项目名称：滨河大厦`)
  await answer(guest, '您已是该项目的成员')
  await guest.locator('article', { hasText: '滨河大厦' }).getByRole('button', { name: '进入项目' }).tap()
  await openTab(guest, '首页')
  // A 预算员 may not see this. The refusal stays unanswered while the owner changes the role, and
  // answering it further down brings the new role to the guest.
  await tile('资金')

  await row.getByRole('button', { name: '修改' }).tap()
  await phone.getByLabel('分配职位：').selectOption('管理员/办公室主任')
  await phone.getByRole('button', { name: '确认分配' }).tap()
  await answer(phone, '修改成')
  // The same role has three spellings here: a plain slash in the choice, a wide one in the list,
  // and just the part behind it in the guest's greeting.
  await row.getByText('管理员／办公室主任').waitFor()
  expect((await heard('modifyRoleName', { projectno: projectNo })).fields.roleid).toBe('13')
  // The guest still has the refusal on the screen.
  await answer(guest, '您没有权限访问此内容')
  // The guest is on the tab 首页, while the greeting belongs to another one, so it has to be in the
  // page but need not be visible.
  await guest.getByText('您好，郑新  办公室主任').waitFor({ state: 'attached' })
  await tile('资金')
  await guest.waitForURL('**/view/capital.html')
  await row.getByRole('button', { name: '修改' }).tap()
  await phone.getByLabel('分配职位：').selectOption('资料员')
  await phone.getByRole('button', { name: '确认分配' }).tap()
  await answer(phone, '修改成')
  // The guest has left the project open.
  await guest.goto('/slip.html?x=4')
  await guest.getByText('您好，郑新  资料员').waitFor()
  await openTab(guest, '首页')
  await tile('供应商')
  await answer(guest, '您没有权限访问此内容')

  // The launch page still asks what has changed, and would open itself anew.
  await guest.goto('/icon.png')
  // The renaming goes straight to the server in the owner's name, so the guest's phone can learn
  // of it only by asking.
  await ask('modifyTaskName', { projectno: projectNo, userid: members[0].id, projectname: '滨河广场' })
  await guest.goto('/slip.html')
  await expect.poll(() => guest.evaluate(() => localStorage.getItem('item'))).toContain('滨河广场')

  await row.getByRole('button', { name: '删除' }).tap()
  await answer(phone, '确认要把“郑新”从项目中删除？')
  await answer(phone, '删除成功')
  expect(await row.count()).toBe(0)
  // Somebody comes back from another app.
  await guest.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await guest.waitForURL('**/view/item.html')
  await expect.poll(() => guest.locator('article .name').allInnerTexts()).toEqual(['别处'])
})

test('when the reply to a change is lost, the page shows what holds', async () => {
  const { projectNo, members } = await servers.addProject({
    projectName: '断线大厦',
    members: [{ name: '吴总' }, { name: '郑新', roleName: '施工员' }, { name: '林涛' }],
  })
  const phone = await openPhone()
  await signIn(phone, members[0])
  // The request is passed on first and its reply thrown away after that: the server has made the
  // change, but the phone sees a broken connection. With the abort alone nothing would have
  // changed on the server.
  await phone.route(/action=(modify|delete|addProject)/, async (route) => {
    await route.fetch()
    await route.abort()
  })
  await phone.goto('/view/role.html')
  const row = phone.getByRole('row', { name: '郑新' })
  const change = async (role: string) => {
    await row.getByRole('button', { name: '修改' }).tap()
    await phone.getByLabel('分配职位：').selectOption(role)
    await phone.getByRole('button', { name: '确认分配' }).tap()
  }
  await change('预算员')
  // No reply has told the page about the new role, so it must have asked for the list again.
  await row.getByText('预算员').waitFor()
  await phone.getByRole('row', { name: '林涛' }).getByRole('button', { name: '删除' }).tap()
  await answer(phone, '确认要把“林涛”从项目中删除？')
  await expect.poll(() => phone.getByRole('row', { name: '林涛' }).count()).toBe(0)

  await phone.goto('/view/item.html')
  await phone.getByRole('button', { name: '进入项目' }).waitFor()
  await phone.getByRole('button', { name: '新建项目' }).tap()
  await phone.getByRole('dialog').getByRole('textbox').fill('又一栋')
  await phone.getByRole('button', { name: '确定' }).tap()
  // The app can't know whether the project exists and sends the user to the list, where it does
  // appear, since the server had created it.
  await answer(phone, '请先查看项目列表')
  await phone.getByText('又一栋').waitFor()

  // Two changes, of which the second one begins before the first one's reply.
  await phone.unroute(/action=(modify|delete|addProject)/)
  await phone.goto('/view/role.html')
  // Both changes wait on their way to the server until letGo is called, so the second is chosen
  // while the first is still open.
  const letGo = await holdUp(phone, '**/*action=modifyRoleName*')
  await change('安全员')
  await change('总工程师')
  letGo()
  await answer(phone, '修改成')
  await answer(phone, '修改成')
  // Once let go, either request may reach the server first, so the test can't name the role that
  // wins. It asks the server for the second entry, which is 郑新, and expects the page to show the
  // same.
  const [, { roleName }] = (
    await ask<{ listRole: { roleName: string }[] }>('getRoleListByProjectNo', {
      projectno: projectNo,
      userid: members[0].id,
    })
  ).listRole
  await row.getByText(roleName).waitFor()
})

test('a request to join is refused', async () => {
  const { members } = await servers.addProject({
    projectName: '拒绝',
    members: [{ name: '吴总' }],
    waiting: [{ name: '陌生人' }],
  })
  const phone = await openPhone()
  await signIn(phone, members[0])
  await phone.goto('/view/apply.html')
  await phone.getByRole('button', { name: '拒绝' }).tap()
  await answer(phone, '该用户已被拒绝加入此项目')
  await expect.poll(() => phone.getByText('陌生人').count()).toBe(0)
})

// Both start from a phone of 360 by 640 CSS pixels: turned it has 640 by 360, and at twice the
// size half of each, 180 by 320.
test.each([
  ['turned', 640, 360],
  ['magnified to twice its size', 180, 320],
])('a page that is %s has its buttons on the screen', async (_, width, height) => {
  const { members } = await servers.addProject({
    projectName: '滨河大厦',
    members: [{ name: '吴总' }],
    waiting: [{ name: '郑新' }],
  })
  const phone = await openPhone()
  await signIn(phone, members[0])
  await phone.setViewportSize({ width, height })
  for (const [page, name] of [
    ['role', '删除'],
    ['apply', '拒绝'],
  ]) {
    await phone.goto(`/view/${page}.html`)
    const button = phone.getByRole('button', { name })
    await button.waitFor()
    const { x, width: across } = (await button.boundingBox()) ?? { x: 0, width: 0 }
    const main = (await phone.locator('main').boundingBox()) ?? { x: 0, width: 0 }
    // The right edge of the button has to lie within that of the page's main part. On the narrow
    // screen a wide table could push it out.
    expect(x + across, page).toBeLessThan(main.x + main.width)
  }
})
