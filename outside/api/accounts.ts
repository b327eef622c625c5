/*
 * Logs users in, registers them and changes their passwords and settings. The handlers change the
 * account in `question.data` directly and end with a `Refusal` when a field or a rule does not
 * fit. `login` and `replaceEquipment` work as a pair: the first notes an unknown device in
 * `newDevice`, the second binds the account to it.
 */
import { hashPassword, isPassword } from '../passwords'
import { type Account, newId } from '../store'
import {
  accountByMobile,
  accountOf,
  field,
  filledField,
  type Handler,
  type Question,
  Refusal,
  toPublic,
  toStored,
} from './question'

/**
 * Eleven digits: 13900000001 passes, 12900000001 fails at its second digit.
 */
const MOBILE = /^1[3-9]\d{9}$/
const PASSWORD = /^\w{6,20}$/

export const login: Handler = (question) => {
  const account = accountByMobile(question, field(question, 'mobile'))
  if (!account || !isPassword(field(question, 'password'), account.password))
    throw new Refusal('用户名或密码错误')
  const device = field(question, 'imei')
  // An account without a device takes the one that logs in. After that, another device is only
  // noted, and the old one stays bound until `replaceEquipment`.
  if (account.device !== '' && account.device !== device) {
    account.newDevice = device
    return {
      success: false,
      message: '您正在新设备上登录，请先验证手机号码',
      sendmessage: true,
      user: userRecord(question, account),
    }
  }
  account.device = device
  return { sendmessage: false, user: userRecord(question, account) }
}

/** Binds the account to another phone, if that phone has given the password before. */
export const replaceEquipment: Handler = (question) => {
  const account = accountByMobile(question, field(question, 'mobile'))
  const device = field(question, 'imei')
  // The check for an empty device is needed because `newDevice` starts out empty and would match
  // it.
  if (!account || device === '' || account.newDevice !== device) throw new Refusal('请先在本设备上登录')
  account.device = device
  return { user: userRecord(question, account) }
}

export const register: Handler = (question) => {
  const mobile = freeMobile(question)
  const password = newPassword(question, 'password')
  question.data.accounts.push({
    id: newId(question.data),
    mobile,
    password: hashPassword(password),
    name: filledField(question, 'name', '姓名不能为空'),
    nickname: filledField(question, 'nickname', '昵称不能为空'),
    email: field(question, 'email'),
    icon: '',
    device: '',
    newDevice: '',
  })
  return undefined
}

export const resetPassword: Handler = (question) => {
  const account = accountByMobile(question, field(question, 'mobile'))
  if (!account) throw new Refusal('该手机号码未注册')
  const password = newPassword(question, 'newpassword')
  if (password !== field(question, 'confirmpassword')) throw new Refusal('两次输入的密码不一致')
  account.password = hashPassword(password)
  return undefined
}

export const setting: Handler = (question) => {
  const account = accountOf(question, field(question, 'userid'))
  // The new values are all checked before `Object.assign` runs, so a refused field leaves the
  // account as it was.
  Object.assign(account, {
    mobile: freeMobile(question, account),
    nickname: filledField(question, 'nickname', '昵称不能为空'),
    email: field(question, 'email'),
    icon: toStored(field(question, 'icon'), question),
  })
  return { user: userRecord(question, account) }
}

function freeMobile(question: Question, owner?: Account): string {
  const mobile = field(question, 'mobile')
  if (!MOBILE.test(mobile)) throw new Refusal('手机号码格式有误')
  // A number that nobody has falls back to `owner` and passes, as does the owner's own. When
  // registering, `owner` is undefined, so any account found means refusal.
  if ((accountByMobile(question, mobile) ?? owner) !== owner) throw new Refusal('该手机号码已注册')
  return mobile
}

function newPassword(question: Question, name: string): string {
  const password = field(question, name)
  if (!PASSWORD.test(password)) throw new Refusal('密码格式有误')
  return password
}

/** Carries a password field as the app's real server does, but never the password. */
function userRecord(question: Question, { id, mobile, icon, email, nickname }: Account) {
  return { id, mobile, icon: toPublic(icon, question), email, nickname, pwd: '******' }
}
