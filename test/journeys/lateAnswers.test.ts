/*
 * Holds back one server answer while the user changes something, then lets it through and checks
 * that the change still shows. Each case names a page, the action whose answer is delayed, a way
 * to make the change and a way to see it. The shared test body loads the page undisturbed,
 * provokes the request again, and makes the change after the server has replied but before the
 * page gets that reply. The check runs before and after the delivery, so an outdated answer that
 * overwrites the change fails the second one.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { answer, openPhone, servers, signIn } from './phone'

interface Case {
  page: string
  /** The question whose answer comes late. */
  asks: string
  /**
   * `arrive` delivers the held answer and resolves when its request has finished. A case calls it
   * only if the answer must land in the middle of the change; the test body calls it afterwards
   * anyway, and a second call does nothing more.
   */
  change(phone: Page, arrive: () => Promise<void>): Promise<void>
  /** What shows the change. */
  holds(phone: Page): Promise<unknown>
}

const save = async (phone: Page) => {
  await phone.getByRole('button', { name: '编辑' }).tap()
  await phone.getByLabel('进度内容').fill('二次放线')
  await phone.getByRole('button', { name: '保存' }).tap()
}
const RECORD = 'view/cyPageDet.html?type=%E8%BF%9B%E5%BA%A6&pageindex=1&id=0'

test.each<[what: string, Case]>([
  [
    'a record that was saved',
    {
      page: RECORD,
      asks: 'getTaskList',
      change: async (phone) => {
        await save(phone)
        await answer(phone, '修改成功')
      },
      holds: (phone) => phone.getByText('二次放线').count(),
    },
  ],
  [
    'a text whose saving failed',
    {
      page: RECORD,
      asks: 'getTaskList',
      change: async (phone, arrive) => {
        // The late answer lands while the save is still under way, and only then does the save
        // fail. The typed text has to survive both.
        await phone.route(/action=editTask/, async (route) => {
          await arrive()
          await route.abort()
        })
        await save(phone)
        await phone.getByText('网络连接失败').waitFor()
      },
      holds: async (phone) => (await phone.getByLabel('进度内容').inputValue()) === '二次放线',
    },
  ],
  [
    'a text that the server refused',
    {
      page: RECORD,
      asks: 'getTaskList',
      change: async (phone) => {
        const refusal = { success: false, message: '内容有误' }
        await phone.route(/action=editTask/, (route) => route.fulfill({ json: refusal }))
        await save(phone)
        await answer(phone, '内容有误')
      },
      holds: (phone) => phone.getByText('二次放线').count(),
    },
  ],
  [
    'a member who was removed',
    {
      page: 'view/role.html',
      asks: 'getRoleListByProjectNo',
      change: async (phone) => {
        await phone.getByRole('row', { name: '孙丽' }).getByRole('button', { name: '删除' }).tap()
        await answer(phone, '确认要把')
        await answer(phone, '删除成功')
      },
      // The count is compared with 0 because the bare count would be falsy just when the member is
      // gone.
      holds: async (phone) => (await phone.getByRole('row', { name: '孙丽' }).count()) === 0,
    },
  ],
  [
    'a new supplier',
    {
      page: 'view/supplier.html',
      asks: 'getSupplierListByProjectNo',
      change: async (phone) => {
        await phone.getByRole('button', { name: '添加供应商' }).tap()
        await phone.getByPlaceholder('填写供应商名称').fill('江北钢铁')
        await phone.getByPlaceholder('填写联系人姓名').fill('许经理')
        await phone.getByPlaceholder('填写联系人电话').fill('13800000000')
        await phone.getByRole('button', { name: /^提\s+交$/ }).tap()
        await answer(phone, '添加成功')
        await phone.getByRole('link', { name: '江北钢铁' }).waitFor()
      },
      holds: (phone) => phone.getByRole('link', { name: '江北钢铁' }).count(),
    },
  ],
])('%s stays when an answer comes late', async (_, { page, asks, change, holds }) => {
  const { members } = await servers.addProject({
    projectName: '慢线',
    members: [{ name: '高峰' }, { name: '孙丽' }],
    tasks: [{ title: '放线', content: '旧内容' }],
    suppliers: [{ name: '东源' }],
  })
  const phone = await openPhone()
  await signIn(phone, members[0])
  await phone.goto(`/${page}`)
  await phone
    .getByText(/放线|孙丽|东源/)
    .first()
    .waitFor()

  // Somebody comes back from another app. The server answers at once, and the line takes its time.
  let release = () => {}
  const released = new Promise<void>((resolve) => {
    release = resolve
  })
  // Set up before the request goes out, since the wait sees only events that come after it.
  const late = phone.waitForEvent('requestfinished', (request) => request.url().includes(`=${asks}&`))
  // Resolves once the server has replied. `times: 1` holds back the first matching request only,
  // so a later one of the same action passes freely.
  const asked = new Promise<void>((resolve) =>
    phone.route(
      new RegExp(`action=${asks}&`),
      async (route) => {
        // Fetched before the change, so this response carries the old state; only its delivery
        // waits.
        const response = await route.fetch()
        resolve()
        await released
        await route.fulfill({ response })
      },
      { times: 1 },
    ),
  )
  const arrive = async () => {
    release()
    await late
  }
  await phone.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  // Without this wait the change could reach the server first, and the held answer would already
  // contain it.
  await asked
  await change(phone, arrive)
  expect(await holds(phone)).toBeTruthy()
  await arrive()
  await phone.waitForLoadState('networkidle')
  expect(await holds(phone)).toBeTruthy()
})
