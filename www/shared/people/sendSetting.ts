import { showAlert, showToast } from '../dialogs/dialogs'
import type { LoginReply, User } from '../requests/actions'
import { fGetData } from '../requests/fGetData'
import { findOut, type Look, lookInReply, newsOf, sendSurely } from '../sending/lostReply'
import { reloadPage } from '../wayBack/pages'
import { myMessage, readStored, storeSetting } from './session'

type Setting = Pick<User, 'nickname' | 'email' | 'mobile'>

/** Under this name the phone keeps a new number until it is known to hold. It goes with the session. */
const SENT = 'sentSetting'

const ownNumber = () => readStored().myData?.user?.mobile

/**
 * Changes the user's record. The server knows people by their number in most requests, and refuses all entries of
 * whoever goes on with the wrong one.
 */
export async function sendSetting(setting: Setting): Promise<LoginReply | null> {
  const { id: userid, icon } = myMessage
  const fields = { userid, icon, ...setting }
  // Nothing is lost when the user sends it again.
  if (setting.mobile === ownNumber()) return fGetData('setting', fields)
  localStorage.setItem(SENT, JSON.stringify({ setting, time: Date.now() }))
  const reply = await sendSurely('setting', fields, lookFor(setting.mobile))
  localStorage.removeItem(SENT)
  return reply
}

/** For whoever has left the profile before it was known which number holds. Only members of a project can tell. */
export async function settleNumber(): Promise<void> {
  const sent = localStorage.getItem(SENT)
  if (!sent || !myMessage.projectNo) return
  const { setting, time }: { setting: Setting; time: number } = JSON.parse(sent)
  const finding = await findOut({ time }, lookFor(setting.mobile))
  // Another page may have been quicker.
  if (localStorage.getItem(SENT) !== sent) return
  localStorage.removeItem(SENT)
  if (finding !== 'stored') return showToast(newsOf('手机号码', finding), { long: true })
  storeSetting({ success: true }, setting)
  await showAlert('修改成功')
  reloadPage()
}

/** The members of a project show the numbers that hold, and no two people have the same. */
function lookFor(mobile: string): Look {
  const { projectNo: projectno, id: userid } = myMessage
  return () =>
    lookInReply(
      (tell) => fGetData('getPhoneListByProjectNo', { projectno, userid }, tell),
      ({ listVUserRole }) => {
        const numbers = listVUserRole.map((member) => member.mobile)
        return numbers.includes(mobile) && !numbers.includes(ownNumber() ?? '')
      },
    )
}
