import type { Account, Data, Entry, Member } from '../store'

/** One request to the API server. */
export interface Question {
  data: Data
  fields: ReadonlyMap<string, string>
  /** This server's address as the asking phone knows it. */
  origin: string
}

/** What the reply's envelope holds beside `success` and `message`. */
export type Payload = Record<string, unknown>
export type Handler = (question: Question) => Payload | undefined

/** Answers the request with `success` false and this text, which the app shows to its user. */
export class Refusal extends Error {}

/** A field that the request must carry; it may be empty. */
export function field({ fields }: Question, name: string): string {
  const value = fields.get(name)
  if (value === undefined) throw new Refusal(`缺少参数：${name}`)
  return value
}

export function filledField(question: Question, name: string, whenEmpty: string): string {
  const value = field(question, name)
  if (value.trim() === '') throw new Refusal(whenEmpty)
  return value
}

function wholeNumber(question: Question, name: string): number {
  const value = field(question, name)
  if (!/^[1-9]\d{0,8}$/.test(value)) throw new Refusal(`参数有误：${name}`)
  return Number(value)
}

export function accountOf({ data }: Question, id: number | string): Account {
  const account = data.accounts.find((account) => String(account.id) === String(id))
  if (!account) throw new Refusal('用户不存在')
  return account
}

export function accountByMobile({ data }: Question, mobile: string): Account | undefined {
  return data.accounts.find((account) => account.mobile === mobile)
}

export function projectNoOf(question: Question): string {
  const projectNo = field(question, 'projectno')
  if (!question.data.projects.some((project) => project.projectNo === projectNo))
    throw new Refusal('项目不存在')
  return projectNo
}

export function memberOf({ data }: Question, projectNo: string, userId: number): Member {
  const member = data.members.find((member) => member.projectNo === projectNo && member.userId === userId)
  if (!member) throw new Refusal('您不是该项目的成员')
  return member
}

/** The account whose id the request names, provided that it works in the project (under one of the roles). */
export function memberById(
  question: Question,
  name: string,
  projectNo: string,
  roles?: readonly number[],
): Account {
  const account = accountOf(question, field(question, name))
  checkRole(memberOf(question, projectNo, account.id), roles)
  return account
}

/** The same for requests that name the account by its mobile number. */
export function memberByMobile(question: Question, projectNo: string, roles?: readonly number[]): Account {
  const account = accountByMobile(question, field(question, 'mobile'))
  if (!account) throw new Refusal('用户不存在')
  checkRole(memberOf(question, projectNo, account.id), roles)
  return account
}

function checkRole(member: Member, roles?: readonly number[]): void {
  if (roles && !roles.includes(member.roleId)) throw new Refusal('您的角色没有此权限')
}

/** The record that the request wants to change: only who added it may do so, while a member of its project. */
export function ownEntry<Kind extends Entry>(
  question: Question,
  entries: Kind[],
  roles?: readonly number[],
): Kind {
  const id = field(question, 'id')
  const entry = entries.find((entry) => String(entry.id) === id)
  if (!entry) throw new Refusal('记录不存在')
  const account = memberById(question, 'userid', entry.projectNo, roles)
  if (entry.userId !== account.id || field(question, 'uploaduserid') !== String(account.id)) {
    throw new Refusal('只能修改自己上传的记录')
  }
  return entry
}

/** One page of the project's entries, newest first. */
export function pageOf<Kind extends Entry>(
  question: Question,
  entries: Kind[],
  show: (entry: Kind) => Payload,
) {
  const projectNo = projectNoOf(question)
  const index = wholeNumber(question, 'pageindex')
  const size = wholeNumber(question, 'pagesize')
  const all = entries.filter((entry) => entry.projectNo === projectNo).reverse()
  return {
    dataList: {
      content: all.slice((index - 1) * size, index * size).map(show),
      totalPages: Math.ceil(all.length / size),
    },
  }
}

/** Who added an entry, as the records show it. */
export function uploader(question: Question, { userId }: Entry) {
  const { name, mobile } = accountOf(question, userId)
  return { name, mobile, userId }
}

/**
 * Addresses of our own files are kept without the server's address, which may be another one after a restart.
 * Takes one address or several joined by ",".
 */
export function toStored(addresses: string, { origin }: Question): string {
  return eachAddress(addresses, (address) =>
    address.startsWith(`${origin}/`) ? address.slice(origin.length) : address,
  )
}

export function toPublic(addresses: string, { origin }: Question): string {
  return eachAddress(addresses, (address) => (address.startsWith('/') ? origin + address : address))
}

function eachAddress(addresses: string, change: (address: string) => string): string {
  return addresses.split(',').map(change).join(',')
}
