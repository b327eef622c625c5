/*
 * Follows a supplier from being added, through a change of its details, to the judging of its
 * deliveries, and checks the way back from a supplier opened in a new tab. Answers are checked on
 * the screen, and the fields that were sent are read back from the server's record of requests.
 * The steps of the first test build on each other, as a form that was refused is filled up and
 * sent again.
 */
import { expect, test } from 'vitest'
import { answer, choose, heard, openPhone, pressBack, servers, signIn } from './phone'

test('a supplier is added and changed, its deliveries are judged', async () => {
  const { projectNo: projectno, members } = await servers.addProject({
    projectName: '供应商测试',
    members: [{ name: '高峰' }],
    suppliers: [{ name: '东源公司', commitments: Array.from({ length: 11 }, () => ({ title: '砂石' })) }],
  })
  const phone = await openPhone()
  await signIn(phone, members[0])
  await phone.goto('/view/supplier.html?type=%E4%BE%9B%E5%BA%94%E5%95%86')
  // White space stands between the two signs of the label. The filter for visible ones leaves out
  // the buttons of forms that are closed.
  const submit = phone.getByRole('button', { name: /^提\s+交$/ }).locator('visible=true')
  /** Closes the form; what was typed stays. */
  const tapBeside = async () => {
    const around = phone.locator('.van-overlay').locator('visible=true').first()
    // A point close to the upper edge, which hits the overlay and not the form that lies on it.
    await around.tap({ position: { x: 180, y: 20 } })
    await submit.waitFor({ state: 'hidden' })
  }

  await phone.getByRole('button', { name: '添加供应商' }).tap()
  await phone.getByPlaceholder('填写供应商名称').fill('江北钢铁')
  await submit.tap()
  await answer(phone, '不能为空')
  await tapBeside()
  // The name is not typed again below. That the form is accepted with only the contact added shows
  // that closing it kept the name.
  await phone.getByRole('button', { name: '添加供应商' }).tap()
  await phone.getByPlaceholder('填写联系人姓名').fill('许经理')
  await phone.getByPlaceholder('填写联系人电话').fill('138-0000 0000')
  await submit.tap()
  await answer(phone, '添加成功')
  await expect.poll(() => phone.locator('a.card .strong').allInnerTexts()).toEqual(['江北钢铁', '东源公司'])
  // One entry only, so the refused attempt never reached the server. The number was typed with a
  // hyphen and a space, and is sent as bare digits.
  expect((await servers.heard('addSupplier', { projectno })).map(({ fields }) => fields.mobile)).toEqual([
    '13800000000',
  ])

  await phone.getByRole('link', { name: '东源公司' }).tap()
  await phone.getByRole('button', { name: '修改供应商信息' }).tap()
  await phone.getByPlaceholder('供应商名称', { exact: true }).fill('东源集团')
  await submit.tap()
  await answer(phone, '请填写数据')
  await phone.getByPlaceholder('联系人', { exact: true }).fill('沈调度')
  await phone.getByPlaceholder('联系电话').fill('021-5550')
  await submit.tap()
  await answer(phone, '修改成功')
  await submit.waitFor({ state: 'hidden' })
  // Unlike in the form for a new supplier, the hyphen of the number is sent as typed.
  expect((await heard('modifySupplier', { projectno })).fields).toMatchObject({
    name: '东源集团',
    linkman: '沈调度',
    mobile: '021-5550',
  })

  await phone.getByRole('button', { name: '添加履约情况' }).tap()
  await phone.getByPlaceholder('填写供货名称').fill('水泥')
  await phone.getByPlaceholder('填写进货评价').fill('准时')
  await choose(phone, '选择开始日期', '选择开始时刻')
  await submit.tap()
  await answer(phone, '添加成功')
  // Eleven from the start and the one just added.
  await expect.poll(() => phone.locator('a.card').count()).toBe(12)

  // The oldest of twelve.
  await phone.locator('a.card').last().tap()
  await phone.getByRole('button', { name: '编辑' }).tap()
  await phone.getByLabel('供货评价').fill('晚到一天')
  await phone.getByRole('button', { name: '保存' }).tap()
  await answer(phone, '修改成功')
  // The title tells that the old delivery was changed, and not the cement added above.
  expect((await heard('editPromise', { content: '晚到一天' })).fields.title).toBe('砂石')
  await phone.getByLabel('返回').tap()
  await phone.locator('a.card').last().tap()
  await phone.getByText('晚到一天').waitFor()
  await phone.getByRole('button', { name: '拨打电话' }).tap()
  // Declined, so no call is begun. The number in the question is that of the signed-in member.
  await answer(phone, `是否拨打${members[0].mobile}?`, '取消')
})

test('the arrow of a supplier in a tab of its own leads to the start page, also after a look at a delivery', async () => {
  const { members } = await servers.addProject({
    projectName: '新标签页',
    members: [{ name: '高峰' }],
    suppliers: [{ name: '东源公司', commitments: [{ title: '砂石' }] }],
  })
  const phone = await openPhone()
  await signIn(phone, members[0])
  await phone.goto('/view/supplier.html?type=%E4%BE%9B%E5%BA%94%E5%95%86')
  const supplier = phone.getByRole('link', { name: '东源公司' })
  // The link is altered in the page, so a plain tap opens a tab whose history begins with the
  // supplier.
  await supplier.evaluate((link: HTMLAnchorElement) => {
    link.target = '_blank'
  })
  // The wait for the new tab starts before the tap; a tab that opened sooner would be missed.
  const [tab] = await Promise.all([phone.context().waitForEvent('page'), supplier.tap()])
  await tab.getByRole('link', { name: '砂石' }).tap()
  await tab.waitForURL('**/supplierDets.html*')
  await pressBack(tab)
  await tab.getByRole('link', { name: '砂石' }).waitFor()
  // Nothing lies before the supplier in this tab, though there is now a page ahead of it. The
  // arrow must not be misled by that.
  await tab.getByRole('button', { name: '返回' }).tap()
  await tab.waitForURL('**/slip.html?x=1')
})
