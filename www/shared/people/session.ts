import type { Id, LoginReply, Project, ProjectRole, User } from '../requests/actions'

/** Who is signed in and where they work. A field is absent when nothing is stored for it. */
export interface Session {
  /** The whole login reply. */
  data?: LoginReply
  id?: Id
  /** Mobile number, which is also the login name. */
  phone?: string
  icon?: string
  email?: string
  nickname?: string
  projectNo?: string
  projectName?: string
  /** The user's name, role and role number in the chosen project. */
  name?: string
  roleName?: string
  roleid?: Id
}

/** What local storage holds between two pages, by the names that it has there. */
export interface Stored {
  myData?: LoginReply
  /** The project that the user works in, and their role in it. */
  item?: Project
  myMessage?: ProjectRole
  /** A project's new name, until another project is entered. */
  projectName?: string
}

export const stored: Stored = readStored()

/** Made once as the page loads: what a page stores reaches the session with the next page. */
export const myMessage: Session = sessionOf(stored)

/** Whether another page has stored something since this one was loaded. */
export function sessionHasChanged(): boolean {
  return JSON.stringify(readStored()) !== JSON.stringify(stored)
}

/** Whether this page's user has signed out since, in another tab, or the storage was emptied. Somebody else may have signed in. */
export function wasSignedOut(): boolean {
  return !!stored.myData && readStored().myData?.user?.id !== stored.myData.user?.id
}

export function readStored(): Stored {
  return {
    myData: storedRecord('myData'),
    item: storedRecord('item'),
    myMessage: storedRecord('myMessage'),
    projectName: localStorage.getItem('projectName') ?? undefined,
  }
}

export function sessionOf({ myData, item, myMessage: role, projectName }: Stored): Session {
  const { id, mobile, icon, email, nickname } = myData?.user ?? {}
  return {
    ...(myData && { data: myData, id, phone: mobile, icon, email, nickname }),
    ...(item &&
      role && {
        projectNo: item.projectNo,
        projectName: projectName ?? item.projectName,
        name: role.name,
        roleName: role.roleName,
        roleid: role.roleId,
      }),
  }
}

/** Keeps a reply that carries the user's record, without the password in it. */
export function storeLogin(reply: LoginReply): void {
  const user = { ...reply.user, pwd: undefined }
  localStorage.setItem('myData', JSON.stringify({ ...reply, user }))
}

/** Keeps what the user has changed of their record. What the reply leaves out stays as it was, or as it was sent. */
export function storeSetting(reply: LoginReply, sent: Partial<User>): void {
  const told = Object.entries(reply.user ?? {}).filter(([, value]) => value !== null)
  const user = { ...readStored().myData?.user, ...sent, ...Object.fromEntries(told) } as User
  storeLogin({ ...reply, user })
}

export function enterProject(project: Project, role: ProjectRole | undefined): void {
  localStorage.setItem('item', JSON.stringify(project))
  if (role) localStorage.setItem('myMessage', JSON.stringify(role))
  else localStorage.removeItem('myMessage')
  localStorage.removeItem('projectName')
}

export function leaveProject(): void {
  localStorage.removeItem('item')
}

export function storeProjectName(name: string): void {
  localStorage.setItem('projectName', name)
}

/** A text that is no JSON record counts as not stored. */
function storedRecord<Value extends object>(key: string): Value | undefined {
  try {
    const value: unknown = JSON.parse(localStorage.getItem(key) ?? 'null')
    return typeof value === 'object' && value !== null ? (value as Value) : undefined
  } catch {
    return undefined
  }
}
