import type { Page } from '../actions'
import { type Fields, fGetData } from '../fGetData'
import { myMessage } from '../session'
import type { Source } from './RecordKind'

/** Asks for one page of records, counted from 1. Nothing after a failure or a refusal. */
export async function askForRows<Row>(
  { action, query, pageSize }: Source,
  page: number,
  also: Fields = {},
): Promise<Page<Row> | undefined> {
  const part = pageSize && { pageindex: page, pagesize: pageSize }
  const reply = await fGetData(action, { ...query, ...part, ...also, projectno: myMessage.projectNo })
  if (!reply?.dataList || reply.success === false) return undefined
  const { dataList } = reply
  return (Array.isArray(dataList) ? { content: dataList, totalPages: 1 } : dataList) as Page<Row>
}
