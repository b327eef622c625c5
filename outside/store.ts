import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { removeUnfinished, writeWhole } from './writeWhole'

export interface Account {
  id: number
  /** Also the login name. */
  mobile: string
  /** Salted and hashed (see `passwords.ts`). */
  password: string
  name: string
  nickname: string
  email: string
  icon: string
  /** The phone that the account was last used on; empty until the first login. */
  device: string
  /** Another phone that gave the right password and now has to pass the SMS check. */
  newDevice: string
}

export interface Project {
  projectNo: string
  projectName: string
}

export interface Member {
  projectNo: string
  userId: number
  roleId: number
  /** Shown in place of the role's own name. */
  roleName?: string
}

export interface JoinRequest {
  projectNo: string
  userId: number
}

/** What somebody added to a project. */
export interface Entry {
  id: number
  projectNo: string
  /** Who added it. */
  userId: number
}

export interface Task extends Entry {
  type: string
  title: string
  content: string
  startTime: string
  endTime: string
  remark: string
  /** Photo addresses joined by ",". */
  images: string
  /** 1 closes the record to further changes. */
  isRead: number
}

export interface Capital extends Entry {
  title: string
  content: string
  /** In yuan, with its sign. */
  money: string
  time: string
  remark: string
}

export interface Cost extends Entry {
  title: string
  planedMoney: string
  completedMoney: string
  happenedMoney: string
  notHappenedMoney: string
  time: string
  remark: string
}

export interface Supplier extends Entry {
  name: string
  linkMan: string
  mobile: string
}

export interface Commitment extends Entry {
  supplierId: number
  title: string
  content: string
  startTime: string
}

export interface ProjectDocument extends Entry {
  file: string
}

export interface ModelRecord extends Entry {
  /** Path of the package, counted from the resource server's address. */
  path: string
  modelname: string
  createtime: string
}

export interface Feedback {
  userId: number
  content: string
  images: string
}

const empty = () => ({
  lastId: 0,
  accounts: [] as Account[],
  projects: [] as Project[],
  members: [] as Member[],
  joinRequests: [] as JoinRequest[],
  tasks: [] as Task[],
  capital: [] as Capital[],
  costs: [] as Cost[],
  suppliers: [] as Supplier[],
  commitments: [] as Commitment[],
  contracts: [] as ProjectDocument[],
  drawings: [] as ProjectDocument[],
  models: [] as ModelRecord[],
  feedback: [] as Feedback[],
})

/** Everything that the API server knows. Lists are in the order in which things were added. */
export type Data = ReturnType<typeof empty>

/** One folder that outlives the process: the records in one file, uploaded files beside it. */
export class Store {
  /** Whoever wants to change something calls `change`, which puts another record in its place. */
  data: Readonly<Data> = empty()
  /** What the resource server shows under `/static`. */
  readonly files: string
  readonly isNew: boolean
  private readonly file: string

  constructor(folder: string, { fresh = false } = {}) {
    this.file = join(folder, 'records.json')
    this.files = join(folder, 'files')
    if (fresh) for (const path of [this.file, this.files]) rmSync(path, { recursive: true, force: true })
    mkdirSync(this.files, { recursive: true })
    removeUnfinished(folder)
    this.isNew = !existsSync(this.file)
    if (!this.isNew) this.data = { ...this.data, ...readRecords(this.file) }
  }

  /** Nothing stays of a change that fails, or that can't be written down. */
  change<Result>(edit: (data: Data) => Result): Result {
    const data = structuredClone(this.data)
    const result = edit(data)
    writeWhole(this.file, JSON.stringify(data))
    this.data = data
    return result
  }
}

function readRecords(file: string): Partial<Data> {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch (cause) {
    throw new Error(`${file} can't be read. To start with the sample projects again: npm start -- --fresh`, {
      cause,
    })
  }
}

export function newId(data: Data): number {
  data.lastId += 1
  return data.lastId
}

/** Numbers of one length, so that none is the beginning of another. */
const FIRST_PROJECT_NO = 610001

export function addProjectRecord(data: Data, projectName: string): Project {
  const project = { projectNo: String(FIRST_PROJECT_NO + data.projects.length), projectName }
  data.projects.push(project)
  return project
}
