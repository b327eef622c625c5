/*
 * Follows one member through the contract and drawing lists of a project, checking which rows
 * appear, which carry a link and under what name a file is saved. The records are on the server
 * before the phone opens; later a disturbed reply puts a refusal in place of the contracts.
 */
import { expect, test } from 'vitest'
import { answer, enterProject, openPhone, servers } from './phone'

test('documents are listed and can be fetched, unless their address is none', async () => {
  const { projectNo: projectno, members } = await servers.addProject({
    projectName: '文件测试',
    members: [{ name: '王丽' }],
    contracts: [{ file: 'javascript:alert(1)//a.pdf' }, { file: '合同/1#楼/完成80%.docx' }],
    drawings: [{ file: 'https://files.example/plans/v1.2/一层' }],
  })
  const phone = await openPhone()
  await enterProject(phone, members[0])
  const rows = () => phone.locator('main li').allTextContents()
  const links = () =>
    phone
      .locator('main li a')
      .evaluateAll((links) =>
        (links as HTMLAnchorElement[]).map(({ href, download }) => [decodeURIComponent(href), download]),
      )

  await phone.goto('/view/contract.html')
  await phone.getByText('合同列表').waitFor()
  // The contract added last is expected first. The one with a script for an address keeps its row,
  // but without the download words.
  expect(await rows()).toEqual(['完成80%王丽.docx下载文件', 'a王丽.pdf'])
  // A bare percent sign in the href would make decodeURIComponent throw, so this passes only if
  // the link escapes it.
  expect(await links()).toEqual([[`${new URL(phone.url()).origin}/合同/1#楼/完成80%.docx`, '完成80%.docx']])
  // The wait begins before the tap, or a quick download could be over before anyone listens.
  const file = phone.waitForEvent('download')
  await phone.getByText('下载文件').tap()
  expect((await file).suggestedFilename()).toBe('完成80%.docx')
  await phone.getByRole('button', { name: '上传合同文件' }).tap()
  await answer(phone, '上传')
  const refusal = { success: false, message: '项目已归档' }
  await servers.disturb({ name: 'getContractByProjectNo', fields: { projectno }, reply: refusal })
  await phone.reload()
  await phone.getByText('项目已归档').waitFor()
  // A refused list must not pass for an empty one.
  expect(await phone.getByText('暂无记录').count()).toBe(0)

  await phone.goto('/view/blueprint.html')
  await phone.getByText('图纸列表').waitFor()
  expect(await links()).toEqual([['https://files.example/plans/v1.2/一层', '一层']])
  await phone.getByRole('button', { name: '显示3D模型' }).tap()
  await phone.waitForURL('**/view/tab-webview-subpage-modellist.html')
})
