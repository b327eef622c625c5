import { isRecord, type Page, pageOf, type Received, rowsOf, textOf } from './replies'

/** The API server's actions: where each one is sent and what its reply holds. */

/** The server may send ids as numbers or as texts: compare them with `sameId`. */
export type Id = number | string

export interface Reply {
  success?: boolean
  /** Says why `success` is false. */
  message?: string
}

export interface User {
  id: Id
  mobile: string
  icon?: string
  email?: string
  nickname?: string
  pwd?: string
}

export interface LoginReply extends Reply {
  /** The account was last used on another device, so an SMS code must prove its owner. */
  sendmessage?: boolean
  user?: User
}

export interface Project {
  projectNo: string
  projectName: string
}

export interface ProjectRole {
  name: string
  roleName: string
  roleId: Id
}

export interface Member {
  name: string
  mobile: string
  roleName: string
}

export interface JoinRequest {
  senderId: Id
  projectNo: string
  mobile: string
  username: string
}

/** What every record has that somebody uploaded. */
export interface Uploaded {
  id: Id
  title: string
  name: string
  mobile: string
  userId: Id
}

export interface TaskRecord extends Uploaded {
  type: string
  content: string
  startTime: string
  endTime: string
  remark: string
  /** Photo addresses joined by ",". */
  images?: string
  /** 1 closes the record to further changes. */
  isRead?: Id
}

export interface CapitalRecord extends Uploaded {
  projectNo: string
  content: string
  money: number | string
  time: string
  remark: string
}

export interface CostRecord extends Uploaded {
  planedMoney: number | string
  completedMoney: number | string
  happenedMoney: number | string
  notHappenedMoney: number | string
  time: string
  remark: string
}

export interface ProjectDocument {
  /** The document's address. */
  file: string
  name: string
}

export interface Supplier {
  id: Id
  name: string
  linkMan: string
  mobile: string
}

export interface Commitment extends Uploaded {
  content: string
  startTime: string
}

export interface ModelRecord {
  id: Id
  path: string
  modelname: string
  modelsize: number | string
  nickname: string
  createtime: string
}

interface Action<Answer> {
  path: '/user' | '/functions' | '/model'
  /** Takes out of a reply what it holds beside `success` and `message`. */
  read?: (reply: Received) => Answer
}

type Read<Answer> = Action<Answer>['read']

const user = <Answer = unknown>(read?: Read<Answer>): Action<Answer> => ({ path: '/user', read })
const functions = <Answer = unknown>(read?: Read<Answer>): Action<Answer> => ({ path: '/functions', read })
const model = <Answer>(read: Read<Answer>): Action<Answer> => ({ path: '/model', read })

/** Kept whole, since the phone stores it. */
const login: Read<LoginReply> = (reply) => ({
  ...reply,
  user: isRecord(reply.user) ? (reply.user as unknown as User) : undefined,
})

const list =
  <Row>(...texts: (keyof Row & string)[]): Read<{ dataList: Page<Row> }> =>
  ({ dataList }) => ({ dataList: pageOf<Row>(dataList, ...texts) })

interface Update {
  version: string
  descriptions: string
  url?: string
}

const update = (value: unknown) => (isRecord(value) ? (value as unknown as Update) : undefined)

export const actions = {
  login: user(login),
  register: user(),
  resetPassword: user(),
  setting: user(login),
  getDisclaimer: user(({ disclaimer }) => ({ disclaimer: textOf(disclaimer) })),
  getAboutUs: user(({ aboutus }) => ({ aboutus: textOf(aboutus) })),
  checkUpdate: user(({ ios, android }) => ({ ios: update(ios), android: update(android) })),
  getUploadContact: user(({ uploadContact }) => ({ uploadContact: textOf(uploadContact) })),

  getBanner: functions(({ listBanner }) => ({ listBanner: rowsOf<{ image: string }>(listBanner, 'image') })),
  getPhoneListByProjectNo: functions(({ listVUserRole }) => ({
    listVUserRole: rowsOf<Member>(listVUserRole),
  })),
  modifyTaskName: functions(),
  replaceEquipment: functions(login),
  getProjectListByUserId: functions(({ listProject, listVUserRole }) => ({
    projects: withRoles(listProject, listVUserRole),
  })),
  getProjectMessage: functions(({ project }) => ({ project: rowsOf<Project>([project])[0] })),
  joinProject: functions(),
  addProject: functions(),
  getRoleListByProjectNo: functions(({ listRole }) => ({ listRole: rowsOf<Member>(listRole) })),
  modifyRoleName: functions(),
  deleteRoleName: functions(),
  getApplicationMessageList: functions(({ requestRoleMsg }) => ({
    requestRoleMsg: rowsOf<JoinRequest>(requestRoleMsg),
  })),
  addRoleName: functions(),
  refuseJoinProject: functions(),
  addFeedBack: functions(),

  getTaskList: functions(list<TaskRecord>()),
  addTask: functions(),
  editTask: functions(),
  getCapitalListByProjectNo: functions(list<CapitalRecord>()),
  getCapitalTotalMoney: functions(({ money }) => ({ money: money as number | string | null | undefined })),
  addCapitalTask: functions(),
  editCapital: functions(),
  getCostListByProjectNo: functions(list<CostRecord>()),
  addCostTask: functions(),
  editCost: functions(),
  getContractByProjectNo: functions(list<ProjectDocument>('file')),
  getDrawingByProjectNo: functions(list<ProjectDocument>('file')),
  getSupplierListByProjectNo: functions(list<Supplier>()),
  addSupplier: functions(),
  modifySupplier: functions(),
  getPromise: functions(list<Commitment>()),
  addPromise: functions(),
  editPromise: functions(),

  getModelList: model(({ modelList }) => ({ modelList: rowsOf<ModelRecord>(modelList, 'path') })),
}

export type ActionName = keyof typeof actions
export type ReplyOf<Name extends ActionName> = Reply &
  ((typeof actions)[Name] extends Action<infer Answer> ? Answer : never)

/** The text of a reply. Nothing when it holds none. */
export function readReply<Name extends ActionName>(action: Name, text: string): ReplyOf<Name> | undefined {
  let reply: unknown
  try {
    reply = JSON.parse(text)
  } catch {}
  if (!isRecord(reply)) return undefined
  const { success, message } = reply as Reply
  return Object.assign({}, actions[action].read?.(reply), {
    success,
    message: textOf(message),
  }) as ReplyOf<Name>
}

/** All others change something on the server, once for each request. A second login changes nothing any more. */
export function onlyReads(action: ActionName): boolean {
  return action.startsWith('get') || action === 'checkUpdate' || action === 'login'
}

/** What is new would stand there twice if it was carried out twice. All other changes may be sent again. */
export function addsEntry(action: ActionName): boolean {
  return action.startsWith('add')
}

/** The server tells a project and the user's role in it at the same place of two lists. */
function withRoles(projects: unknown, roles: unknown): { project: Project; role?: ProjectRole }[] {
  const all = Array.isArray(projects) ? projects : []
  return all.flatMap((value, index) => {
    const [project] = rowsOf<Project>([value])
    const [role] = rowsOf<ProjectRole>(Array.isArray(roles) ? [roles[index]] : [])
    return project ? [{ project, role }] : []
  })
}

export function sameId(one: Id | undefined, other: Id | undefined): boolean {
  return one !== undefined && other !== undefined && String(one) === String(other)
}
