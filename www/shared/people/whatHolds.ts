import type { Member } from '../requests/actions'
import { fGetData } from '../requests/fGetData'
import { runtime } from '../runtime/runtime'
import { type Finding, type Look, lookInReply } from '../sending/lostReply'
import { myMessage } from './session'

/** Questions whose answers tell whether a change to people or their accounts is stored. */

const { id: userid } = myMessage

/** For a change to a project's members that shows in their list. */
export function lookAtMembers(
  projectno: string | undefined,
  isStored: (members: Member[]) => boolean,
): ReturnType<Look> {
  return lookInReply(
    (tell) => fGetData('getRoleListByProjectNo', { projectno, userid }, tell),
    ({ listRole }) => isStored(listRole),
  )
}

/** For a new account or password. The server tells only those who sign in. */
export function trySigningIn(mobile: string, password: string): Look {
  const device = { cid: runtime.pushClientId, imei: runtime.deviceId }
  return async (): Promise<Finding | undefined> => {
    let hasAnswered = false
    const reply = await fGetData('login', { mobile, password, ...device }, (_, byServer) => {
      hasAnswered = byServer
    })
    if (!reply) return hasAnswered ? 'unclear' : undefined
    return reply.success || reply.sendmessage ? 'stored' : 'missing'
  }
}
