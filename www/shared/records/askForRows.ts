import { showToast } from '../dialogs/dialogs'
import { myMessage } from '../people/session'
import { type Fields, fGetData } from '../requests/fGetData'
import type { Page } from '../requests/replies'
import type { Tell } from '../requests/upToDate'
import type { Source } from './RecordKind'

/** Asks for one page of records, counted from 1. Nothing after a failure or a refusal, which the user then knows of. */
export async function askForRows<Row>(
  { action, query, pageSize }: Source,
  page: number,
  also: Fields = {},
  tell?: Tell,
): Promise<Page<Row> | undefined> {
  const part = pageSize && { pageindex: page, pagesize: pageSize }
  const reply = await fGetData(action, { ...query, ...part, ...also, projectno: myMessage.projectNo }, tell)
  if (reply?.success === false) showToast(reply.message)
  else if (reply) return reply.dataList as unknown as Page<Row>
  return undefined
}
