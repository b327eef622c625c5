import { showAlert, showToast } from '../dialogs/dialogs'
import { quote } from '../dialogs/quote'
import { myMessage } from '../people/session'
import type { ReplyOf } from '../requests/actions'
import { type Fields, fGetData, type TellFailure } from '../requests/fGetData'
import type { Page, Received } from '../requests/replies'
import type { Tell } from '../requests/upToDate'
import { lookAtRows } from '../sending/sentEntries'
import type { ListAction, Source } from './RecordKind'

/** Asks for one page of records, counted from 1. Nothing after a failure or a refusal, which the user then knows of. */
export async function askForRows<Row>(
  source: Source,
  page: number,
  also: Fields = {},
  tell?: Tell,
): Promise<Page<Row> | undefined> {
  const reply = await askForPage(source, page, also, tell)
  if (reply?.success === false) showToast(reply.message)
  else if (reply) return reply.dataList as unknown as Page<Row>
  return undefined
}

/** The same for whoever tells of a refusal in another way, or not at all. */
export async function askForPage(
  source: Source,
  page: number,
  also: Fields,
  tell?: TellFailure,
): Promise<ReplyOf<ListAction> | null> {
  const { action, query, pageSize } = source
  const part = pageSize && { pageindex: page, pagesize: pageSize }
  const reply = await fGetData(action, { ...query, ...part, ...also, projectno: myMessage.projectNo }, tell)
  const doubled = reply ? lookAtRows(source, reply.dataList.content as unknown as Received[]) : []
  // Some browsers send a request again when its connection breaks, and the server stores both.
  for (const { fields } of doubled) {
    showAlert(`列表中有两条相同的${quote(fields.title ?? fields.name)}，可能因网络中断重复提交，请核实`)
  }
  return reply
}
