/*
 * Takes one iPhone session through WebKit: sign in, send a cost entry by its form, then open a
 * house model and pick an object with a tap. The steps share one browser and login, so each needs
 * the page that the one before it left. The length of the history, noted early, is compared at the
 * end.
 */
import { expect, inject, onTestFinished, test } from 'vitest'
import { WebKit } from '../fixtures/WebKit'
import { servers } from './phone'

test('lists, forms and a building work in the browser of iPhones', async ({ skip }) => {
  skip(!WebKit.isThere, 'WebKit is not installed')
  const { members } = await servers.addProject({
    projectName: '苹果手机',
    members: [{ name: '孙丽' }],
    models: [{ path: 'models/house.vkt', modelname: '样板别墅' }],
  })
  const phone = await WebKit.start()
  onTestFinished(() => phone.end())
  await phone.open(`${inject('site')}/view/login.html`)
  await phone.type('请输入用户名', members[0].mobile)
  await phone.type('请输入密码', members[0].password)
  await phone.tap('登录')
  await phone.tap('进入项目')
  await phone.find('//*[contains(text(), "您好，")]')

  await phone.open(`${inject('site')}/slip.html?x=1`)
  const pages = await phone.run<number>('history.length')
  await phone.tap('成本')
  await phone.tap('添加成本项目')
  await phone.type('成本项目名称', '土方')
  for (const hint of ['已完成合同金额（元）', '已完成成本（元）', '未完成成本（元）'])
    await phone.type(hint, '300')
  await phone.tap('选择开始日期')
  await phone.tap('确认')
  // While the picker is still in the document, it could take the next tap.
  await expect.poll(() => phone.run('document.querySelector(".van-picker")')).toBe(null)
  await phone.tap('上传成本任务')
  await phone.find('//a[contains(., "土方")]')
  await phone.tap('返回')

  await phone.tap('图纸')
  await phone.tap('显示3D模型')
  await phone.tap('样板别墅')
  const viewer = 'document.querySelector("canvas")?.viewer'
  await expect.poll(() => phone.run(`${viewer}?.model?.isLoadDone()`)).toBe(true)
  // On a screen of 375 by 700 this is (187.5, 375), tapped at (188, 375).
  const middle = await phone.run<{ x: number; y: number }>('{ x: innerWidth / 2, y: innerHeight / 2 + 25 }')
  await phone.tapAt(Math.round(middle.x), Math.round(middle.y))
  await expect.poll(() => phone.run(`${viewer}.getSelection().length`)).toBe(1)
  expect(await phone.run('history.length')).toBe(pages + 3)
})
