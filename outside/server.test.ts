import { mkdirSync, readdirSync, rmdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { serveStandIns } from '../test/fixtures/standIns'
import { controlOf } from './control'
import { writePng } from './seed/writePng'
import { startOutside } from './server'

const { address, folder, restart } = serveStandIns()

const photo = new Blob([new Uint8Array(writePng(1, 1, new Uint8Array(3)))])
/**
 * It is sent under a name ending in .png like the others, so its content has to give it away.
 */
const page = new Blob(['<script>alert(1)</script>'])
/**
 * Begins as a proper photo, so that its size is the reason for the refusal.
 */
const huge = new Blob([await photo.arrayBuffer(), new Uint8Array(20 * 2 ** 20)])

async function upload(path: string, baseurl: string, ...files: Blob[]) {
  const form = new FormData()
  // The fields are called file, file1, file2 and so on. Without files the form holds just baseurl,
  // which comes after them otherwise.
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
  // This path answers with a place below /static, without the host.
  expect(one.text).toMatch(/^task\/[\w-]+\.png$/)
  expect(await bytesAt(`${address()}/static/${one.text}`)).toEqual(sent)
  const avatar = await upload('res/uploadFile', '/client/settings/icon/', photo)
  // Here baseurl begins with a slash and so does the answer, so none is put between.
  expect(await bytesAt(`${address()}/static${avatar.text}`)).toEqual(sent)

  // The list answers with whole addresses, joined by commas. Equal photos must still get names of
  // their own.
  const several = (await upload('file/uploadFileList', 'task/', photo, photo, photo)).text.split(',')
  expect(new Set(several).size).toBe(3)
  for (const url of several) expect(await bytesAt(url)).toEqual(sent)
  const head = await fetch(several[0], { method: 'HEAD' })
  expect(head.headers.get('content-length')).toBe(String(sent.length))
})

test('what is no photo, too much or meant for another folder is refused and not kept', async () => {
  // Counts folders too, so a refused upload may not even leave an empty one behind.
  const kept = () => readdirSync(folder, { recursive: true }).length
  const before = kept()
  // After the status come the arguments of upload. In the last row the first photo is fine by
  // itself, but must not be kept when its neighbour is refused.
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
    // The text must hold a Chinese character, as a message for the app's users does.
    expect(await upload(...order)).toEqual({ status, text: expect.stringMatching(/[\u4e00-\u9fa5]/) })
  }
  expect(kept()).toBe(before)
})

test('only files that are meant to be seen are served', async () => {
  const { text: uploaded } = await upload('res/uploadFile', 'task/', photo)
  // fetch would resolve a plain ../ before sending it, so the slash is encoded. %E0 is a cut-off
  // UTF-8 character, and the empty path is the folder itself.
  for (const path of ['..%2frecords.json', '%2e%2e%2frecords.json', '', '%00', '%E0', `${uploaded}/`]) {
    expect((await fetch(`${address()}/static/${path}`)).status, path).toBe(404)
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
  // The task was stored with a full address from before the restart; the one handed out now has to
  // work after it.
  expect(await bytesAt(dataList.content[0].images)).toHaveLength(photo.size)
})

test('a record that could not be kept is gone, and a later one does not bring it back', async () => {
  const { members } = await controlOf(address()).addProject({ projectName: '楼', members: [{}] })
  const create = (name: string) =>
    fetch(`${address()}/functions?action=addProject&userid=${members[0].id}&projectname=${name}`)
  // Nothing can be written where a folder of that name stands.
  const unfinished = join(folder, 'data', `records.json.${process.pid}`)
  mkdirSync(unfinished)
  // Keeps the one expected error message out of the test's output.
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  expect((await create('丢失')).status).toBe(500)
  rmdirSync(unfinished)
  expect((await create('保存')).status).toBe(200)
  const list = await fetch(`${address()}/functions?action=getProjectListByUserId&userid=${members[0].id}`)
  const { listProject } = await list.json()
  // The lists must be equally long, so this also fails if the lost project was left in memory and
  // written along with the later one.
  expect(listProject).toMatchObject([{ projectName: '楼' }, { projectName: '保存' }])
})

test('a data folder has one user, and what killed servers left there is no hindrance', async () => {
  const dataFolder = join(folder, 'data')
  // The refusal names the address of the server that already uses the folder.
  await expect(startOutside({ port: 0, dataFolder })).rejects.toThrow(address())

  const leftBehind = join(folder, 'left')
  mkdirSync(leftBehind)
  // No process has a number like this.
  writeFileSync(join(leftBehind, 'server.json'), `{"pid":99999999,"port":${new URL(address()).port}}`)
  writeFileSync(join(leftBehind, 'records.json.99999999'), '{"acc')
  const site = await startOutside({ port: 0, dataFolder: leftBehind })
  expect(readdirSync(leftBehind).sort()).toEqual(['files', 'records.json', 'server.json'])
  await site.close()
})

test('a test can hold up and replace the answers to its own requests', async () => {
  const control = controlOf(address())
  // Holds for one request whose fields match: the other one passes at once, and a second one from
  // "me" gets 200 again.
  await control.disturb({ name: 'getBanner', fields: { of: 'me' }, delay: 100, status: 503 })
  const ask = async (of: string) => (await fetch(`${address()}/functions?action=getBanner&of=${of}`)).status
  const began = performance.now()
  expect(await Promise.all([ask('you'), ask('me')])).toEqual([200, 503])
  // The slowest answer decides the time; 10 ms are left for inexact timers.
  expect(performance.now() - began).toBeGreaterThan(90)
  expect(await ask('me')).toBe(200)
  // Both requests from "me" are counted, the disturbed one too.
  expect(await control.heard('getBanner', { of: 'me' })).toHaveLength(2)
})
