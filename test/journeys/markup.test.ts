/*
 * Fills a project with texts that look like markup, or are very long, and visits the pages that
 * show them. The first test counts the texts on each page and checks that none of them ran as
 * code, also in a detail view, the contacts and a refused login. The second compares the height of
 * long names in lists with that on a page of their own. Both rely on a fresh project whose first
 * member signs in.
 */
import { expect, test } from 'vitest'
import { answer, logIn, openPhone, openTab, servers, signIn } from './phone'

/** Runs when a page takes it for markup. */
const TEXT = '<img src=x onerror="window.ran=1">'

/** Would lie over the whole page. */
const COVER = '<i style="position:fixed;inset:0;z-index:9999"></i>'

const PROGRESS = encodeURIComponent('进度')

/** Pages with how many texts of the server each shows at least. */
const PAGES: [page: string, texts: number][] = [
  ['slip.html?x=4', 1],
  ['view/item.html', 1],
  ['view/role.html', 1],
  ['view/apply.html', 1],
  ['view/personal.html', 0],
  ['view/aboutUs.html', 0],
  ['view/feedback.html', 0],
  [`view/cyPage.html?type=${PROGRESS}`, 3],
  [`view/cyPageDet.html?type=${PROGRESS}&pageindex=1&id=0`, 6],
  ['view/capital.html', 3],
  ['view/capitalDet.html?pageindex=1&id=0', 7],
  ['view/cost.html', 3],
  ['view/costDet.html?pageindex=1&id=0', 8],
  ['view/supplier.html', 2],
  ['view/supplierDet.html?pageindex=1&id=0', 6],
  ['view/contract.html', 2],
  ['view/blueprint.html', 2],
  ['view/tab-webview-subpage-modellist.html', 3],
]

test('texts from the server show as texts, whatever they hold', async () => {
  const record = { title: TEXT, content: TEXT, remark: TEXT }
  const amounts = { planedMoney: TEXT, completedMoney: TEXT, happenedMoney: TEXT, notHappenedMoney: TEXT }
  const { members } = await servers.addProject({
    projectName: TEXT,
    members: [{ name: TEXT, nickname: TEXT, email: TEXT, roleName: TEXT }],
    waiting: [{ name: TEXT }],
    tasks: [{ ...record, startTime: TEXT, endTime: TEXT, images: TEXT }],
    capital: [{ ...record, time: TEXT, money: TEXT }],
    costs: [{ ...record, ...amounts, time: TEXT }],
    suppliers: [{ name: TEXT, linkMan: TEXT, mobile: TEXT, commitments: [{ title: TEXT, startTime: TEXT }] }],
    contracts: [{ file: TEXT }],
    drawings: [{ file: TEXT }],
    models: [{ modelname: TEXT, createtime: TEXT }],
  })
  // This reply is meant to be shown as markup, so it brings what must be tamed: a script in an
  // attribute, a form, a table wider than the phone and a cover.
  const reply = { aboutus: `<p>关于</p>${TEXT}<form><input></form><table width=900><td>宽</table>${COVER}` }
  await servers.disturb({ name: 'getAboutUs', reply })
  const phone = await openPhone()
  await signIn(phone, members[0])
  for (const [page, texts] of PAGES) {
    // Waits until the network is quiet, so that late texts are on the page before anything is
    // concluded from their absence.
    await phone.goto(`/${page}`, { waitUntil: 'networkidle' })
    await expect
      .poll(async () => (await phone.locator('body').innerText()).split(TEXT).length - 1, {
        message: page,
      })
      .toBeGreaterThanOrEqual(texts)
    expect(await phone.evaluate(() => 'ran' in window), page).toBe(false)
    // The value of an input is not part of the page's text, which is why the list expects 0 here.
    if (page.includes('personal')) expect(await phone.getByLabel('昵称：').inputValue()).toBe(TEXT)
    if (page.includes('aboutUs')) {
      expect(await phone.locator('form').count()).toBe(0)
      // No difference means that nothing sticks out sideways, although the table asks for 900
      // pixels.
      expect(await phone.locator('.about').evaluate((box) => box.scrollWidth - box.clientWidth)).toBe(0)
      // A trial tap checks that the button can be hit without tapping it. It would fail if the
      // cover lay on top.
      await phone.getByRole('button', { name: '查看注册协议' }).tap({ trial: true })
    }
  }

  await phone.goto('/view/supplierDet.html?pageindex=1&id=0')
  await phone.getByRole('link', { name: TEXT }).tap()
  await phone.getByText('履约情况详情').waitFor()
  await phone.locator('main').getByText(TEXT).first().waitFor()
  expect(await phone.evaluate(() => 'ran' in window)).toBe(false)

  await phone.goto('/slip.html')
  await openTab(phone, '通讯录')
  await phone.getByRole('button', { name: TEXT }).waitFor()

  const [{ mobile, password }] = members
  // The message of a refusal is text from the server too. Only the login with this number gets the
  // reply.
  await servers.disturb({ name: 'login', fields: { mobile }, reply: { success: false, message: TEXT } })
  await logIn(phone, { mobile, password })
  await answer(phone, TEXT)
  expect(await phone.evaluate(() => 'ran' in window)).toBe(false)
})

test('a name of hundreds of letters takes a few lines of each list, and shows whole on its own page', async () => {
  // Five letters a hundred times make 500.
  const long = '很长的名称'.repeat(100)
  const { members } = await servers.addProject({
    projectName: long,
    members: [{ name: long }],
    costs: [{ title: long }],
    suppliers: [{ name: long }],
    contracts: [{ file: `${long}.pdf` }],
    models: [{ modelname: long }],
  })
  const phone = await openPhone()
  await signIn(phone, members[0])
  // The filter reads the text of an element, not what is visible of it, so a shortened row still
  // matches.
  const rows = phone.locator('li, tr, article').filter({ hasText: long })
  for (const page of ['item', 'role', 'cost', 'supplier', 'contract', 'tab-webview-subpage-modellist']) {
    await phone.goto(`/view/${page}.html`)
    await rows.first().waitFor()
    expect((await rows.first().boundingBox())?.height, page).toBeLessThan(250)
  }
  await phone.goto('/view/supplierDet.html?pageindex=1&id=0')
  const name = phone.locator('main h2')
  await name.waitFor()
  // The opposite bound to the lists: here the name must take its full height, and a cut one would
  // stay below 500 pixels.
  expect((await name.boundingBox())?.height).toBeGreaterThan(500)
})
