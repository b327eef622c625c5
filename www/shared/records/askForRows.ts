import { showToast } from '../dialogs/dialogs'
import { myMessage } from '../people/session'
import type { ReplyOf } from '../requests/actions'
import { type Fields, fGetData, type TellFailure } from '../requests/fGetData'
import type { Page, Received } from '../requests/replies'
import type { Tell } from '../requests/upToDate'
import { lookAtRows } from '../sending/sentEntries'
import type { ListAction, Source } from './RecordKind'

/** Few enough to come within seconds on a slow line. */
export const MOST_ROWS = 100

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
  if (reply) lookAtRows(source, reply.dataList.content as unknown as Received[])
  return reply
}
