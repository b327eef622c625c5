/*
 * Takes task lists and single tasks through their whole use: adding with photos, loading row by
 * row, editing, viewing photos, and the limits on who may edit. `phoneWith` gives each test its
 * own project and a signed-in phone, so counts of tasks and requests are not mixed with those of
 * other tests. What the screen shows is compared with the server's side, through `tasksOf` for
 * stored tasks and `servers.heard` for requests.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { answer, ask, choose, heard, holdUp, openPhone, pickPhotos, servers, signIn, startOf } from './phone'

const PHOTO = 'www/icon.png'
const LIST = '/view/cyPage.html?type=%E8%BF%9B%E5%BA%A6'

interface Task {
  id: number
  title: string
  content: string
  images: string
}

async function tasksOf(projectno: string): Promise<Task[]> {
  // 99 to a page, far more than a test here creates, so the first page holds them all. The newest
  // is first.
  const query = { projectno, type: '进度', pageindex: 1, pagesize: 99 }
  const reply = await ask<{ dataList: { content: Task[] } }>('getTaskList', query)
  return reply.dataList.content
}

/** A project with these tasks, and a phone whose user works in it. */
async function phoneWith(tasks: { title: string; [field: string]: unknown }[] = [], others: string[] = []) {
  // The signed-in user is the first member. Further names are needed only for tasks that somebody
  // else has uploaded.
  const { projectNo, members } = await servers.addProject({
    projectName: '任务测试',
    members: [{ name: '高峰' }, ...others.map((name) => ({ name }))],
    tasks,
  })
  const phone = await openPhone()
  await signIn(phone, members[0])
  return { phone, projectNo, mobile: members[0].mobile }
}

const scrollToEnd = (phone: Page) =>
  phone.locator('main').evaluate((main) => main.scrollTo(0, main.scrollHeight))
const cards = (phone: Page) => phone.locator('a.card')
const numbered = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ title: `第${index + 1}项。` }))

test('a task with three photos is added, shown and changed', async () => {
  const { phone, projectNo, mobile } = await phoneWith([{ title: '旧任务', content: '早已完成' }])
  await phone.goto(LIST)
  await phone.getByRole('button', { name: '进度任务上传' }).tap()
  await phone.getByPlaceholder('进度名称').tap()
  // Moving on from the empty title brings the complaint, before anything has been sent.
  await phone.getByPlaceholder('进度内容').tap()
  await answer(phone, '标题不能为空')
  await phone.getByPlaceholder('进度名称').fill('六层柱 & 梁')
  // The ampersand in the title, the percent sign, the line break and the tags all mean something
  // in a form's encoding or in HTML, and must stay plain text.
  await phone.getByPlaceholder('进度内容').fill('完成 100%\n<b>明日</b>浇筑')
  await pickPhotos(phone, phone.getByRole('button', { name: '选择图片' }), '从手机相册选择', [
    PHOTO,
    PHOTO,
    PHOTO,
  ])
  // The photos are still on their way while this element exists.
  await phone.locator('#Loading_addimg').waitFor({ state: 'detached' })
  await choose(phone, '选择开始日期')
  await phone.getByRole('button', { name: '进度任务上传' }).tap()
  await answer(phone, '请选择日期时间')
  // The end date is missing, so the old task must still be the only one on the server.
  expect(await tasksOf(projectNo)).toHaveLength(1)
  await choose(phone, '选择结束日期')
  await phone.getByRole('button', { name: '进度任务上传' }).tap()
  await answer(phone, '成功')

  await expect.poll(() => cards(phone).locator('.strong').allInnerTexts()).toEqual(['六层柱 & 梁', '旧任务'])
  const sent = await heard('addTask', { mobile })
  expect(sent.fields).toMatchObject({ type: '进度', projectno: projectNo, remark: '' })
  expect(sent.fields.starttime).toMatch(/^\d{4}-\d\d-\d\d \d\d:\d\d$/)

  await cards(phone).first().tap()
  await expect.poll(() => phone.locator('.lbBox img').count()).toBe(3)
  await phone.locator('.lbBox img').first().tap()
  await expect.poll(() => phone.locator('.van-image-preview img').count()).toBe(1)
  // The preview begins at the very top and is 700 pixels high, so no header stays visible above
  // it.
  expect(await phone.locator('.van-image-preview').boundingBox()).toMatchObject({ y: 0, height: 700 })
  await phone.locator('.van-image-preview img').tap()
  await phone.locator('.van-image-preview').waitFor({ state: 'hidden' })

  // `images` holds the addresses in one text, with commas between them. They are noted before the
  // edit to tell later which one was replaced.
  const before = (await tasksOf(projectNo))[0].images.split(',')
  await phone.getByRole('button', { name: '编辑' }).tap()
  await phone.getByLabel('进度内容').fill('已经浇筑')
  // Tapping a photo while editing replaces that one: the first address must change, the second and
  // third must stay.
  await pickPhotos(phone, phone.locator('.lbBox img').first(), '拍照', [PHOTO])
  await phone.locator('#Loading_addimg').waitFor({ state: 'detached' })
  await phone.getByRole('button', { name: '保存' }).tap()
  await answer(phone, '修改成功')

  const [task] = await tasksOf(projectNo)
  const after = task.images.split(',')
  expect(task).toMatchObject({ title: '六层柱 & 梁', content: '已经浇筑' })
  expect(after.slice(1)).toEqual(before.slice(1))
  expect(after[0]).not.toBe(before[0])
  // ffd8ff is how a JPEG begins, though the chosen file is a PNG by name: photos are converted
  // before they are stored.
  expect(await Promise.all(after.map(startOf))).toEqual(['ffd8ff', 'ffd8ff', 'ffd8ff'])
})

test('whoever begins to read a list has the next rows before they come into view', async () => {
  const { phone, projectNo: projectno } = await phoneWith(numbered(30))
  await phone.goto(LIST)
  await expect.poll(() => cards(phone).count()).toBe(7)
  expect(await servers.heard('getTaskList', { projectno })).toHaveLength(1)
  // Ten pixels are enough to bring the second page of seven rows, long before the end of the first
  // is reached.
  await phone.locator('main').evaluate((main) => main.scrollTo(0, 10))
  await expect.poll(() => cards(phone).count()).toBe(14)
})

test('a page of the list that fails is asked for again, and every task shows once', async () => {
  const tasks = numbered(16)
  const { phone, projectNo: projectno, mobile } = await phoneWith(tasks)
  // Only the second page fails, so the first seven rows are there when the failure shows.
  await servers.disturb({ name: 'getTaskList', fields: { projectno, pageindex: '2' }, status: 500 })
  await phone.goto(LIST)
  await expect.poll(() => cards(phone).count()).toBe(7)
  await scrollToEnd(phone)
  const again = phone.getByText('加载失败，点击重试')
  await again.waitFor()
  // Still one request: after a failure the list waits for the user and does not keep asking.
  expect(await servers.heard('getTaskList', { projectno, pageindex: '2' })).toHaveLength(1)
  // Somebody adds a task meanwhile: the others move on by one place.
  const added = { title: '新的', content: '-', starttime: '', endtime: '', remark: '', images: '' }
  expect(await ask('addTask', { projectno, mobile, type: '进度', ...added })).toMatchObject({ success: true })
  await again.tap()
  const shown = cards(phone).locator('.strong')
  // The first page showed 16 to 10. With a new task on top, the second page holds 10 to 4, so 10
  // arrives twice and must be shown once. The new task itself is not expected, as the first page
  // is not asked for again.
  await expect
    .poll(async () => {
      await scrollToEnd(phone)
      return shown.allInnerTexts()
    })
    .toEqual(tasks.map(({ title }) => title).reverse())

  // The seventh has become the first of the second page.
  await cards(phone).nth(6).tap()
  await phone.getByText('进度详情').waitFor()
  // On the server the seventh task is now 11, as the new one is first. The card must open the task
  // it shows, not whatever holds its old place.
  await phone.getByText('第10项。').waitFor()
})

test('a tap on a time opens its wheels, and the back key closes them', async () => {
  const { phone } = await phoneWith([{ title: '放线', content: '-', startTime: '2026-03-09 07:05' }])
  await phone.goto(LIST)
  await cards(phone).first().tap()
  await phone.getByRole('button', { name: '编辑' }).tap()
  const time = phone.getByLabel('开始时间')
  await time.tap()
  await phone.getByRole('tab', { name: '时刻' }).tap()
  // Hours and minutes both offer an 08; the first is that of the hours.
  await phone.getByRole('button', { name: '08' }).locator('visible=true').first().tap()
  await phone.keyboard.press('Escape')
  await phone.locator('.van-picker').first().waitFor({ state: 'detached' })
  // The wheel was turned but not confirmed, so the field keeps its time.
  expect(await time.inputValue()).toBe('2026-03-09 07:05')

  await time.tap()
  await phone.getByRole('tab', { name: '时刻' }).tap()
  await phone.getByRole('button', { name: '09' }).locator('visible=true').first().tap()
  await phone.locator('.van-picker__confirm').tap()
  // Only the hour was turned; the minutes stay at 05.
  await expect.poll(() => time.inputValue()).toBe('2026-03-09 09:05')
})

test('two taps on a photo that is slow to open open it once', async () => {
  const { phone } = await phoneWith([{ title: '放线', images: '/static/site/pit.png' }])
  // Set up before the page is opened. The script is held until `arrive` is called, so both taps
  // fall into the time when the preview cannot open yet.
  const arrive = await holdUp(phone, '**/showPhoto-*.js')
  await phone.goto(LIST)
  await cards(phone).first().tap()
  const photo = phone.locator('.lbBox img')
  await photo.tap()
  await photo.tap()
  arrive()
  const preview = phone.locator('.van-image-preview')
  await preview.waitFor()
  await phone.keyboard.press('Escape')
  await preview.waitFor({ state: 'hidden' })
  // The first press closed the preview, this one goes back to the list. Had the photo been opened
  // twice, it would only close the second preview.
  await phone.keyboard.press('Escape')
  await phone.getByText('进度列表').waitFor()
})

test('only its uploader changes a task, and nobody once it has been read', async () => {
  const tasks = [{ title: '自己的' }, { title: '已阅的', isRead: 1 }, { title: '别人的', by: '林涛' }]
  const { phone } = await phoneWith(tasks, ['林涛'])
  await phone.goto(LIST)
  for (const [title, count] of [
    ['自己的', 1],
    ['已阅的', 0],
    ['别人的', 0],
  ] as const) {
    await cards(phone).filter({ hasText: title }).tap()
    // `count` does not wait. Without this, a page that is still empty would pass as one without an
    // edit button.
    await phone.getByRole('button', { name: '拨打电话' }).waitFor()
    expect(await phone.getByRole('button', { name: '编辑' }).count(), title).toBe(count)
    await phone.getByLabel('返回').tap()
  }
})

test('a kind without tasks says so', async () => {
  const { phone, projectNo: projectno } = await phoneWith()
  await phone.goto(LIST)
  await phone.getByText('暂无记录').waitFor()
  expect(await phone.getByRole('heading').innerText()).toBe('项目：任务测试\n进度列表')
  // An empty answer is final: the list must not ask for a next page.
  expect(await servers.heard('getTaskList', { projectno })).toHaveLength(1)
})
