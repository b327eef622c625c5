/*
 * Enters and edits amounts of money in the app's forms and compares them with what the server was
 * sent. phoneWith makes a project with the records a test needs and signs in its member; the tests
 * then fill forms, wait for the message with answer, and look up the requests with servers.heard
 * or heard. Amounts are compared as text, so a sign, a trailing zero or an odd old value shows up
 * exactly as it was sent.
 */
import { expect, test } from 'vitest'
import { answer, ask, choose, heard, holdUp, openPhone, servers, signIn, tapTwice } from './phone'

async function phoneWith(records: object) {
  const { projectNo, members } = await servers.addProject({
    projectName: '资金测试',
    members: [{ name: '高峰' }],
    ...records,
  })
  const phone = await openPhone()
  await signIn(phone, members[0])
  return { phone, projectno: projectNo, mobile: members[0].mobile }
}

test('income and spending add up', async () => {
  const { phone, projectno } = await phoneWith({})
  // Does not wait for the outcome, because the second use is meant to be refused. The kind that is
  // tapped gives the amount its sign.
  const add = async (title: string, kind: string, amount: string) => {
    await phone.goto('/view/capital.html')
    await phone.getByRole('button', { name: '上传资金事项' }).tap()
    await phone.getByPlaceholder('资金任务名称').fill(title)
    await phone.getByPlaceholder('资金往来公司名称').fill('东源公司')
    await phone.getByText(kind, { exact: true }).tap()
    await phone.getByPlaceholder('金额').fill(amount)
    await choose(phone, '选择日期', '选择时刻')
    await phone.getByRole('button', { name: '上传资金任务' }).tap()
  }
  await add('一期款', '收入', '1,500')
  await answer(phone, '修改成功')
  await phone.getByRole('link', { name: '一期款' }).waitFor()
  await add('水泥', '支出', '')
  await answer(phone, '金额格式有误')
  // The refused form is still filled in, so only the amount is missing.
  await phone.getByPlaceholder('金额').fill('500')
  await phone.getByRole('button', { name: '上传资金任务' }).tap()
  await answer(phone, '修改成功')
  // Two entries, not three: the empty amount never reached the server.
  expect((await servers.heard('addCapitalTask', { projectno })).map(({ fields }) => fields.money)).toEqual([
    '+1500',
    '-500',
  ])

  await phone.getByRole('link', { name: '水泥' }).waitFor()
  await phone.getByRole('button', { name: '显示资金统计表' }).tap()
  await phone.getByText('1,000.00').waitFor()
  // The later entry comes first.
  expect(await phone.locator('td.money').allTextContents()).toEqual(['-500', '+1,500'])
})

test('the table of amounts goes on where the line broke, and shows what a colleague has added since it was open', async () => {
  const capital = Array.from({ length: 250 }, (_, index) => ({ title: `第${index + 1}笔`, money: '1' }))
  const { phone, projectno, mobile } = await phoneWith({ capital })
  await phone.goto('/view/capital.html')
  const asked: (string | null)[] = []
  // Only the table's requests match, by their page size of 100; 250 records make pages of 100, 100
  // and 50.
  await phone.route(/pagesize=100&/, (route) => {
    const page = new URL(route.request().url()).searchParams.get('pageindex')
    asked.push(page)
    // Breaks the line once: page 2 fails as the second request and goes through when asked for
    // again as the third.
    return page === '2' && asked.length === 2 ? route.abort() : route.continue()
  })
  const open = () => phone.getByRole('button', { name: '显示资金统计表' }).tap()
  const rows = phone.locator('td.money')
  await open()
  await phone.getByText('加载失败').waitFor()
  expect(await rows.count()).toBe(100)
  // Acts as the browser does when it is back online. The table must then go on from page 2 and
  // keep its first 100 rows.
  await phone.evaluate(() => dispatchEvent(new Event('online')))
  await expect.poll(() => rows.count()).toBe(250)
  expect(asked.slice(0, 4)).toEqual(['1', '2', '2', '3'])

  await phone.locator('.van-overlay').tap({ position: { x: 180, y: 20 } })
  // Until the old rows are gone, they could be taken for those of the table opened next.
  await rows.first().waitFor({ state: 'detached' })
  const added = { title: '新的', content: '东源公司', money: '+750', time: '', remark: '' }
  // Sent past the open page, as from another phone. The 250 ones and these 750 make 1,000.00.
  await ask('addCapitalTask', { projectno, mobile, ...added })
  await open()
  await phone.getByText('1,000.00').waitFor()
  await expect.poll(() => rows.count()).toBe(251)
})

test('an amount is stored as it was written', async () => {
  const { phone, projectno } = await phoneWith({ costs: [{ title: '土方' }] })
  await phone.goto('/view/addCapital.html')
  await phone.getByPlaceholder('资金任务名称').fill('水泥')
  await phone.getByPlaceholder('资金往来公司名称').fill('东源公司')
  const amount = phone.getByPlaceholder('金额')
  const send = phone.getByRole('button', { name: '上传资金任务' })
  // Typed key by key, so that whatever the field does on input happens as with a person. A comma
  // before the last two digits is refused, while -28,500.50 below loses its comma and keeps its
  // final zero.
  await amount.pressSequentially('28500,50')
  // The text that appears moves them.
  await choose(phone, '选择日期', '选择时刻')
  await phone.getByText('请输入金额，如').waitFor()
  await send.tap()
  await answer(phone, '金额格式有误')
  await amount.fill('')
  await amount.pressSequentially('-28,500.50')
  // On some phones a tap on a button leaves the focus where it is.
  await send.dispatchEvent('click')
  await answer(phone, '修改成功')
  expect((await servers.heard('addCapitalTask', { projectno })).map(({ fields }) => fields.money)).toEqual([
    '-28500.50',
  ])
  // The app leaves the form by itself; going on before that could cross with its own navigation.
  await phone.getByText('您好，').waitFor()

  await phone.goto('/view/capitalDet.html?pageindex=1&id=0')
  await phone.getByRole('button', { name: '编辑' }).tap()
  await phone.getByLabel('收入／支出').fill('')
  await phone.getByLabel('收入／支出').pressSequentially('-3万5')
  const save = phone.getByRole('button', { name: '保存' })
  await save.tap()
  await answer(phone, '金额格式有误')
  // Takes the 5 away, which leaves -3万: three times ten thousand, sent as -30000.
  await phone.getByLabel('收入／支出').press('End')
  await phone.getByLabel('收入／支出').press('Backspace')
  await save.dispatchEvent('click')
  await answer(phone, '修改成功')
  expect((await heard('editCapital', { content: '东源公司' })).fields.money).toBe('-30000')
  // Only a sign makes an income of a spending.
  for (const [typed, money] of [
    ['900', '-900'],
    ['+900', '+900'],
  ]) {
    await phone.getByRole('button', { name: '编辑' }).tap()
    await phone.getByLabel('收入／支出').fill(typed)
    await save.tap()
    await answer(phone, '修改成功')
    // All of these edits have the same content, so the last one is the one just sent.
    expect((await servers.heard('editCapital', { content: '东源公司' })).at(-1)?.fields.money).toBe(money)
  }

  // A cost has no sign.
  await phone.goto('/view/costDet.html?pageindex=1&id=0')
  await phone.getByRole('button', { name: '编辑' }).tap()
  await phone.getByLabel('已发生成本').fill('-500')
  await phone.getByRole('button', { name: '保存' }).tap()
  await answer(phone, '金额格式有误')
})

test('a changed amount must be one, an old one may stay as it is', async () => {
  const { phone, projectno } = await phoneWith({
    capital: [{ title: '旧账', content: '东源公司', money: '约500' }],
  })
  await phone.goto('/view/capital.html')
  await phone.getByRole('link', { name: '旧账' }).tap()
  await phone.getByRole('button', { name: '编辑' }).tap()
  await phone.getByLabel('资金来源公司名称').fill('西源公司')
  await phone.getByRole('button', { name: '保存' }).tap()
  // The server is stricter than the app.
  await answer(phone, '金额格式有误')
  // The unreadable old amount is sent as it was, since only the company was changed.
  expect((await heard('editCapital', { content: '西源公司' })).fields).toMatchObject({
    money: '约500',
    images: '',
    updatetime: expect.stringMatching(/^\d{4}-\d\d-\d\d \d+:\d+:\d+$/),
  })
  await phone.getByRole('button', { name: '编辑' }).tap()
  await phone.getByLabel('收入／支出').fill('五百')
  await phone.getByRole('button', { name: '保存' }).tap()
  await answer(phone, '金额格式有误')
  await phone.getByLabel('收入／支出').fill('-500.5')
  await phone.getByRole('button', { name: '保存' }).tap()
  await answer(phone, '修改成功')
  // The first and the last: 五百 was stopped by the app.
  expect(await servers.heard('editCapital', { content: '西源公司' })).toHaveLength(2)
  const reply = await heard('getCapitalListByProjectNo', { projectno, id: '0' })
  expect(reply.fields).toMatchObject({ pageindex: '1', pagesize: '5' })
})

test('a refused cost entry stays in its form, and is sent once a tap', async () => {
  const { phone, projectno } = await phoneWith({})
  await phone.goto('/view/addCost.html')
  await phone.getByPlaceholder('成本项目名称').fill('土方')
  await phone.getByPlaceholder('已完成合同金额（元）').fill('300')
  // A full-width digit and a Chinese full stop, which have to arrive as 200.5.
  await phone.getByPlaceholder('已完成成本（元）').fill('２00。5')
  await phone.getByPlaceholder('未完成成本（元）').fill('0')
  await choose(phone, '选择开始日期', '选择开始时刻')
  const send = phone.getByRole('button', { name: '上传成本任务' })
  await servers.disturb({ name: 'addCostTask', fields: { projectno }, reply: { success: false } })
  // Keeps the first request waiting, so that the second tap falls while it is under way.
  const letGo = await holdUp(phone, '**/*action=addCostTask*')
  await tapTwice(phone, send)
  letGo()
  await answer(phone, '添加失败')
  expect(await servers.heard('addCostTask', { projectno })).toHaveLength(1)
  // Servers needn't say that it went well, and only tasks are closed once somebody has read them.
  await phone.route(/action=(add|get)Cost/, async (route) => {
    // The server does get the request; only its reply is changed. Each replace touches the first
    // match alone.
    const response = await route.fetch()
    const reply = (await response.text())
      .replace('"success":true,', '')
      .replace('"title"', '"isRead":1,"title"')
    await route.fulfill({ response, body: reply })
  })
  await send.tap()
  await phone.waitForURL('**/view/cost.html')
  await phone.getByRole('link', { name: '土方' }).tap()

  await phone.getByRole('button', { name: '编辑' }).tap()
  await phone.getByLabel('计划利润').fill('100')
  await phone.getByRole('button', { name: '保存' }).tap()
  await answer(phone, '修改成功')
  expect((await heard('editCost', { title: '土方' })).fields).toMatchObject({
    completedmoney: '300',
    happenedmoney: '200.5',
    nothappenedmoney: '0',
    planedoney: '100',
  })
})
