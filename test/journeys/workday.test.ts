/*
 * Follows members of a building site through a day of forms, lists, photos and lost replies. Each
 * test makes a project of its own and signs in on a new phone, so none depends on the records of
 * another. What the page shows is checked on the phone, and in places what reached the server
 * through `heard`. Trouble comes from two sides: routes on the phone lose or delay requests, and
 * `servers.disturb` has the server refuse them.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { answer, choose, heard, openPhone, openTab, pressBack, servers, signIn } from './phone'

async function phoneOfMember(records: object = {}) {
  // `records` is spread last, so a test can add tasks or suppliers and could replace the default
  // members, too. The first member is the one who signs in.
  const { projectNo, members } = await servers.addProject({
    projectName: '工地一天',
    members: [{ name: '孙丽' }],
    ...records,
  })
  const phone = await openPhone()
  await signIn(phone, members[0])
  return { phone, projectno: projectNo, mobile: members[0].mobile }
}

async function fillCost(phone: Page): Promise<void> {
  await phone.getByPlaceholder('成本项目名称').fill('土方')
  for (const hint of ['已完成合同金额（元）', '已完成成本（元）', '未完成成本（元）']) {
    await phone.getByPlaceholder(hint).fill('300')
  }
  await choose(phone, '选择开始日期', '选择开始时刻')
}

test('no way back leads to a form that was sent', async () => {
  const { phone } = await phoneOfMember()
  await phone.goto('/slip.html?x=1')
  await phone.getByRole('button', { name: '成本' }).tap()
  await phone.getByRole('button', { name: '添加成本项目' }).tap()
  await fillCost(phone)
  await phone.getByRole('button', { name: '上传成本任务' }).tap()
  await phone.getByRole('link', { name: '土方' }).waitFor()
  await pressBack(phone)
  // A page that the browser brings back from its memory may fire no load event, so the change of
  // address is enough.
  await phone.waitForURL('**/slip.html?x=1', { waitUntil: 'commit' })

  await openTab(phone, '我')
  await phone.getByRole('button', { name: '意见反馈' }).tap()
  await phone.getByPlaceholder('请输入遇到的问题或建议...').fill('很好')
  await phone.getByRole('button', { name: '提交' }).tap()
  await answer(phone, '提交成功')
  await phone.getByText('您好，').waitFor()
  // Going forward may fail when there is nothing ahead, and that is fine. The poll below waits for
  // the field, so the form must be on the screen and empty.
  await phone.goForward({ waitUntil: 'commit' }).catch(() => {})
  const text = phone.getByPlaceholder('请输入遇到的问题或建议...')
  await expect.poll(() => text.inputValue()).toBe('')
})

/** A photo as phones take them: 12 megapixels, and no two of its parts are alike. */
async function largePhoto(phone: Page): Promise<Buffer> {
  const address = await phone.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 4000, height: 3000 })
    const context = canvas.getContext('2d') as CanvasRenderingContext2D
    // The factors scatter the rectangles without chance, so the photo is the same in each run.
    // Number 1 has the hue 137 and lies at (3919, 2729), number 2 the hue 274 at (3838, 2458). So
    // much detail keeps the JPEG from shrinking to a small file.
    for (let i = 0; i < 20_000; i++) {
      context.fillStyle = `hsl(${(i * 137) % 360} 60% 50%)`
      context.fillRect((i * 7919) % 4000, (i * 104_729) % 3000, 60, 40)
    }
    return canvas.toDataURL('image/jpeg', 0.95)
  })
  // The page can hand over text but no Buffer, so the picture comes as a data URL, and what
  // follows the comma is its base64.
  return Buffer.from(address.slice(address.indexOf(',') + 1), 'base64')
}

test('a large photo goes through a slow line, and outlives the page', async () => {
  const { phone, projectno } = await phoneOfMember()
  const buffer = await largePhoto(phone)
  await phone.goto('/view/addMatter.html?type=%E8%BF%9B%E5%BA%A6')
  const line = await phone.context().newCDPSession(phone)
  // The throughput is in bytes per second, and -1 lifts the limit. At 100,000, a photo of 1 MB
  // would take ten seconds. The latency of 100 ms stays in either case.
  const speed = (uploadThroughput: number) =>
    line.send('Network.emulateNetworkConditions', {
      offline: false,
      latency: 100,
      downloadThroughput: -1,
      uploadThroughput,
    })
  await speed(100_000)
  await phone.getByPlaceholder('进度名称').fill('六层柱')
  await phone.getByPlaceholder('进度内容').fill('浇筑完成')
  await phone.getByRole('button', { name: '选择图片' }).tap()
  // Waited for before the tap that opens it, or the event could pass unheard.
  const chooser = phone.waitForEvent('filechooser')
  await phone.getByRole('button', { name: '从手机相册选择' }).tap()
  await (await chooser).setFiles([{ name: 'site.jpg', mimeType: 'image/jpeg', buffer }])
  const upload = phone.getByRole('status', { name: '正在上传' })
  // Fits 1% to 99%, but neither 0% nor 100%: the progress must be seen on its way.
  await upload.getByText(/^[1-9]\d?%$/).waitFor()
  // The reload below would break off an upload that still runs.
  await upload.waitFor({ state: 'detached' })
  await speed(-1)

  await phone.reload()
  await expect.poll(() => phone.locator('.imgBox img').count()).toBe(1)
  await choose(phone, '选择开始日期', '选择开始时刻', '选择结束日期', '选择结束时刻')
  await phone.getByRole('button', { name: '进度任务上传' }).tap()
  await answer(phone, '成功')
  // Title and content were typed before the reload and not again, so they must have been kept
  // along with the photo.
  expect((await heard('addTask', { projectno })).fields).toMatchObject({
    title: '六层柱',
    content: '浇筑完成',
    images: expect.stringMatching(/\.jpg$/),
  })
})

test('a change that was begun is there again when the phone has thrown the page away', async () => {
  const { phone } = await phoneOfMember({ tasks: [{ title: '放线', content: '轴线' }] })
  await phone.goto('/view/cyPageDet.html?type=%E8%BF%9B%E5%BA%A6&pageindex=1&id=0')
  await phone.getByRole('button', { name: '编辑' }).tap()
  await phone.getByLabel('进度内容').fill('二次放线')
  // Comes right after the typing, without leaving the field or waiting, so the text must be kept
  // by then.
  await phone.reload()
  expect(await phone.getByLabel('进度内容').inputValue()).toBe('二次放线')
  await phone.getByRole('button', { name: '保存' }).tap()
  await answer(phone, '修改成功')

  await phone.goto('/view/feedback.html')
  await phone.getByPlaceholder('请输入遇到的问题或建议...').fill('很好')
  await phone.reload()
  expect(await phone.getByPlaceholder('请输入遇到的问题或建议...').inputValue()).toBe('很好')
})

test('nothing of a user shows after they have signed out, however slow the line', async () => {
  const { phone } = await phoneOfMember({ capital: [{ title: '工程款', content: '东源', money: '+500' }] })
  await phone.goto('/view/capital.html')
  await phone.getByRole('link', { name: '工程款' }).waitFor()
  await phone.goto('/slip.html?x=4')
  await phone.getByRole('button', { name: '切换用户' }).tap()
  await answer(phone, '确认要切换用户？')
  await phone.getByPlaceholder('请输入用户名').waitFor()
  // Every page that would have to be loaded anew takes its time.
  await phone.route('**/*.html*', async (route) => {
    // Longer than the second of looking that follows a press, so the next press can meet a page
    // that is still on its way. `continue` fails when the page has given up the request meanwhile.
    await new Promise((resolve) => setTimeout(resolve, 1500))
    await route.continue().catch(() => {})
  })
  // What a user could read: a document with opacity 0 shows nothing. While one page gives way to
  // the next, `evaluate` may fail, which counts as nothing seen.
  const seen = () =>
    phone
      .evaluate(() =>
        getComputedStyle(document.documentElement).opacity === '0' ? '' : document.body.textContent,
      )
      .catch(() => '')
  for (let press = 0; press < 3; press++) {
    // Not awaited, for the looking has to start at once, and the call may fail as its page goes
    // away.
    phone.evaluate(() => history.back()).catch(() => {})
    for (let look = 0; look < 10; look++) {
      expect(await seen()).not.toMatch(/工程款|孙丽/)
      await phone.waitForTimeout(100)
    }
  }
})

test('a refusal without a reason is told', async () => {
  const { phone, projectno } = await phoneOfMember({ suppliers: [{ name: '东源' }] })
  // Tied to this project, and called just before the tap whose request it should meet. The empty
  // message leaves the page to find words of its own.
  const refuse = (name: string) =>
    servers.disturb({ name, fields: { projectno }, reply: { success: false, message: '' } })
  await phone.goto('/view/addCapital.html')
  await phone.getByPlaceholder('资金任务名称').fill('脚手架')
  await phone.getByPlaceholder('资金往来公司名称').fill('安固')
  await phone.getByPlaceholder('金额').fill('120')
  await choose(phone, '选择日期', '选择时刻')
  await refuse('addCapitalTask')
  await phone.getByRole('button', { name: '上传资金任务' }).tap()
  await answer(phone, '操作失败')

  await phone.goto('/view/supplierDet.html?pageindex=1&id=0')
  await phone.getByRole('button', { name: '修改供应商信息' }).tap()
  for (const hint of ['供应商名称', '联系人', '联系电话']) {
    // Placeholders are matched by a part of their text unless `exact` is set.
    await phone.getByPlaceholder(hint, { exact: true }).fill('1')
  }
  await refuse('modifySupplier')
  await phone.getByRole('button', { name: /^提\s+交$/ }).tap()
  await answer(phone, '操作失败')
})

test('an entry whose reply is lost is not sent again in good faith', async () => {
  const { phone } = await phoneOfMember()
  await phone.goto('/view/supplier.html')
  await phone.getByRole('button', { name: '添加供应商' }).tap()
  await phone.getByPlaceholder('填写供应商名称').fill('江北钢铁')
  await phone.getByPlaceholder('填写联系人姓名').fill('许经理')
  await phone.getByPlaceholder('填写联系人电话').fill('138 0000 0000')
  await phone.route(/action=addSupplier/, async (route) => {
    // The server gets the request and stores the entry, but the page sees it fail. The success
    // told below can't come from the reply, so the page must find out otherwise. A second entry of
    // this name in the list would make `waitFor` fail, as it takes a single match.
    await route.fetch()
    await route.abort()
  })
  await phone.getByRole('button', { name: /^提\s+交$/ }).tap()
  await answer(phone, '添加成功')
  await phone.getByRole('link', { name: '江北钢铁' }).waitFor()
})

test('a report that got no answer is still in its form after a look at the list', async () => {
  const { phone, projectno } = await phoneOfMember()
  await phone.goto('/view/cyPage.html?type=%E8%BF%9B%E5%BA%A6')
  // A locator is looked up anew at each use. On the list this button opens the form, and in the
  // form the button of the same name sends it.
  const add = phone.getByRole('button', { name: '进度任务上传' })
  await add.tap()
  await phone.getByPlaceholder('进度名称').fill('六层柱')
  // Longer than a line, and without a blank.
  const content = `https://${'site'.repeat(30)}.example`
  const field = phone.getByPlaceholder('进度内容')
  await field.fill(content)
  // A field that isn't shown has no box, and the undefined width fails, too.
  expect((await field.boundingBox())?.width).toBeLessThan(375)
  await choose(phone, '选择开始日期', '选择开始时刻', '选择结束日期', '选择结束时刻')
  // Unlike a lost reply, this request doesn't reach the server. Just the first is dropped, so
  // sending again works.
  await phone.route(/action=addTask/, (route) => route.abort(), { times: 1 })
  await add.tap()
  await phone.getByText('正在确认是否已提交').waitFor()
  await phone.getByLabel('返回').tap()
  await phone.getByText('暂无记录').waitFor()

  await add.tap()
  await field.waitFor()
  // The form looks for it, too.
  await answer(phone, '没有查到“六层柱”，请重新提交')
  expect(await field.inputValue()).toBe(content)
  await add.tap()
  await answer(phone, '成功')
  expect((await heard('addTask', { projectno })).fields).toMatchObject({ title: '六层柱', content })
  await phone.getByRole('link', { name: '六层柱' }).waitFor()
  await add.tap()
  // Once the report is confirmed, its draft must be gone, or the next one would start with the old
  // text.
  await expect.poll(() => field.inputValue()).toBe('')
})
