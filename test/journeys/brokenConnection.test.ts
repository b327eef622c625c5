import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { layBreakingLine } from './breakingLine'
import { answer, ask, enterProject, openPhone, servers } from './phone'

const freshNumber = () => `165${String(Date.now()).slice(-8)}`
const storedNumber = (phone: Page) =>
  phone.evaluate(() => JSON.parse(localStorage.getItem('myData') ?? '').user.mobile)

test('a connection that breaks with the reply makes one change of one', async () => {
  const { projectNo: projectno, members } = await servers.addProject({
    projectName: '断线测试',
    members: [{ name: '吴总' }],
  })
  const { members: guests } = await servers.addProject({ projectName: '别处', members: [{ name: '郑新' }] })
  await ask('joinProject', { projectno, userid: guests[0].id })
  const line = await layBreakingLine()
  const phone = await openPhone(line.address)
  await enterProject(phone, members[0])

  await phone.goto('/view/apply.html')
  await phone.getByRole('button', { name: '同意' }).tap()
  await phone.getByLabel('分配职位：').selectOption('预算员')
  line.breakAt('addRoleName')
  await phone.getByRole('button', { name: '确认分配' }).tap()
  await phone.waitForURL('**/view/role.html')

  const guest = phone.getByRole('row', { name: '郑新' })
  await guest.getByRole('button', { name: '删除' }).tap()
  line.breakAt('deleteRoleName')
  await answer(phone, '确认要把“郑新”从项目中删除？')
  await answer(phone, '删除成功')
  await guest.waitFor({ state: 'detached' })
  for (const action of ['addRoleName', 'deleteRoleName']) {
    expect(await servers.heard(action, { projectno }), action).toHaveLength(1)
  }
})

test('whoever leaves the profile before the reply comes goes on with the number that holds', async () => {
  const { members } = await servers.addProject({ projectName: '断线测试', members: [{ name: '孙丽' }] })
  const phone = await openPhone()
  await enterProject(phone, members[0])
  await phone.goto('/view/personal.html')
  await phone.getByRole('button', { name: '编辑信息' }).tap()
  const mobile = freshNumber()
  await phone.getByLabel('手机号码：').fill(mobile)
  await phone.getByLabel('昵称：').fill('小孙')
  let isSilent = false
  await phone.route(/action=/, async (route) => {
    if (route.request().url().includes('action=setting&')) {
      isSilent = true
      await route.fetch()
    }
    return isSilent ? route.abort() : route.continue()
  })
  await phone.getByRole('button', { name: '提交' }).tap()
  await phone.getByText('正在确认是否已提交').waitFor()
  await phone.goto('/slip.html')
  expect(await storedNumber(phone)).toBe(members[0].mobile)
  isSilent = false
  await Promise.all([phone.waitForEvent('load'), answer(phone, '修改成功')])
  expect(await storedNumber(phone)).toBe(mobile)
})

test('a new account whose replies are lost is there, and nobody is told that it failed', async () => {
  const phone = await openPhone()
  const mobile = freshNumber()
  await phone.goto('/view/register.html')
  await phone.getByPlaceholder('姓名--必填').fill('韩梅梅')
  await phone.getByPlaceholder('密码--必填', { exact: true }).fill('secret_1')
  await phone.getByPlaceholder('再次输入密码--必填').fill('secret_1')
  await phone.getByPlaceholder('手机号--必填*电话号码为登录账号').fill(mobile)
  const send = phone.getByRole('button', { name: '注册', exact: true })
  const sendWithNewCode = async () => {
    await phone.request.get(`/sms/requestSmsCode?mobilePhoneNumber=${mobile}`)
    await phone.getByPlaceholder('验证码--必填').fill((await servers.smsCode(mobile)) ?? '')
    await send.tap()
  }
  const loseReply = (to: RegExp) =>
    phone.route(
      to,
      async (route) => {
        await route.fetch()
        await route.abort()
      },
      { times: 1 },
    )
  await loseReply(/verifySmsCode/)
  const lost = phone.waitForEvent('requestfailed')
  await sendWithNewCode()
  await lost
  await expect.poll(() => send.isEnabled()).toBe(true)
  await send.tap()
  await answer(phone, '验证码有误，或在上次验证时已失效')

  await loseReply(/action=register/)
  await sendWithNewCode()
  await answer(phone, '注册成功')
})
