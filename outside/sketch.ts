/*
 * Turns a short sketch of a project into full records in the store's data, which it changes in
 * place. Accounts come first, because the entries need the ids of the people who added them. What
 * a sketch leaves out is filled in from BLANK or, for people, from defaults made out of the new
 * id.
 */
import { hashPassword } from './passwords'
import {
  type Account,
  addProjectRecord,
  type Capital,
  type Commitment,
  type Cost,
  type Data,
  type Entry,
  type ModelRecord,
  newId,
  type ProjectDocument,
  type Supplier,
  type Task,
} from './store'

/** What is told of a record; the rest stays empty. */
type Told<Kind extends Entry> = Partial<Omit<Kind, keyof Entry>> & {
  /** Name of the member who added it, by default the first one. */
  by?: string
}

export interface MemberSketch extends Partial<Omit<Account, 'id' | 'newDevice'>> {
  /** By default an administrator. */
  roleId?: number
  roleName?: string
}

/** A project with its people and records, oldest first, as seeds and tests write it down. */
export interface ProjectSketch {
  projectName: string
  /** An account with the same mobile number is taken as it is. */
  members: MemberSketch[]
  /** People who asked to join. */
  waiting?: MemberSketch[]
  tasks?: Told<Task>[]
  capital?: Told<Capital>[]
  costs?: Told<Cost>[]
  suppliers?: (Told<Supplier> & { commitments?: Told<Commitment>[] })[]
  contracts?: Told<ProjectDocument>[]
  drawings?: Told<ProjectDocument>[]
  models?: Told<ModelRecord>[]
}

export interface SketchedProject {
  projectNo: string
  /** In the sketch's order; the password as it is typed. */
  members: { id: number; mobile: string; password: string; name: string }[]
}

const PASSWORD = 'pellaro'

/**
 * The keys also tell addProject which lists to go through, so each must have the same name in the
 * sketch and in the data. Their order decides the order in which ids are given out.
 */
const BLANK = {
  tasks: {
    type: '进度',
    title: '',
    content: '',
    startTime: '',
    endTime: '',
    remark: '',
    images: '',
    isRead: 0,
  },
  capital: { title: '', content: '', money: '0', time: '', remark: '' },
  costs: {
    title: '',
    planedMoney: '',
    completedMoney: '',
    happenedMoney: '',
    notHappenedMoney: '',
    time: '',
    remark: '',
  },
  suppliers: { name: '', linkMan: '', mobile: '' },
  contracts: { file: '' },
  drawings: { file: '' },
  models: { path: '', modelname: '', createtime: '' },
}

export function addProject(data: Data, sketch: ProjectSketch): SketchedProject {
  const { projectNo } = addProjectRecord(data, sketch.projectName)
  const members = sketch.members.map(({ roleId = 14, roleName, ...told }) => {
    const account = addAccount(data, told)
    data.members.push({ projectNo, userId: account.id, roleId, roleName })
    // The account holds only a hash, so the typed password has to come from the sketch.
    return { id: account.id, mobile: account.mobile, password: told.password ?? PASSWORD, name: account.name }
  })
  for (const told of sketch.waiting ?? []) {
    data.joinRequests.push({ projectNo, userId: addAccount(data, told).id })
  }

  const entryBy = (name?: string): Entry => {
    // Names are compared with those of the accounts, so someone taken over by mobile number goes
    // by the name already stored. People who are waiting are not found here, and a project without
    // members can't have entries.
    const member = name === undefined ? members[0] : members.find((member) => member.name === name)
    if (!member) throw new Error(`${sketch.projectName} has no member ${name}`)
    return { id: newId(data), projectNo, userId: member.id }
  }
  for (const kind of Object.keys(BLANK) as (keyof typeof BLANK)[]) {
    for (const { by, ...told } of sketch[kind] ?? []) {
      // Commitments are taken out of the supplier, as they are records of their own and must not
      // be stored inside it.
      const { commitments = [], ...own } = told as { commitments?: Told<Commitment>[] }
      const entry = { ...entryBy(by), ...BLANK[kind], ...own }
      ;(data[kind] as Entry[]).push(entry)
      for (const { by, ...promised } of commitments) {
        // Refers to the supplier just made, whose id is not known any earlier.
        const blank = { supplierId: entry.id, title: '', content: '', startTime: '' }
        data.commitments.push({ ...entryBy(by), ...blank, ...promised })
      }
    }
  }
  return { projectNo, members }
}

function addAccount(data: Data, told: Omit<MemberSketch, 'roleId' | 'roleName'>): Account {
  // A known account is returned unchanged, whatever else the sketch tells of it. So one mobile
  // number in several projects gives one account with several memberships.
  const known = data.accounts.find((account) => account.mobile === told.mobile)
  if (known) return known
  const id = newId(data)
  const { name = `用户${id}`, password = PASSWORD } = told
  // Id 57 gives the mobile number 14000000057. What is told replaces the defaults above it, while
  // the lines below it must stay last: they put the hash in place of the typed password.
  const account = {
    mobile: `140${String(id).padStart(8, '0')}`,
    nickname: name,
    email: '',
    icon: '',
    device: '',
    newDevice: '',
    ...told,
    id,
    name,
    password: hashPassword(password),
  }
  data.accounts.push(account)
  return account
}
