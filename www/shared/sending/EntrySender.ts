import { ref } from 'vue'
import { showAlert, showToast } from '../dialogs/dialogs'
import type { Source } from '../records/RecordKind'
import type { ActionName, Reply } from '../requests/actions'
import { type Fields, fGetData } from '../requests/fGetData'
import { findOut } from './lostReply'
import { changeNote, dropNote, type LostEntry, lostEntry, noteEntry, type SentEntry } from './sentEntries'

/** Sends what a form adds to a list, and never twice because a reply was lost. */
export class EntrySender {
  /**
   * What became of an entry whose reply is missing: "unknown" while the app finds out, "missing" when it isn't stored and
   * can be sent again.
   */
  readonly fate = ref<LostEntry['fate']>()

  constructor(private readonly list: Source) {
    this.fate.value = lostEntry(list)?.fate
  }

  /** Answers the reply, or nothing when the entry isn't stored. */
  async send(action: ActionName, fields: Fields): Promise<Reply | null> {
    const earlier = lostEntry(this.list)
    // It may have arrived since the list was asked.
    const late = earlier && (await this.search(earlier))
    if (late) {
      const isSame = JSON.stringify(earlier.fields) === JSON.stringify(fields)
      if (!isSame) await showAlert('上次填写的内容已经提交成功，请在列表中修改')
      return late
    }
    this.fate.value = undefined
    const wasOffline = !navigator.onLine
    const entry = noteEntry(this.list, fields)
    const reply = await fGetData(action, fields, entry && showToast)
    if (!entry) return reply
    if (!reply && !(wasOffline && !navigator.onLine)) return this.search(entry)
    if (!reply || reply.success === false) dropNote(entry)
    else changeNote(entry, { fate: 'stored' })
    return reply
  }

  /** For a form that finds an entry of unknown fate: an earlier visit ended before the reply came. */
  async resume(): Promise<Reply | null> {
    const entry = lostEntry(this.list)
    return entry ? this.search(entry) : null
  }

  private async search(entry: SentEntry): Promise<Reply | null> {
    this.fate.value = 'unknown'
    const isStored = await findOut(entry)
    this.fate.value = isStored ? undefined : 'missing'
    return isStored ? { success: true } : null
  }
}
