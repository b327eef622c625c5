/*
 * Checks what users are told when the server has done its work but the reply is lost. `loseReply`
 * is laid right before the tap and swallows one reply; the next try then meets a server that has
 * already changed. A profile can simply be sent again, while a used code and a registered number
 * are refused, so the messages differ.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { answer, enterProject, openPhone, servers } from './phone'

/**
 * The clock's last eight digits follow the prefix: 1700000012345 gives 16500012345.
 */
const freshNumber = () => `165${String(Date.now()).slice(-8)}`

/** The server carries the next such request out, and its reply doesn't arrive. */
const loseReply = (phone: Page, to: RegExp) =>
  phone.route(
    to,
    async (route) => {
      // The order matters: `fetch` lets the server act, and only then does `abort` show the page a
      // broken connection.
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )

test('whoever changes their number and gets no reply hears what to do', async () => {
  const { members } = await servers.addProject({ projectName: '断线测试', members: [{ name: '孙丽' }] })
  const phone = await openPhone()
  await enterProject(phone, members[0])
  await phone.goto('/view/personal.html')
  await phone.getByRole('button', { name: '编辑信息' }).tap()
  const mobile = freshNumber()
  await phone.getByLabel('手机号码：').fill(mobile)
  await phone.getByLabel('昵称：').fill('小孙')
  await loseReply(phone, /action=setting&/)
  const send = phone.getByRole('button', { name: '提交' })
  await send.tap()
  await answer(phone, '请重新提交')
  await send.tap()
  await answer(phone, '修改成功')
  // The phone's own copy must have the new number too, although the first reply never came.
  const stored = await phone.evaluate(() => JSON.parse(localStorage.getItem('myData') ?? '').user.mobile)
  expect(stored).toBe(mobile)
})

test('whoever signs up and gets no reply hears what to do', async () => {
  const phone = await openPhone()
  const mobile = freshNumber()
  await phone.goto('/view/register.html')
  await phone.getByPlaceholder('姓名--必填').fill('韩梅梅')
  await phone.getByPlaceholder('密码--必填', { exact: true }).fill('secret_1')
  await phone.getByPlaceholder('再次输入密码--必填').fill('secret_1')
  await phone.getByPlaceholder('手机号--必填*电话号码为登录账号').fill(mobile)
  const send = phone.getByRole('button', { name: '注册', exact: true })
  const sendWithNewCode = async () => {
    // Asks the service directly, so no countdown on the page's button stands in the way of a
    // second code.
    await phone.request.get(`/sms/requestSmsCode?mobilePhoneNumber=${mobile}`)
    await phone.getByPlaceholder('验证码--必填').fill((await servers.smsCode(mobile)) ?? '')
    await send.tap()
  }
  await loseReply(phone, /verifySmsCode/)
  // Listened for before the tap, or the failure could pass unnoticed.
  const lost = phone.waitForEvent('requestfailed')
  await sendWithNewCode()
  await lost
  await expect.poll(() => send.isEnabled()).toBe(true)
  // Sends the same code again, which the lost check has already used up.
  await send.tap()
  await answer(phone, '验证码有误，或在上次验证时已失效')

  await loseReply(phone, /action=register/)
  await sendWithNewCode()
  await answer(phone, '如果提示号码已注册，请直接登录')
  await send.tap()
  await answer(phone, '该手机号码已注册')
})
