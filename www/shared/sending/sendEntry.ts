import { showAlert, showConfirm } from '../dialogs/dialogs'
import type { Source } from '../records/RecordKind'
import type { ActionName, Reply } from '../requests/actions'
import { type Fields, fGetData } from '../requests/fGetData'
import { sayWaiting } from '../requests/sayWaiting'
import { drafts } from '../wayBack/keepDraft'
import { findEntry } from './findEntry'
import { dropNote, lostEntry, noteEntry, type SentEntry } from './sentEntries'

/** Sends what a form adds to a list, and never twice because a reply was lost. Answers nothing when it isn't stored. */
export async function sendEntry(action: ActionName, list: Source, fields: Fields): Promise<Reply | null> {
  const earlier = lostEntry()
  // It may have arrived since the list was asked.
  if (earlier && (await findOut(earlier))) {
    if (JSON.stringify(earlier.fields) === JSON.stringify(fields)) return { success: true }
    const message = '上次填写的内容已经提交成功，可以在列表中修改。现在填写的内容要作为新的一条提交吗？'
    if (!(await showConfirm({ message, no: '取消', yes: '提交' }))) return null
  }
  const entry: SentEntry = { time: Date.now(), drafts, list, fields }
  if (!noteEntry(entry)) {
    return fGetData(action, fields, () =>
      showAlert('没有收到回复，内容可能已经提交。请先查看列表，以免重复提交'),
    )
  }
  const wasOffline = !navigator.onLine
  const reply = await fGetData(action, fields)
  const canHaveLeft = !wasOffline || navigator.onLine
  if (!reply && canHaveLeft) return findOut(entry)
  dropNote(entry)
  return reply
}

/** For an entry whose reply didn't come, as if it came now. */
export async function findOut(entry: SentEntry): Promise<Reply | null> {
  const isStored = await sayWaiting(findEntry(entry), '没有收到回复，正在确认是否已提交...')
  return isStored ? { success: true } : null
}
