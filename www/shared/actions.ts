/** The API server's actions: where each one is sent and what its reply holds. */

/** The server may send ids as numbers or as texts: compare them with `sameId`. */
export type Id = number | string

/**
 * These types only describe what the server is expected to send; nothing checks a reply against
 * them at run time. Both members are optional, so a missing `success` is not the same as false.
 */
export interface Reply {
  success?: boolean
  /** Says why `success` is false. */
  message?: string
}

/**
 * One portion of a longer list; `totalPages` tells how many portions there are.
 */
export interface Page<Row> {
  content: Row[]
  totalPages: number
}

export interface LoginReply extends Reply {
  /** The account was last used on another device, so an SMS code must prove its owner. */
  sendmessage?: boolean
  /**
   * Optional, so callers must check for it before they read the account.
   */
  user?: { id: Id; mobile: string; icon?: string; email?: string; nickname?: string; pwd?: string }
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

/**
 * Serves two actions: the phone list and the role list of a project.
 */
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
  /** 1 closes the record to further changes. */
  isRead?: Id
}

export interface TaskRecord extends Uploaded {
  type: string
  content: string
  startTime: string
  endTime: string
  remark: string
  /** Photo addresses joined by ",". */
  images?: string
}

/**
 * Amounts may come as texts. Convert them before adding: "5" + 1 gives "51".
 */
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

/**
 * Unlike the other uploaded records, these come as a plain array and not in a `Page`.
 */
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

/**
 * `reply` exists for the compiler alone: it ties a reply's type to an action, and `ReplyOf` reads
 * it back. At run time an action is just its path.
 */
interface Action<Answer extends Reply> {
  path: '/user' | '/functions' | '/model'
  /** Never set; carries the reply's type. */
  reply?: Answer
}

/**
 * Without a type argument the reply is a plain `Reply`, which suits actions that only succeed or
 * fail.
 */
const user = <Answer extends Reply = Reply>(): Action<Answer> => ({ path: '/user' })
const functions = <Answer extends Reply = Reply>(): Action<Answer> => ({ path: '/functions' })
const model = <Answer extends Reply = Reply>(): Action<Answer> => ({ path: '/model' })

/**
 * `dataList` may be absent, so look for it before reading `content`.
 */
type List<Row> = Reply & { dataList?: Page<Row> }

/**
 * The keys are the action names that the rest of the code may use. An entry added here extends
 * `ActionName` and `ReplyOf` by itself.
 */
export const actions = {
  login: user<LoginReply>(),
  register: user(),
  resetPassword: user(),
  setting: user<LoginReply>(),
  getDisclaimer: user<Reply & { disclaimer?: string }>(),
  getAboutUs: user<Reply & { aboutus?: string }>(),
  checkUpdate: user<
    Reply & {
      /**
       * Only the Android entry carries an address to load from.
       */
      ios?: { version: string; descriptions: string }
      android?: { version: string; descriptions: string; url: string }
    }
  >(),
  getUploadContact: user<Reply & { uploadContact?: string }>(),

  getBanner: functions<Reply & { listBanner?: { image: string }[] }>(),
  getPhoneListByProjectNo: functions<Reply & { listVUserRole?: Member[] }>(),
  modifyTaskName: functions(),
  replaceEquipment: functions<LoginReply>(),
  getProjectListByUserId: functions<Reply & { listProject?: Project[]; listVUserRole?: ProjectRole[] }>(),
  getProjectMessage: functions<Reply & { project?: Project }>(),
  joinProject: functions(),
  addProject: functions(),
  getRoleListByProjectNo: functions<Reply & { listRole?: Member[] }>(),
  modifyRoleName: functions(),
  deleteRoleName: functions(),
  getApplicationMessageList: functions<Reply & { requestRoleMsg?: JoinRequest[] }>(),
  addRoleName: functions(),
  refuseJoinProject: functions(),
  addFeedBack: functions(),

  getTaskList: functions<List<TaskRecord>>(),
  addTask: functions(),
  editTask: functions(),
  getCapitalListByProjectNo: functions<List<CapitalRecord>>(),
  getCapitalTotalMoney: functions<Reply & { money?: number | string | null }>(),
  addCapitalTask: functions(),
  editCapital: functions(),
  getCostListByProjectNo: functions<List<CostRecord>>(),
  addCostTask: functions(),
  editCost: functions(),
  getContractByProjectNo: functions<List<ProjectDocument>>(),
  getDrawingByProjectNo: functions<List<ProjectDocument>>(),
  getSupplierListByProjectNo: functions<List<Supplier>>(),
  addSupplier: functions(),
  modifySupplier: functions(),
  getPromise: functions<Reply & { dataList?: Commitment[] }>(),
  addPromise: functions(),
  editPromise: functions(),

  getModelList: model<Reply & { modelList?: ModelRecord[] }>(),
}

export type ActionName = keyof typeof actions
/**
 * `NonNullable` takes away the undefined that the optional `reply` brings in. So
 * `ReplyOf<'getTaskList'>` is a `Reply` with an optional `Page<TaskRecord>`, and
 * `ReplyOf<'addTask'>` is a plain `Reply`.
 */
export type ReplyOf<Name extends ActionName> = NonNullable<(typeof actions)[Name]['reply']>

/**
 * Compares as texts, so 7 and "7" are the same, but 7 and "07" are not. A missing id equals
 * nothing, not even another missing one; otherwise two records without ids would pass for one.
 */
export function sameId(one: Id | undefined, other: Id | undefined): boolean {
  return one !== undefined && other !== undefined && String(one) === String(other)
}
