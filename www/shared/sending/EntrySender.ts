import { ref } from 'vue'
import { showAlert } from '../dialogs/dialogs'
import type { Source } from '../records/RecordKind'
import type { ActionName, Reply } from '../requests/actions'
import { type Fields, fGetData } from '../requests/fGetData'
import { findEntry } from './lostEntries'
import { sendChange } from './lostReply'
import { changeNote, dropNote, type LostEntry, lostEntry, noteEntry, type SentEntry } from './sentEntries'

/** Sends what a form adds to a list, and never twice because a reply was lost. */
export class EntrySender {
  /**
   * What became of an entry whose reply is missing: "unknown" while the app finds out, "missing" when it isn't stored and
   * can be sent again, "unclear" when the list doesn't tell and the user has to decide.
   */
  readonly fate = ref<LostEntry['fate']>()

  constructor(private readonly list: Source) {
    this.fate.value = lostEntry(list)?.fate
  }

  /** Answers the reply, or nothing when the entry isn't stored. */
  async send(action: ActionName, fields: Fields): Promise<Reply | null> {
    const earlier = lostEntry(this.list)
    // It may have arrived since the list was asked.
    if (earlier && (await this.isStored(earlier))) {
      const isSame = JSON.stringify(earlier.fields) === JSON.stringify(fields)
      if (!isSame) await showAlert('上次填写的内容已经提交成功，请在列表中修改')
      return { success: true }
    }
    this.fate.value = undefined
    const entry = noteEntry(this.list, fields)
    if (!entry) {
      return fGetData(action, fields, () =>
        showAlert('没有收到回复，内容可能已经提交。请先查看列表，以免重复提交'),
      )
    }
    const reply = await sendChange(action, fields, () => this.isStored(entry))
    if (reply && reply.success !== false) changeNote(entry, { fate: 'stored' })
    else if (reply || !this.fate.value) dropNote(entry)
    return reply
  }

  /** For a form that finds an entry of unknown fate: an earlier visit ended before the reply came. */
  async resume(): Promise<Reply | null> {
    const entry = lostEntry(this.list)
    return entry && (await this.isStored(entry)) ? { success: true } : null
  }

  private async isStored(entry: SentEntry): Promise<boolean> {
    this.fate.value = 'unknown'
    const finding = await findEntry(entry)
    this.fate.value = finding === 'stored' ? undefined : finding
    return finding === 'stored'
  }
}
