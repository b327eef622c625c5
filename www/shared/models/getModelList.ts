import { showToast } from '../dialogs/dialogs'
import { myMessage } from '../people/session'
import { type ModelRecord, readReply } from '../requests/actions'
import type { Tell } from '../requests/upToDate'
import { runtime } from '../runtime/runtime'
import { serverUlr } from '../settings'
import { setUrlArgs } from './setUrlArgs'

/** Milliseconds: the server looks through the packages of a whole project. */
const TIME_OUT = 15_000

/** The project's models. Answers nothing after a failure, which the user has been told of by then. */
export async function getModelList(tell: Tell): Promise<ModelRecord[] | undefined> {
  const { phone, projectNo } = myMessage
  try {
    if (!phone || !projectNo) throw new Error('Nobody is signed in to a project.')
    const address = setUrlArgs(`${serverUlr}/model?action=getModelList`, 'mobile', phone)
    const { status, text } = await runtime.get(setUrlArgs(address, 'projectno', projectNo), TIME_OUT)
    if (status !== 200) throw new Error(`The server answered ${status}.`)
    const reply = readReply('getModelList', text)
    if (!reply) throw new Error('The server answered no record.')
    if (reply.success) return reply.modelList
    if (reply.success === false) showToast(reply.message)
  } catch {
    tell('获取模型列表失败,请重试')
  }
  return undefined
}
