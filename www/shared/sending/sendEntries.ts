import { type Ref, ref } from 'vue'
import { showAlert, showToast } from '../dialogs/dialogs'
import type { Source } from '../records/RecordKind'
import type { ActionName, Reply } from '../requests/actions'
import { type Fields, fGetData } from '../requests/fGetData'
import { findOut } from './lostReply'
import { lostEntry, noteEntry, type SentEntry, settleEntry } from './sentEntries'

/** What a form knows of the entry that it has sent, while the server has said nothing of it. */
export interface EntrySender {
  /** "unknown" while the app finds out; "missing" when the entry isn't stored and can be sent again. */
  fate: Ref<'unknown' | 'missing' | undefined>
  /** Answers the reply, or nothing when the entry isn't stored. */
  send(action: ActionName, fields: Fields): Promise<Reply | null>
  /** Finds out what became of what an earlier visit has sent. */
  resume(): Promise<Reply | null>
}

/** Sends what a form adds to a list, and never twice because of a lost reply. */
export function sendEntries(list: Source): EntrySender {
  const fate: EntrySender['fate'] = ref(lostEntry(list)?.fate)

  async function search(entry: SentEntry | undefined): Promise<Reply | null> {
    if (!entry) return null
    fate.value = 'unknown'
    const isStored = await findOut(entry)
    fate.value = isStored ? undefined : 'missing'
    return isStored ? { success: true } : null
  }

  return {
    fate,
    resume: () => search(lostEntry(list)),
    async send(action, fields) {
      // It may have arrived since the list was asked.
      const earlier = lostEntry(list)
      const before = await search(earlier)
      if (before && JSON.stringify(earlier?.fields) !== JSON.stringify(fields)) {
        await showAlert('上次填写的内容已经提交成功，请在列表中修改')
      }
      if (before) return before
      fate.value = undefined
      const entry = noteEntry(list, fields)
      const wasOffline = !navigator.onLine
      const reply = await fGetData(action, fields, entry && showToast)
      if (!entry) return reply
      if (reply) settleEntry(entry, reply.success === false ? undefined : { fate: 'stored' })
      else if (wasOffline && !navigator.onLine) settleEntry(entry)
      else return search(entry)
      return reply
    },
  }
}
