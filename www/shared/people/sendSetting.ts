import { showAlert } from '../dialogs/dialogs'
import type { LoginReply, User } from '../requests/actions'
import { fGetData } from '../requests/fGetData'
import type { Tell } from '../requests/upToDate'
import { reloadPage } from '../wayBack/pages'
import { myMessage, storeSetting } from './session'

type Setting = Pick<User, 'nickname' | 'email' | 'mobile'>

/** Under this name the phone keeps what the user has changed until the server answers. It goes with the session. */
const SENT = `sentSetting ${myMessage.id}`

/** Changes the user's record, here and on the server. */
export async function sendSetting(setting: Setting, tell?: Tell): Promise<LoginReply | null> {
  const { id: userid, icon } = myMessage
  localStorage.setItem(SENT, JSON.stringify(setting))
  const reply = await fGetData('setting', { userid, icon, ...setting }, tell)
  if (reply) localStorage.removeItem(SENT)
  if (reply?.success) storeSetting(reply, setting)
  return reply
}

/**
 * The server knows people by their number in most requests, and refuses all entries of whoever goes on with the old one. So
 * a change that got no reply is sent again from the next page, which does no harm if it holds already.
 */
export async function repeatSetting(): Promise<void> {
  const sent = localStorage.getItem(SENT)
  if (!sent) return
  const reply = await sendSetting(JSON.parse(sent), () => {})
  if (!reply?.success) return
  await showAlert('个人信息修改成功')
  reloadPage()
}
