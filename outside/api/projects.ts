/*
 * Answers the app's requests about projects, their members and the wishes to join them. The
 * handlers read named fields, throw a Refusal when something doesn't fit, and otherwise work
 * directly on the arrays in `question.data`. Whoever wants to join first leaves an entry in
 * `joinRequests`; `addRoleName` turns it into an entry in `members` with a role, while
 * `refuseJoinProject` just removes it. Handlers that change records return undefined, the others a
 * payload.
 */
import { type Account, addProjectRecord, type Member } from '../store'
import {
  accountByMobile,
  accountOf,
  field,
  filledField,
  type Handler,
  memberById,
  memberOf,
  projectNoOf,
  type Question,
  Refusal,
} from './question'
import { ADMINISTRATOR, ROLE_NAMES } from './roles'

export const getProjectListByUserId: Handler = (question) => {
  const { id } = accountOf(question, field(question, 'userid'))
  // Both lists below are made from this array, so the role at an index belongs to the project at
  // the same index.
  const own = question.data.members.filter((member) => member.userId === id)
  return {
    listProject: own.map(({ projectNo }) => projectOf(question, projectNo)),
    listVUserRole: own.map((member) => {
      const { name, roleName } = person(question, member)
      return { name, roleName, roleId: member.roleId }
    }),
  }
}

/** Finds a project by its number, for somebody who wants to join it. */
export const getProjectMessage: Handler = (question) => ({
  project: projectOf(question, projectNoOf(question)),
})

/** Who makes a project is its administrator. */
export const addProject: Handler = (question) => {
  const { data } = question
  // An unknown user or a blank name is refused before `addProjectRecord` runs, so no project is
  // left behind without a member.
  const account = accountOf(question, field(question, 'userid'))
  const { projectNo } = addProjectRecord(data, filledField(question, 'projectname', '项目名称不能为空'))
  data.members.push({ projectNo, userId: account.id, roleId: ADMINISTRATOR })
  return undefined
}

export const modifyTaskName: Handler = (question) => {
  const projectNo = projectNoOf(question)
  memberById(question, 'userid', projectNo, [ADMINISTRATOR])
  projectOf(question, projectNo).projectName = filledField(question, 'projectname', '项目名称不能为空')
  return undefined
}

export const getPhoneListByProjectNo: Handler = (question) => {
  const projectNo = projectNoOf(question)
  memberById(question, 'userid', projectNo)
  return { listVUserRole: peopleOf(question, projectNo) }
}

export const getRoleListByProjectNo: Handler = (question) => {
  const projectNo = projectNoOf(question)
  memberById(question, 'userid', projectNo, [ADMINISTRATOR])
  return { listRole: peopleOf(question, projectNo) }
}

export const modifyRoleName: Handler = (question) => {
  const projectNo = projectNoOf(question)
  const member = memberOf(question, projectNo, namedAccount(question).id)
  member.roleId = chosenRole(question)
  // `person` prefers a name stored with the member to the one in ROLE_NAMES, so a name left here
  // would hide the new role.
  delete member.roleName
  return undefined
}

export const deleteRoleName: Handler = (question) => {
  const { data } = question
  const projectNo = projectNoOf(question)
  memberById(question, 'mainuserid', projectNo, [ADMINISTRATOR])
  const member = memberOf(question, projectNo, namedAccount(question).id)
  // `memberOf` returns the very object that is in the array, or throws. So indexOf finds it and
  // can't give -1, with which splice would remove the last member.
  data.members.splice(data.members.indexOf(member), 1)
  return undefined
}

export const joinProject: Handler = (question) => {
  const { data } = question
  const projectNo = projectNoOf(question)
  const { id: userId } = accountOf(question, field(question, 'userid'))
  const isSame = (other: { projectNo: string; userId: number }) =>
    other.projectNo === projectNo && other.userId === userId
  if (data.members.some(isSame)) throw new Refusal('您已是该项目的成员')
  // Asking again is no error, but adds no second entry: `endJoinRequest` removes just one.
  if (!data.joinRequests.some(isSame)) data.joinRequests.push({ projectNo, userId })
  return undefined
}

export const getApplicationMessageList: Handler = (question) => {
  const projectNo = projectNoOf(question)
  memberById(question, 'receiverid', projectNo, [ADMINISTRATOR])
  const requests = question.data.joinRequests.filter((request) => request.projectNo === projectNo)
  return {
    requestRoleMsg: requests.map(({ userId }) => {
      const { name, mobile } = accountOf(question, userId)
      return { senderId: userId, projectNo, mobile, username: name }
    }),
  }
}

export const addRoleName: Handler = (question) => {
  const projectNo = projectNoOf(question)
  const userId = namedAccount(question).id
  // Checked before the join request is removed: a wrong role number would otherwise leave the user
  // neither waiting nor a member.
  const roleId = chosenRole(question)
  endJoinRequest(question, projectNo, userId)
  question.data.members.push({ projectNo, userId, roleId })
  return undefined
}

export const refuseJoinProject: Handler = (question) => {
  endJoinRequest(question, projectNoOf(question), accountOf(question, field(question, 'userid')).id)
  return undefined
}

function endJoinRequest({ data }: Question, projectNo: string, userId: number): void {
  const at = data.joinRequests.findIndex(
    (request) => request.projectNo === projectNo && request.userId === userId,
  )
  // Without a match the index is -1, and splice(-1, 1) would take away the last request, which is
  // somebody else's.
  if (at < 0) throw new Refusal('该用户没有申请加入此项目')
  data.joinRequests.splice(at, 1)
}

function projectOf({ data }: Question, projectNo: string) {
  const project = data.projects.find((project) => project.projectNo === projectNo)
  if (!project) throw new Refusal('项目不存在')
  return project
}

function peopleOf(question: Question, projectNo: string) {
  const members = question.data.members.filter((member) => member.projectNo === projectNo)
  return members.map((member) => person(question, member))
}

function person(question: Question, { userId, roleId, roleName = ROLE_NAMES.get(roleId) }: Member) {
  const { name, mobile } = accountOf(question, userId)
  return { name, mobile, roleName }
}

function namedAccount(question: Question): Account {
  const account = accountByMobile(question, field(question, 'mobile'))
  if (!account) throw new Refusal('用户不存在')
  return account
}

function chosenRole(question: Question): number {
  // An empty field becomes 0 and "abc" becomes NaN. Neither is a key of ROLE_NAMES, so both are
  // refused, while "2" passes as 2.
  const roleId = Number(field(question, 'roleid'))
  if (!ROLE_NAMES.has(roleId)) throw new Refusal('角色不存在')
  return roleId
}
