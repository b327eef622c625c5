/*
 * Feeds incomplete or malformed replies through `readReply` and checks the form that pages rely
 * on: lists are arrays, page counts are numbers, and rows without a required text are dropped. It
 * also checks which actions count as questions.
 */
import { expect, test } from 'vitest'
import { type ActionName, onlyReads, readReply } from './actions'

/**
 * Stands second in one list below, after a null: the null is dropped, yet the project still gets
 * the role at index 1, not the first one.
 */
const project = { projectNo: '1', projectName: '一号楼' }

/** Replies that leave something out, and what the pages find. */
test.each<[ActionName, reply: unknown, read: object]>([
  ['getTaskList', { dataList: { content: null } }, { dataList: { content: [], totalPages: 0 } }],
  [
    'getTaskList',
    { dataList: { content: [null, { id: 1 }] } },
    { dataList: { content: [{ id: 1 }], totalPages: 0 } },
  ],
  ['getPromise', { dataList: [{ id: 1 }] }, { dataList: { content: [{ id: 1 }], totalPages: 1 } }],
  [
    'getContractByProjectNo',
    { dataList: { content: [{ name: '王丽' }, { file: 'a.pdf' }] } },
    { dataList: { content: [{ file: 'a.pdf' }] } },
  ],
  ['getBanner', {}, { listBanner: [] }],
  ['getModelList', { modelList: [{ modelname: '别墅' }] }, { modelList: [] }],
  [
    'getProjectListByUserId',
    { listProject: [null, project], listVUserRole: [{ name: '别人' }, { name: '王丽' }] },
    { projects: [{ project, role: { name: '王丽' } }] },
  ],
  ['getProjectListByUserId', { listProject: [project] }, { projects: [{ project, role: undefined }] }],
  ['login', { success: true, user: 'none' }, { success: true, user: undefined }],
  ['addTask', { success: false, message: null }, { success: false, message: undefined }],
])('%s answers %j', (action, reply, read) => {
  // `toMatchObject` compares only the properties named in the table, so a row needn't repeat the
  // rest of the reply.
  expect(readReply(action, JSON.stringify(reply))).toMatchObject(read)
})

test('what is no record is no reply', () => {
  // The first two fail to parse; the other three parse, but are no plain objects.
  for (const text of ['', '<html>', 'null', '[]', '5']) expect(readReply('login', text), text).toBeUndefined()
})

test('an action that changes something is known by its name', () => {
  const names: ActionName[] = [
    'getPromise',
    'checkUpdate',
    'addPromise',
    'login',
    'setting',
    'deleteRoleName',
  ]
  // `setting` shares its reader with `login`, yet counts as a change.
  expect(names.filter(onlyReads)).toEqual(['getPromise', 'checkUpdate', 'login'])
})
