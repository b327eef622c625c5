/*
 * Sends photos from gallery and camera through the app, as feedback, as an avatar and as the
 * picture of a task, and checks both what the phone shows and what the servers heard. Each test
 * gets a project and a phone of its own from phoneOfMember. Replies and uploads are disturbed
 * midway to see that the old picture survives.
 */
import { expect, test } from 'vitest'
import { answer, enterProject, heard, openPhone, pickPhotos, servers, startOf } from './phone'

const PHOTO = 'www/icon.png'

/**
 * The records come last, so they can add tasks to the project or replace its name and members.
 */
async function phoneOfMember(records: object = {}) {
  const { members } = await servers.addProject({
    projectName: '照片测试',
    members: [{ name: '孙丽' }],
    ...records,
  })
  const phone = await openPhone()
  await enterProject(phone, members[0])
  return { phone, mobile: members[0].mobile }
}

test('feedback carries the photos of gallery and camera', async () => {
  const { phone, mobile } = await phoneOfMember()
  await phone.getByRole('button', { name: '意见反馈' }).tap()
  await phone.getByPlaceholder('请输入遇到的问题或建议...').fill('第一行\n100% & 更多')
  const opener = phone.getByRole('button', { name: '选择图片' })
  await pickPhotos(phone, opener, '从手机相册选择', [PHOTO, PHOTO])
  await expect.poll(() => phone.locator('.imgBox img').count()).toBe(2)
  await phone.locator('#Loading_addimg').waitFor({ state: 'detached' })
  await pickPhotos(phone, opener, '拍照', [PHOTO])
  await phone.locator('#Loading_addimg').waitFor({ state: 'detached' })
  await phone.getByRole('button', { name: '提交' }).tap()
  await answer(phone, '提交成功')
  await phone.waitForURL('**/slip.html?x=4', { waitUntil: 'commit' })

  const { fields } = await heard('addFeedBack', { mobile })
  expect(fields.content).toBe('第一行\n100% & 更多')
  const images = fields.images.split(',')
  // The same file was picked three times, so three different addresses mean that no upload took
  // the place of another. The file is a PNG, yet what is stored begins as a JPEG does.
  expect(new Set(images).size).toBe(3)
  expect(await Promise.all(images.map(startOf))).toEqual(['ffd8ff', 'ffd8ff', 'ffd8ff'])
})

test('a new avatar stays; a refused one gives way to the old', async () => {
  const { phone, mobile } = await phoneOfMember()
  const avatar = phone.getByRole('button', { name: '更换头像' })
  const shown = () => avatar.locator('img').getAttribute('src')
  await pickPhotos(phone, avatar, '从手机相册选择', [PHOTO])
  await expect.poll(shown).toMatch(/^http.*\/static\/client\/settings\/icon\//)
  const stored = await shown()
  await phone.reload()
  expect(await shown()).toBe(stored)

  // From here the server refuses this account's change, so the page has to drop the new picture
  // again.
  await servers.disturb({ name: 'setting', fields: { mobile }, reply: { success: false, message: '不行' } })
  await pickPhotos(phone, avatar, '拍照', [PHOTO])
  await answer(phone, '不行')
  expect(await shown()).toBe(stored)
})

test('a photo that is being replaced when the phone throws the page away stays, and one that broke comes back', async () => {
  const { phone } = await phoneOfMember({
    tasks: [{ title: '照片复测', content: '-', images: '/static/site/pit.png' }],
  })
  await phone.route('**/pit.png', (route) => route.abort())
  await phone.goto('/view/cyPageDet.html?type=%E8%BF%9B%E5%BA%A6&pageindex=1&id=0')
  const photo = phone.locator('.lbBox img')
  // An image that failed to load has a natural width of 0, so anything above it means that the
  // picture has arrived.
  const width = () => photo.evaluate((image: HTMLImageElement) => image.naturalWidth)
  await phone.locator('.lbBox .broken').waitFor()
  // The way must be free before the tap, which makes the page ask for the picture again.
  await phone.unroute('**/pit.png')
  await photo.locator('..').tap()
  await expect.poll(width).toBeGreaterThan(0)

  await phone.getByRole('button', { name: '编辑' }).tap()
  // A handler that neither continues nor aborts leaves the upload pending, so the reload is sure
  // to come in the middle of it.
  await phone.route('**/uploadFile', () => {})
  await pickPhotos(phone, photo, '拍照', [PHOTO])
  await expect.poll(() => photo.getAttribute('src')).toMatch(/^blob:/)
  await phone.reload()
  await phone.getByRole('button', { name: '保存' }).tap()
  await answer(phone, '修改成功')
  // What is saved is the old address, not the `blob:` one of the preview, which ends with the page
  // that made it.
  expect((await heard('editTask', { title: '照片复测' })).fields.images).toMatch(/^http.*\/pit.png$/)
})
