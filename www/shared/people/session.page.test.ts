/*
 * Checks how records written to local storage come back as a session. Each test reads through
 * `sessionOf(readStored())`, since the constants of `./session` are made once at load and would
 * not see what a test stores.
 */
import { beforeEach, expect, test } from 'vitest'
import { enterProject, readStored, sessionOf, storeLogin, storeProjectName, storeSetting } from './session'

const login = { success: true, user: { id: 7, mobile: '13800000001', nickname: '小李', pwd: 'secret' } }
const project = { projectNo: 'P1', projectName: '一号楼' }
const role = { name: '李雷', roleName: '预算员', roleId: 8 }

beforeEach(() => localStorage.clear())

const session = () => sessionOf(readStored())

test('an empty storage makes an empty session', () => {
  expect(session()).toEqual({})
})

test('the session holds the user, and the project once one is entered', () => {
  storeLogin(login)
  expect(session()).toMatchObject({ id: 7, phone: '13800000001', nickname: '小李' })
  expect(session()).not.toHaveProperty('projectNo')

  enterProject(project, role)
  expect(session()).toMatchObject({ id: 7, ...project, name: '李雷', roleName: '预算员', roleid: 8 })
})

test('the password is never stored', () => {
  storeLogin(login)
  // Covers every key in storage, not just `myData`.
  expect(JSON.stringify({ ...localStorage })).not.toMatch(/secret|pwd/)
  // `storeLogin` strips a copy, so the caller's reply keeps its password.
  expect(login.user.pwd).toBe('secret')
})

test('changed settings keep what the server does not repeat', () => {
  storeLogin(login)
  // The reply has no user: the nickname comes from what was sent, id and phone from the stored
  // record.
  storeSetting({ success: true }, { nickname: '阿雷' })
  expect(session()).toMatchObject({ id: 7, phone: '13800000001', nickname: '阿雷' })
})

test('a new project name holds until another project is entered', () => {
  enterProject(project, role)
  storeProjectName('新名字')
  expect(session().projectName).toBe('新名字')
  enterProject({ projectNo: 'P2', projectName: '二号楼' }, role)
  expect(session().projectName).toBe('二号楼')
})

test('a project without a role, and texts that are no records, count as not stored', () => {
  enterProject(project, role)
  // The project is still written, but without a role `sessionOf` leaves out both.
  enterProject(project, undefined)
  expect(session()).toEqual({})
  // The first two fail to parse, the others parse to something that is no object.
  for (const text of ['undefined', '{"a":', 'null', '5']) {
    localStorage.setItem('myData', text)
    expect(session(), text).toEqual({})
  }
})
