import { readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { serveStandIns } from '../test/fixtures/standIns'
import { controlOf } from './control'
import { writePng } from './seed/writePng'

const { address, folder, restart } = serveStandIns()

const photo = new Blob([new Uint8Array(writePng(1, 1, new Uint8Array(3)))])
const page = new Blob(['<script>alert(1)</script>'])
const huge = new Blob([await photo.arrayBuffer(), new Uint8Array(20 * 2 ** 20)])

async function upload(path: string, baseurl: string, ...files: Blob[]) {
  const form = new FormData()
  for (const [i, file] of files.entries()) form.append(i === 0 ? 'file' : `file${i}`, file, '照片.png')
  form.append('baseurl', baseurl)
  const response = await fetch(`${address()}/${path}`, { method: 'POST', body: form })
  return { status: response.status, text: await response.text() }
}

async function bytesAt(url: string) {
  const response = await fetch(url)
  expect(response.status).toBe(200)
  return new Uint8Array(await response.arrayBuffer())
}

test('uploaded photos can be fetched at the address that the app forms', async () => {
  const sent = new Uint8Array(await photo.arrayBuffer())
  const one = await upload('res/uploadFile', 'task/', photo)
  expect(one.text).toMatch(/^task\/[\w-]+\.png$/)
  expect(await bytesAt(`${address()}/static/${one.text}`)).toEqual(sent)
  const avatar = await upload('res/uploadFile', '/client/settings/icon/', photo)
  expect(await bytesAt(`${address()}/static${avatar.text}`)).toEqual(sent)

  const several = (await upload('file/uploadFileList', 'task/', photo, photo, photo)).text.split(',')
  expect(new Set(several).size).toBe(3)
  for (const url of several) expect(await bytesAt(url)).toEqual(sent)
  const head = await fetch(several[0], { method: 'HEAD' })
  expect(head.headers.get('content-length')).toBe(String(sent.length))
})

test('what is no photo, too much or meant for another folder is refused and not kept', async () => {
  const kept = () => readdirSync(folder, { recursive: true }).length
  const before = kept()
  const refusals: [status: number, path: string, baseurl: string, ...files: Blob[]][] = [
    [400, 'res/uploadFile', '../', photo],
    [400, 'res/uploadFile', 'task/../../', photo],
    [400, 'res/uploadFile', '/etc/passwd', photo],
    [400, 'res/uploadFile', 'task/'],
    [400, 'res/uploadFile', 'task/', photo, photo],
    [400, 'file/uploadFileList', 'task/', photo, photo, photo, photo],
    [413, 'res/uploadFile', 'task/', huge],
    [415, 'file/uploadFileList', 'task/', photo, page],
  ]
  for (const [status, ...order] of refusals) {
    expect(await upload(...order)).toEqual({ status, text: expect.stringMatching(/[\u4e00-\u9fa5]/) })
  }
  expect(kept()).toBe(before)
})

test('only files that are meant to be seen are served', async () => {
  for (const path of ['static/..%2frecords.json', 'static/%2e%2e%2frecords.json', 'static/', '%00', '%E0']) {
    expect((await fetch(`${address()}/${path}`)).status).toBeGreaterThanOrEqual(400)
  }
})

test('records and photos outlive the servers, also on another port', async () => {
  const { projectNo, members } = await controlOf(address()).addProject({ projectName: '楼', members: [{}] })
  const stored = await upload('file/uploadFileList', 'task/', photo)
  const task = new URLSearchParams({
    action: 'addTask',
    type: '进度',
    projectno: projectNo,
    mobile: members[0].mobile,
    title: '浇筑',
    content: '完成',
    starttime: '',
    endtime: '',
    remark: '',
    images: stored.text,
  })
  expect(await (await fetch(`${address()}/functions?${task}`)).json()).toMatchObject({ success: true })

  await restart()
  const list = `action=getTaskList&type=进度&projectno=${projectNo}&pageindex=1&pagesize=7`
  const { dataList } = await (await fetch(`${address()}/functions?${list}`)).json()
  expect(dataList.content).toMatchObject([{ title: '浇筑' }])
  expect(await bytesAt(dataList.content[0].images)).toHaveLength(photo.size)
})

test('a test can hold up and replace the answers to its own requests', async () => {
  const control = controlOf(address())
  await control.disturb({ name: 'getBanner', fields: { of: 'me' }, delay: 100, status: 503 })
  const ask = async (of: string) => (await fetch(`${address()}/functions?action=getBanner&of=${of}`)).status
  const began = performance.now()
  expect(await Promise.all([ask('you'), ask('me')])).toEqual([200, 503])
  expect(performance.now() - began).toBeGreaterThan(90)
  expect(await ask('me')).toBe(200)
  expect(await control.heard('getBanner', { of: 'me' })).toHaveLength(2)
})
