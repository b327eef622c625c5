/*
 * Plays the account pages through as a user on a phone: login, a new device, sign-up, a forgotten
 * password and the profile. The tests open a phone of their own, type and tap by visible texts,
 * and wait with `answer` for what the page tells. Then they ask `servers` which requests came in,
 * filtered by number or user id, so that requests of other users don't count. Numbers that a test
 * registers or changes come from the clock, so that they are not taken yet.
 */
import { expect, test } from 'vitest'
import {
  answer,
  enterProject,
  heard,
  holdUp,
  logIn,
  openPhone,
  openTab,
  pressBack,
  servers,
  walkIntoProject,
} from './phone'

/** A project whose first member last used another phone. */
async function addUser(onOtherPhone = false) {
  // A member whose device is `another-phone` is asked for an SMS code at login; the other kind
  // gets straight in. The tests below need both.
  const { members } = await servers.addProject({
    projectName: '账号测试',
    members: [{ name: '李雷', device: onOtherPhone ? 'another-phone' : '' }],
  })
  return members[0]
}

/** Of a range that is younger than most. */
const freshNumber = () => `166${String(Date.now()).slice(-8)}`

test('without a session the app opens the login page; a login lasts', async () => {
  const phone = await openPhone()
  await phone.goto('/slip.html')
  await phone.waitForURL('**/view/login.html')

  const user = await addUser()
  await walkIntoProject(phone, user)
  // A reload throws away what the page holds in memory, so the greeting afterwards shows that the
  // session was stored.
  await phone.reload()
  await phone.getByText('您好，李雷  系统管理员').waitFor()
  // The whole storage becomes one text, so `pwd` is found in keys and values alike, at any depth.
  expect(await phone.evaluate(() => JSON.stringify({ ...localStorage }))).not.toContain('pwd')
  await openTab(phone, '首页')
  await phone.getByRole('button', { name: '进度' }).waitFor()
})

test('empty fields are told, and nothing is sent', async () => {
  const phone = await openPhone()
  await phone.goto('/view/login.html')
  await phone.getByRole('button', { name: '登录' }).tap()
  await answer(phone, '用户名不能为空')
  await answer(phone, '账号密码不能为空')
  // Filtered by the empty number, because that is what a login sent from these empty fields would
  // carry.
  expect(await servers.heard('login', { mobile: '' })).toEqual([])
})

test('on another phone an SMS code must prove the user first, and no other number can slip in', async () => {
  const phone = await openPhone()
  const user = await addUser(true)
  await logIn(phone, user)
  await answer(phone, '您正在新设备上登录')
  // Being asked for the code is not a login yet: nothing may be stored that a later start could
  // take for a session.
  expect(await phone.evaluate(() => localStorage.getItem('myData'))).toBeNull()
  // Number and password stay locked while the code is awaited; otherwise a code for one number
  // could open another account.
  for (const field of ['请输入用户名', '请输入密码']) {
    expect(await phone.getByPlaceholder(field).isEditable()).toBe(false)
  }

  await phone.getByRole('button', { name: '获取验证' }).tap()
  // The button counts down from the fifties once the code is requested, so `smsCode` is not asked
  // too early.
  await phone.getByRole('button', { name: /^5\d$/ }).waitFor()
  const code = await servers.smsCode(user.mobile)
  // The phone throws the page away while the user reads the SMS.
  await phone.reload()
  expect(await phone.getByPlaceholder('请输入用户名').inputValue()).toBe(user.mobile)
  // The countdown goes on after the reload. Some seconds may have passed by then, so 40 to 59 will
  // do.
  await phone.getByRole('button', { name: /^[45]\d$/ }).waitFor()
  // The number comes back after the reload, but the password must not lie in the session storage
  // for that.
  expect(await phone.evaluate(() => JSON.stringify({ ...sessionStorage }))).not.toContain(user.password)
  await phone.getByPlaceholder('请输入验证码').fill('wrong')
  await phone.getByRole('button', { name: '登录' }).tap()
  await answer(phone, '验证码有误')
  await phone.getByPlaceholder('请输入验证码').fill(code ?? '')
  // The code is right, but the server fails once.
  await servers.disturb({ name: 'replaceEquipment', fields: { mobile: user.mobile }, status: 500 })
  await phone.getByRole('button', { name: '登录' }).tap()
  await phone.getByText('服务器错误（500）').waitFor()
  // This time the request succeeds as HTTP and fails in its content, so the page has to show the
  // server's own message instead of a status.
  await servers.disturb({
    name: 'replaceEquipment',
    fields: { mobile: user.mobile },
    reply: { success: false, message: '设备已停用' },
  })
  await phone.getByRole('button', { name: '登录' }).tap()
  await answer(phone, '设备已停用')
  // Both disturbances are used up. The code was not typed again, so the two failures must not have
  // cost the user a new SMS.
  await phone.getByRole('button', { name: '登录' }).tap()
  await phone.getByRole('button', { name: '进入项目' }).waitFor()
  // The phone names itself with 32 lowercase hex digits; a value such as `another-phone` would not
  // match.
  expect((await heard('replaceEquipment', { mobile: user.mobile })).fields.imei).toMatch(/^[0-9a-f]{32}$/)
})

test('whoever signed in with the wrong account can sign in with another one', async () => {
  const phone = await openPhone()
  await logIn(phone, await addUser(true))
  await answer(phone, '您正在新设备上登录')
  await phone.getByPlaceholder('请输入验证码').waitFor()
  // Going back must lead out of the code step and unlock the fields, or the second login could not
  // be typed.
  await pressBack(phone)
  await logIn(phone, await addUser())
  await phone.getByRole('button', { name: '新建项目' }).waitFor()
  await phone.getByLabel('返回').tap()
  await phone.getByPlaceholder('请输入用户名').waitFor()
})

test('a new user signs up and logs in with the number that the code has proven', async () => {
  const phone = await openPhone()
  const mobile = freshNumber()
  await phone.goto('/view/login.html')
  await phone.getByRole('button', { name: '注册账号' }).tap()
  await phone.getByText('欢迎使用栖砚').waitFor()
  await phone.getByRole('button', { name: '同意' }).tap()

  const number = phone.getByPlaceholder('手机号--必填*电话号码为登录账号')
  // The blanks after name and password are meant: the request below must carry both without them,
  // and the repeated password, typed without one, must still count as equal.
  await phone.getByPlaceholder('姓名--必填').fill('韩梅梅 ')
  await phone.getByPlaceholder('密码--必填', { exact: true }).fill('secret_1 ')
  await phone.getByPlaceholder('再次输入密码--必填').fill('secret_1')
  await number.fill(mobile)
  await phone.getByRole('button', { name: '获取验证' }).tap()
  await phone.getByRole('button', { name: /^5\d$/ }).waitFor()
  await phone.getByPlaceholder('验证码--必填').fill((await servers.smsCode(mobile)) ?? '')

  // Another number than the one that got the code: the service refuses, and nobody is registered.
  await number.fill('13900000000')
  await phone.getByRole('button', { name: '注册', exact: true }).tap()
  await answer(phone, '验证码有误')
  // The number is changed while the code is being checked: what was proven is what is registered.
  await number.fill(mobile)
  // Laid before the tap, so that the check of the code hangs until `letGo`. The number is changed
  // in that gap.
  const letGo = await holdUp(phone, '**/verifySmsCode*')
  await phone.getByRole('button', { name: '注册', exact: true }).tap()
  await number.fill('13900000000')
  letGo()
  await answer(phone, '注册成功')
  // This number stood in the field at the refused try and at the end of the second one; neither
  // may have registered it.
  expect(await servers.heard('register', { mobile: '13900000000' })).toEqual([])
  expect((await heard('register', { mobile })).fields).toEqual({
    action: 'register',
    name: '韩梅梅',
    nickname: '韩梅梅',
    mobile,
    email: '',
    password: 'secret_1',
  })

  // The browser shows the login page as it was left.
  await phone.getByPlaceholder('请输入用户名').fill(mobile)
  await phone.getByPlaceholder('请输入密码').fill('secret_1')
  await phone.getByRole('button', { name: '登录' }).tap()
  await phone.getByRole('button', { name: '新建项目' }).waitFor()
})

test('a forgotten password is replaced', async () => {
  const phone = await openPhone()
  const { members } = await servers.addProject({
    projectName: '忘记密码',
    members: [{ name: '林涛', mobile: freshNumber() }],
  })
  const [{ mobile }] = members
  await phone.goto('/view/login.html')
  await phone.getByRole('link', { name: '忘记密码' }).tap()
  await phone.getByPlaceholder('手机号').fill(mobile)
  // Both fields get the same text, so the complaint can only be about the format. It comes without
  // a tap on the submit button.
  await phone.getByPlaceholder('密码', { exact: true }).fill('short')
  await phone.getByPlaceholder('再次输入密码').fill('short')
  await answer(phone, '密码格式有误')
  await phone.getByPlaceholder('密码', { exact: true }).fill('new_secret')
  await phone.getByPlaceholder('再次输入密码').fill('new_secret')
  await phone.getByRole('button', { name: '获取验证' }).tap()
  await phone.getByRole('button', { name: /^5\d$/ }).waitFor()
  await phone.getByPlaceholder('验证码').fill((await servers.smsCode(mobile)) ?? '')
  await phone.getByRole('button', { name: '提交' }).tap()
  await answer(phone, '密码修改成功')
  // With `commit` the wait ends once the new address is reached, without the page's load event.
  await phone.waitForURL('**/view/login.html', { waitUntil: 'commit' })
  await logIn(phone, { mobile, password: 'new_secret' })
  await phone.getByRole('button', { name: '进入项目' }).waitFor()
})

test('the profile changes nickname, number and e-mail, and checks every field', async () => {
  const phone = await openPhone()
  const user = await addUser()
  await enterProject(phone, user)
  await phone.getByRole('button', { name: '个人信息' }).tap()
  const nickname = phone.getByLabel('昵称：')
  expect(await nickname.isEditable()).toBe(false)
  await phone.getByRole('button', { name: '编辑信息' }).tap()
  await nickname.fill('')
  await phone.getByRole('button', { name: '提交' }).tap()
  await answer(phone, '昵称不能为空')
  // Asked by user id, since the number is about to change in this test.
  expect(await servers.heard('setting', { userid: String(user.id) })).toEqual([])

  const mobile = freshNumber()
  await nickname.fill('阿雷')
  await phone.getByLabel('手机号码：').fill(mobile)
  await phone.getByLabel('邮箱：').fill('没有')
  await phone.getByRole('button', { name: '提交' }).tap()
  await answer(phone, '修改成功')
  expect((await heard('setting', { userid: String(user.id) })).fields).toMatchObject({
    nickname: '阿雷',
    mobile,
    email: '没有',
    icon: '',
  })
  // Read again after a reload, so the new nickname must come from what was stored and not from the
  // field as typed.
  await phone.reload()
  expect(await nickname.inputValue()).toBe('阿雷')
})
